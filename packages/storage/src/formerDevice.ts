import { deviceMark } from "@velmora/platform/deviceMark";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import { CLOUD_ACCOUNT_STORAGE_KEY } from "./cloudAccountStore";
import { STAGE_AUTHOR_TOKEN_KEY_PREFIX } from "./stageAuthorTokens";

const DEVICE_MARK_KEY = "@velmora/device-mark/v1";
export const AI_DEVICE_ID_KEY = "@velmora/ai-device-id/v1";
export const STAGE_VOTER_ID_KEY = "@velmora/stage-voter-id/v1";

const isPersonal = (key: string) =>
  [AI_DEVICE_ID_KEY, STAGE_VOTER_ID_KEY, CLOUD_ACCOUNT_STORAGE_KEY].includes(key) ||
  key.startsWith(STAGE_AUTHOR_TOKEN_KEY_PREFIX);

/**
 * A phone that is set up from another gets a copy of its store. The two must not pass for one device,
 * and credentials that an earlier version left in the plain store must not sign in the second.
 */
export async function forgetFormerDeviceAsync(): Promise<void> {
  const mark = deviceMark();
  if (!mark) return;
  const former = await keyValueStore.getItem(DEVICE_MARK_KEY);
  if (former === mark) return;
  if (former !== null) {
    const keys = await keyValueStore.getAllKeys();
    await Promise.all(keys.filter(isPersonal).map((key) => keyValueStore.removeItem(key)));
  }
  await keyValueStore.setItem(DEVICE_MARK_KEY, mark);
}
