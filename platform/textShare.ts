import { Share } from "react-native";

/** Opens the system's plain-text share sheet. Rejects when it cannot be opened. */
export async function shareText(title: string, message: string): Promise<"shared" | "canceled"> {
  const { action } = await Share.share({ title, message }, { dialogTitle: title });
  return action === Share.dismissedAction ? "canceled" : "shared";
}
