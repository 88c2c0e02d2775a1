import { getAndroidId } from "expo-application";

/** Tells this device from one that its data was copied to. Absent where data is not copied. */
export function deviceMark(): string | undefined {
  return getAndroidId() || undefined;
}
