import { AppState } from "react-native";

export function isInForeground(): boolean {
  return AppState.currentState === "active";
}

/** Reports every change of the application's state. Returns the way to stop. */
export function subscribeForeground(listener: (inForeground: boolean) => void): () => void {
  const subscription = AppState.addEventListener("change", (state) => listener(state === "active"));
  return () => subscription.remove();
}
