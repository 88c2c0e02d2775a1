/*
 * Ties an UpdateChecker to a React component: an effect starts and stops it, and its snapshot
 * drives the rendering.
 */
import { openUrl } from "@velmora/platform/urlOpener";
import { useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { isBannerVisible, UpdateChecker, type UpdateCheckerOptions } from "./UpdateChecker";

/** One checker, which lives as long as the calling screen. The result changes with its snapshot. */
export function useAndroidAppUpdater(options: Partial<UpdateCheckerOptions>) {
  // Built on the first render only, so later changes to options have no effect. An openUrl in the
  // options replaces the default one.
  const [checker] = useState(() => new UpdateChecker({ openUrl, ...options }));
  useEffect(() => {
    void checker.start();
    return () => checker.stop();
  }, [checker]);

  const snapshot = useSyncExternalStore(checker.state.subscribe, checker.state.get);
  return useMemo(
    () => ({
      snapshot,
      bannerVisible: isBannerVisible(snapshot),
      checkForUpdates: checker.checkForUpdates,
      openDownload: checker.openDownload,
      openReleasePage: checker.openReleasePage,
      dismissBanner: checker.dismissBanner,
    }),
    [checker, snapshot],
  );
}

/**
 * Derived from the hook, so components that receive the updater follow its result without a second
 * declaration.
 */
export type AndroidAppUpdater = ReturnType<typeof useAndroidAppUpdater>;
