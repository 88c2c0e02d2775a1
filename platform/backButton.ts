import { BackHandler } from "react-native";

/** Handlers are asked newest first, until one answers true. Returns the way to withdraw. */
export function addBackHandler(handler: () => boolean): () => void {
  const registration = BackHandler.addEventListener("hardwareBackPress", handler);
  return () => registration.remove();
}
