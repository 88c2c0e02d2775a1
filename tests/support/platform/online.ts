/*
 * Shares one device flag as the online state, for readers and tests.
 */
import { createDeviceFlag } from "../deviceFlag";

export const {
  get: isDeviceNavigatorOnline,
  set: setOnline,
  subscribe: subscribeOnline,
} = createDeviceFlag();
