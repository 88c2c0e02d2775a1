/*
 * Shows the messages above the library's content. A list of builder functions each looks at the
 * library's facts and returns a banner description or null, and one view draws whatever
 * descriptions remain, in the order of the list. Actions are bound while the description is built,
 * so the view knows nothing about saving, syncing or updates. Screen errors and warnings come from
 * the state instead and are placed before the banners.
 */
import { STORAGE_WARNING_MARGIN } from "@velmora/model";
import { DesignTokens } from "@velmora/tokens";
import {
  AlertLine,
  FILL_ROW,
  font,
  NoticeLine,
  type PresentationFrame,
  padding,
  ROW,
  SheetButton,
  Tappable,
  type Tone,
  toneColor,
  UiIcon,
  type UiIconName,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import type { AndroidAppUpdater } from "@/device/updates/useAndroidAppUpdater";
import { gutterOf } from "../chrome/gutter";
import type { Library, LibraryProps } from "../state/useLibrary";

interface Banner {
  /**
   * Doubles as the React key in the list, so two banners shown together must not share it.
   */
  testID: string;
  icon: UiIconName;
  tone: Tone;
  text: string;
  /** Makes the message itself a button, which ends in `hint`. */
  link?: { hint: string; label?: string; testID?: string; onPress: () => void };
  /**
   * Stands beside the message and works independently of `link`; a banner may have both, as the
   * update banner does.
   */
  button?: { label: string; accessibilityLabel?: string; testID: string; onPress: () => void };
}

/** A change that could not be written blocks every other, and opening a map too. */
function saveBanner({ facts, actions, store }: Library): Banner | null {
  if (!facts.saveFailed) return null;
  // The retry goes through the store's runner instead of being called directly.
  const onPress = () => store.run(actions.retry);
  return {
    testID: "jor-home-save-error-banner",
    icon: "warning",
    tone: "danger",
    text: "上次修改尚未保存到本机",
    button: { label: "重试保存", testID: "jor-home-save-retry", onPress },
  };
}

function cloudBanner({ facts, store }: Library): Banner | null {
  // An expired login is checked first, before signedIn, so its banner appears whatever that flag
  // says and takes the place of a sync error. At most one cloud banner is shown.
  if (facts.reauthNeeded) {
    return {
      testID: "jor-home-auth-banner",
      icon: "warning",
      tone: "warning",
      text: "云端登录已失效，自动同步已暂停（本机数据安全保留）",
      button: { label: "重新验证", testID: "jor-home-auth-relogin", onPress: store.openAccount },
    };
  }
  // A sync error counts only while signed in; an empty message falls back to the general text
  // below.
  if (!facts.signedIn || facts.cloudSyncState !== "error") return null;
  return {
    testID: "jor-home-sync-error-banner",
    icon: "cloud-error",
    tone: "danger",
    text: facts.cloudSyncMessage || "云端同步遇到异常，本机修改已保存",
    button: {
      label: "重试",
      testID: "jor-home-sync-retry",
      onPress: store.handlePullRefresh,
    },
  };
}

function aiBanner({ facts, store }: Library): Banner | null {
  // A draft waiting for confirmation wins over running jobs: with one draft and three jobs, the
  // text names the draft and leaves the jobs out. An untitled draft gets a default name.
  const { activeMindmapDraft: draft, runningAiJobCount } = facts;
  if (!draft && runningAiJobCount === 0) return null;
  return {
    testID: "jor-home-ai-banner",
    icon: "ai",
    tone: "accent",
    text: draft
      ? `AI 草稿「${draft.title || "新建脑图"}」待确认`
      : `${runningAiJobCount} 个 AI 起草任务进行中`,
    link: { hint: "查看 →", onPress: () => store.openSheet("ai") },
  };
}

function storageBanner({ facts, store }: Library): Banner | null {
  const { localDocumentCount, maxLocalDocuments } = facts;
  // The warning starts exactly at the limit less the margin. If the limit were 100 and the margin
  // 10, 89 documents would show nothing and 90 would show the banner.
  if (localDocumentCount < maxLocalDocuments - STORAGE_WARNING_MARGIN) return null;
  return {
    testID: "jor-home-storage-banner",
    icon: "storage",
    tone: "warning",
    text: `本机已存 ${localDocumentCount}/${maxLocalDocuments} 份脑图，接近容量上限`,
    link: { hint: "备份管理", onPress: () => store.openSettings("storage") },
  };
}

function updateBanner({ store }: Library, updater: AndroidAppUpdater): Banner | null {
  // Both are needed: the updater's wish to show the banner, and an available version whose name
  // can be printed.
  if (!updater.bannerVisible || !updater.snapshot.available) return null;
  const text = `发现新版本 v${updater.snapshot.available.versionName}`;
  return {
    testID: "jor-home-update-banner",
    icon: "download",
    tone: "accent",
    text,
    link: {
      hint: "查看更新",
      label: `${text}，查看详情`,
      testID: "jor-home-update-open",
      onPress: () => store.openSheet("update"),
    },
    button: {
      label: "稍后",
      accessibilityLabel: "暂不提醒此版本更新",
      testID: "jor-home-update-dismiss",
      // Dismissal is left to the updater, whose bannerVisible decides whether the banner is built
      // on the next render.
      onPress: () => updater.dismissBanner(),
    },
  };
}

function BannerView({ banner, frame }: { banner: Banner; frame: PresentationFrame }) {
  const { testID, icon, tone, text, link, button } = banner;
  const { colors } = frame;
  const color = toneColor(colors, tone);
  // Accent banners get the highlighted background, while warnings and errors keep the plain
  // surface and stand out by their border, icon and hint colour.
  const backgroundColor = tone === "accent" ? colors.selected : colors.surface;
  // Built once, since the same content goes into either a pressable or a plain wrapper, depending
  // on `link`.
  const message = (
    <>
      <UiIcon name={icon} size={16} color={color} />
      <Text numberOfLines={2} style={[own.text, { color: colors.textPrimary }]}>
        {text}
      </Text>
      {link && <Text style={[own.hint, { color }]}>{link.hint}</Text>}
    </>
  );
  // The button is a sibling of the pressable message, not its child, so pressing it does not also
  // follow the link.
  return (
    <View testID={testID} style={[own.banner, { backgroundColor, borderColor: color }]}>
      {link ? (
        <Tappable
          frame={frame}
          label={link.label}
          testID={link.testID}
          onPress={link.onPress}
          style={own.message}
        >
          {message}
        </Tappable>
      ) : (
        <View style={own.message}>{message}</View>
      )}
      {button && <SheetButton {...button} small frame={frame} style={own.button} />}
    </View>
  );
}

export function Banners({ library, updater }: LibraryProps & { updater: AndroidAppUpdater }) {
  // During a search the builders are skipped altogether, but a screen error or warning is still
  // shown.
  const { frame, metrics, searching, state } = library;
  // The order of this list is the order on screen. A null becomes an empty array, which flatMap
  // removes, and builders that need no updater ignore the second argument.
  const banners = (
    searching ? [] : [saveBanner, cloudBanner, aiBanner, storageBanner, updateBanner]
  ).flatMap((build) => build(library, updater) ?? []);
  // Returning null also avoids the container's padding when there is nothing to show.
  if (banners.length === 0 && !state.screenError && !state.screenWarning) return null;
  return (
    <View style={[own.banners, gutterOf(metrics)]}>
      <AlertLine frame={frame} text={state.screenError} />
      <NoticeLine frame={frame} tone="warning" text={state.screenWarning} />
      {banners.map((banner) => (
        <BannerView key={banner.testID} banner={banner} frame={frame} />
      ))}
    </View>
  );
}

const own = StyleSheet.create({
  banners: { paddingTop: 6, paddingBottom: 2, gap: 6 },
  banner: { ...ROW, borderWidth: 1, borderRadius: DesignTokens.radius.popover, overflow: "hidden" },
  message: { ...ROW, ...FILL_ROW, ...padding(12, 6), minHeight: 42, gap: 8 },
  text: { ...FILL_ROW, ...font(13, 18), fontVariant: ["tabular-nums"] },
  hint: font(12, 18, "600"),
  button: { minHeight: 30, marginRight: 8 },
});
