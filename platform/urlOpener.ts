import { Linking } from "react-native";

/** Hands any address to the system. Screens use `openLink`, which lets only safe ones through. */
export async function openUrl(url: string): Promise<void> {
  await Linking.openURL(url);
}
