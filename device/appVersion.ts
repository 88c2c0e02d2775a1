/*
 * Asks the native file bridge for the app's version, and passes on only an answer that is
 * complete.
 */
import { VelmoraFileBridge } from "@velmora/platform/fileBridge";
import type { NativeAppVersionInfo } from "@velmora/platform/fileBridgeContract";

export function hasNativeAppVersionInfo(): boolean {
  return VelmoraFileBridge.getAppVersionInfo !== undefined;
}

export async function readNativeAppVersionInfo(): Promise<NativeAppVersionInfo | null> {
  // A bridge without this method and a call that fails both end as undefined, and so as null for
  // the caller.
  const info = await VelmoraFileBridge.getAppVersionInfo?.().catch(() => undefined);
  if (!info) return null;
  const { versionCode } = info;
  const versionName = info.versionName.trim();
  // A name of blanks is empty after trimming, and a code such as 0, -1 or 1.5 is no positive whole
  // number; either one voids the whole answer.
  if (!versionName || !Number.isInteger(versionCode) || versionCode <= 0) return null;
  return { versionName, versionCode, packageName: info.packageName.trim() };
}
