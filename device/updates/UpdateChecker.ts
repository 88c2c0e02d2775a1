/*
 * Keeps one observable snapshot of the update state and moves it along as checks run. start loads
 * the stored state and the installed version, then checks if enough time has passed; a manual
 * check skips that wait. Either way the manifest is fetched, validated and compared with the
 * installed version, and the result is stored and published. Automatic checks fail silently,
 * whereas manual ones report their progress and errors. After stop the snapshot no longer changes
 * until start is called again.
 */
import { createObservable, readAs } from "@velmora/format";
import { failure, type Outcome } from "@velmora/model";
import { BUILD_SETTINGS } from "@velmora/platform/buildSettings";
import { NO_CACHE, readJson, requestWithDeadline } from "@/cloud/service/transport";
import { hasNativeAppVersionInfo, readNativeAppVersionInfo } from "../appVersion";
import {
  type AndroidUpdateManifest,
  isAndroidUpdateAvailable,
  parseAndroidUpdateManifest,
  VersionCode,
} from "./manifest";
import {
  type AndroidUpdateState,
  loadUpdateStateAsync,
  NO_UPDATE_STATE,
  saveUpdateStateAsync,
} from "./storedState";
import { normalizeVersionName } from "./versions";

const ANDROID_UPDATE_MANIFEST_URL = BUILD_SETTINGS.updateManifestUrl;
/**
 * Has no scheme because it is shown to users in messages; the address that gets opened is built
 * from it below.
 */
export const RELEASES_ADDRESS = `${BUILD_SETTINGS.siteHost}/releases/`;
const ANDROID_RELEASES_PAGE_URL = `https://${RELEASES_ADDRESS}`;
const ANDROID_UPDATE_FETCH_TIMEOUT_MS = 8000;
const ANDROID_AUTO_CHECK_COOLDOWN_MS = 12 * 60 * 60 * 1000;
/**
 * Used when the given name is blank or no more than a "v", so the snapshot doesn't begin with an
 * empty name.
 */
const FALLBACK_VERSION_NAME = "0.8.0";

export interface AndroidUpdaterSnapshot extends AndroidUpdateState {
  phase: "idle" | "checking" | "available" | "up-to-date" | "error";
  supported: boolean;
  currentVersionName: string;
  currentVersionCode: number | null;
  /** The manifest of a newer release. */
  available: AndroidUpdateManifest | null;
  /**
   * True only when a newer release exists and the installed code is below the minimum that the
   * manifest supports.
   */
  recommendedUpgrade: boolean;
  message: string;
  /** Why a manual check failed. */
  errorMessage: string | null;
}

export interface UpdateCheckerOptions {
  openUrl(url: string): Promise<void>;
  supported?: boolean;
  initialVersionName?: string;
  initialVersionCode?: number;
  manifestUrl?: string;
  /**
   * When absent, the manifest parser falls back to its own list of hosts.
   */
  allowedHosts?: readonly string[];
  now?(): number;
  timeoutMs?: number;
  /** By default it checks by itself only when the installed version is known. */
  autoCheck?: boolean;
}

/**
 * Only the dismissed release is held back: with 121 dismissed, a later 122 shows the banner again.
 */
export function isBannerVisible(snapshot: AndroidUpdaterSnapshot): boolean {
  const { supported, phase, available, dismissedVersionCode } = snapshot;
  if (!supported || phase !== "available" || !available) return false;
  return available.versionCode !== dismissedVersionCode;
}

function initialSnapshot(options: UpdateCheckerOptions): AndroidUpdaterSnapshot {
  const { manifestUrl = ANDROID_UPDATE_MANIFEST_URL } = options;
  // Without an address the updates come from the store.
  const { supported = true, initialVersionName = BUILD_SETTINGS.versionName } = options;
  const currentVersionName = normalizeVersionName(initialVersionName) || FALLBACK_VERSION_NAME;
  return {
    phase: "idle",
    supported: supported && manifestUrl !== "",
    currentVersionName,
    currentVersionCode: readAs(VersionCode, options.initialVersionCode) ?? null,
    available: null,
    recommendedUpgrade: false,
    ...NO_UPDATE_STATE,
    message: `当前版本 v${currentVersionName}`,
    errorMessage: null,
  };
}

/** Finds newer releases on the download site. Downloading and installing are the system's. */
export class UpdateChecker {
  readonly state;
  private readonly options: UpdateCheckerOptions;
  /**
   * Keeps the native version from being read again; it starts as true when the options already
   * gave a valid code.
   */
  private versionAsked: boolean;
  /**
   * The check under way, shared by those who call in the meantime.
   */
  private running: Promise<void> | undefined;
  private stopped = false;

  constructor(options: UpdateCheckerOptions) {
    this.options = options;
    this.state = createObservable(initialSnapshot(options));
    this.versionAsked = this.snapshot.currentVersionCode !== null;
  }

  get snapshot(): AndroidUpdaterSnapshot {
    return this.state.get();
  }

  /** Resolves when the automatic check, if one is due, has ended. */
  async start(): Promise<void> {
    // Lets the same checker be started again after a stop, as happens when an effect is cleaned up
    // and run once more.
    this.stopped = false;
    if (!this.snapshot.supported) return;
    const [stored] = await Promise.all([loadUpdateStateAsync(), this.askInstalledVersion()]);
    // The owner may have called stop during the loading, and then no request should go out.
    if (this.stopped) return;

    const { phase, currentVersionName, currentVersionCode } = this.snapshot;
    // The stored dismissal must be in the snapshot before the check, since an automatic check
    // carries it over from there. The message is rewritten because the installed name may just
    // have become known, but only while idle, so that the text of a manual check isn't
    // overwritten.
    this.publish({
      ...stored,
      ...(phase === "idle" && { message: `当前版本 v${currentVersionName}` }),
    });
    const { lastCheckedAt } = stored;
    const isDue =
      lastCheckedAt === null || this.now() - lastCheckedAt >= ANDROID_AUTO_CHECK_COOLDOWN_MS;
    // Read after the wait above, because the version code may have come from the device only then.
    const { autoCheck = currentVersionCode !== null } = this.options;
    if (autoCheck && isDue) await this.checkForUpdates(false);
  }

  /** A check under way still stores its result, but nothing more is published. */
  stop(): void {
    this.stopped = true;
  }

  /** Joins a check that is running. Never fails. */
  readonly checkForUpdates = async (manual = true): Promise<void> => {
    if (!this.snapshot.supported) return;
    // The flag of the call that started the run holds for those who join it. Clearing the field in
    // finally lets the next call start a new check, even after a failure.
    this.running ??= this.runUpdateCheck(manual).finally(() => {
      this.running = undefined;
    });
    await this.running;
  };

  readonly openDownload = (): Outcome =>
    this.open(this.snapshot.available?.apkUrl, "下载新版安装包");

  readonly openReleasePage = (): Outcome =>
    this.open(this.snapshot.available?.releasePageUrl, "查看版本说明");

  readonly dismissBanner = async (): Promise<void> => {
    const { available, lastCheckedAt } = this.snapshot;
    if (!available) return;
    // Keeps lastCheckedAt, so dismissing a release neither delays nor hastens the next automatic
    // check.
    const state = { dismissedVersionCode: available.versionCode, lastCheckedAt };
    // Published before saving, so the banner goes away without waiting for storage.
    this.publish(state);
    await saveUpdateStateAsync(state);
  };

  private now(): number {
    return this.options.now?.() ?? Date.now();
  }

  private publish(patch: Partial<AndroidUpdaterSnapshot>): void {
    if (!this.stopped) this.state.set({ ...this.snapshot, ...patch });
  }

  private async open(url: string | undefined, purpose: string): Outcome {
    try {
      // Without a release, or when the manifest has no release page, the general releases page is
      // opened instead.
      await this.options.openUrl(url ?? ANDROID_RELEASES_PAGE_URL);
      return { ok: true };
    } catch {
      return failure(`无法打开系统浏览器，请手动访问 ${RELEASES_ADDRESS} ${purpose}。`);
    }
  }

  private async askInstalledVersion(): Promise<void> {
    // Called by both start and each check, so a check made before start has finished also compares
    // against the installed version.
    if (this.versionAsked || !hasNativeAppVersionInfo()) return;
    const installed = await readNativeAppVersionInfo();
    this.versionAsked = true;
    if (!installed) return;
    this.publish({
      currentVersionName: normalizeVersionName(installed.versionName),
      currentVersionCode: installed.versionCode,
    });
  }

  private async fetchManifest(): Promise<AndroidUpdateManifest | null> {
    const {
      manifestUrl = ANDROID_UPDATE_MANIFEST_URL,
      timeoutMs = ANDROID_UPDATE_FETCH_TIMEOUT_MS,
      allowedHosts,
    } = this.options;
    const request = { headers: { accept: "application/json", ...NO_CACHE } };
    // A network error, a bad status, broken JSON and a missed deadline all become null, which the
    // parser rejects like any other invalid manifest.
    const body = await requestWithDeadline(manifestUrl, request, readJson, timeoutMs).catch(
      () => null,
    );
    return parseAndroidUpdateManifest(body, { allowedHosts });
  }

  private async runUpdateCheck(manual: boolean): Promise<void> {
    await this.askInstalledVersion();
    if (manual) {
      // Whoever asks wants to hear of a release that was dismissed before.
      this.publish({
        phase: "checking",
        dismissedVersionCode: null,
        errorMessage: null,
        message: "正在检查更新…",
      });
    }
    const manifest = await this.fetchManifest();
    if (manifest) return this.showResult(manifest, manual);
    // An automatic failure leaves the snapshot and the stored time as they were, so the next start
    // tries again.
    if (!manual) return;
    this.publish({
      phase: "error",
      message: "检查更新未完成",
      errorMessage: "暂时无法连接更新服务，不影响本机离线使用，请联网后重试。",
    });
  }

  private async showResult(manifest: AndroidUpdateManifest, manual: boolean): Promise<void> {
    // Read after the fetch, so a dismissal made while the request was under way is kept by an
    // automatic check.
    const { currentVersionName, currentVersionCode, dismissedVersionCode } = this.snapshot;
    const { available, recommendedUpgrade } = isAndroidUpdateAvailable(
      currentVersionName,
      currentVersionCode,
      manifest,
    );
    const state = {
      dismissedVersionCode: manual ? null : dismissedVersionCode,
      lastCheckedAt: this.now(),
    };
    // Saving doesn't depend on `stopped`, unlike the publish after it, so a check that outlives
    // its screen still counts towards the waiting time.
    await saveUpdateStateAsync(state);
    this.publish({
      ...state,
      phase: available ? "available" : "up-to-date",
      available: available ? manifest : null,
      recommendedUpgrade,
      message: available
        ? `发现新版本 v${manifest.versionName}`
        : `当前已是最新版本 (v${currentVersionName})`,
      errorMessage: null,
    });
  }
}
