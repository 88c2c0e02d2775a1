/*
 * Shares one device flag as the foreground state, for readers and tests.
 */
import { createDeviceFlag } from "../deviceFlag";

export const {
  get: isInForeground,
  set: setForeground,
  subscribe: subscribeForeground,
} = createDeviceFlag();
