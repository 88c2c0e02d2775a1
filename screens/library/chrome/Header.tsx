/*
 * Builds the product heading, the status line, the account button and the settings button, and
 * joins them into a top bar; the sidebar reuses the same pieces. Plain functions turn the
 * library's facts, lists and state into words, icons and palette roles, and the components only
 * draw the result. In the status line, running work takes precedence over the resting text. The
 * order of the checks in those functions decides what the user sees when several conditions hold
 * at once.
 */
import { isDarkColors } from "@velmora/tokens";
import {
  BrandMark,
  CENTERED_ROW,
  DEPTH,
  FILL_ROW,
  font,
  IconButton,
  PILL,
  ROW,
  Tappable,
  UiIcon,
  type UiIconName,
} from "@velmora/ui";
import {
  ActivityIndicator,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  View,
} from "react-native";
import type { LibraryFacts } from "../state/facts";
import type { Library, LibraryProps } from "../state/useLibrary";

/**
 * A count appears only once the phase is neither loading nor error. With 12 entries, a signed-out
 * user reads "本机 · 12 份脑图", a signed-in user whose login has expired reads "凭证已过期 · 12 份脑图", and
 * one who is online reads the bare count. An expired login hides the offline note.
 */
function restingStatus({ facts, lists }: Library): string {
  if (facts.libraryPhase === "loading") return "正在读取脑图…";
  if (facts.libraryPhase === "error") return "离线工作台";
  const count = `${lists.unifiedEntries.length} 份脑图`;
  if (!facts.signedIn) return `本机 · ${count}`;
  if (facts.reauthNeeded) return `凭证已过期 · ${count}`;
  return facts.cloudOnline ? count : `离线 · ${count}`;
}

/**
 * Returns null when nothing is running, which lets restingStatus speak. The first match wins, so
 * the text of a running operation hides the recycle-bin and refresh messages.
 */
function workingStatus({ facts, lists, state }: Library) {
  if (state.operationRunning) return { label: "正在处理文档", text: state.operationText };
  if (state.leavingCloud > 0) return { label: "正在处理文档", text: "正在移入回收站…" };
  if (state.refreshing) return { label: "正在处理文档", text: "正在与云端核对…" };
  // Loading with rows already listed counts as work and gets a spinner. Loading with no rows
  // returns null here, and restingStatus has its own wording for that.
  const preparing = facts.libraryPhase === "loading" && lists.unifiedEntries.length > 0;
  return preparing ? { label: "正在准备文档", text: "正在准备文档…" } : null;
}

export function StatusSubtitle({ library }: LibraryProps) {
  const { colors, styles } = library.frame;
  // This one value drives the spinner, the live region and the text, so they cannot disagree. The
  // line is announced only while work runs; a changed count stays silent.
  const working = workingStatus(library);
  return (
    <View style={own.status}>
      {working && <ActivityIndicator aria-label={working.label} size={12} color={colors.brand} />}
      <Text
        numberOfLines={1}
        aria-live={working ? "polite" : undefined}
        style={[styles.librarySubtitle, own.shrinking]}
      >
        {working?.text ?? restingStatus(library)}
      </Text>
    </View>
  );
}

/** The palette roles of the account button's fill, border and ink. */
const PILL_LOOKS = {
  plain: ["surface", "border", "textPrimary"],
  warning: ["surfaceRaised", "warning", "warning"],
  danger: ["surfaceRaised", "danger", "danger"],
  muted: ["surfaceRaised", "border", "textSecondary"],
  brand: ["selected", "brand", "brand"],
} as const;

interface AccountPill {
  icon: UiIconName;
  text: string;
  /**
   * Names a row of PILL_LOOKS, so a new look needs its three roles there first.
   */
  look: keyof typeof PILL_LOOKS;
  label: string;
}

/**
 * Shows one state, the first that applies: signed out, login expired, sync error, offline, online.
 * An expired login therefore hides a sync error.
 */
function accountPill(facts: LibraryFacts): AccountPill {
  if (!facts.signedIn) {
    return { icon: "account", text: "云账户", look: "plain", label: "登录云端账户" };
  }
  const label = `云端账户 ${facts.email}`;
  // In trouble the visible text replaces the account name, so the label joins both: the account
  // first, then for example "需重新登录".
  const trouble = (icon: UiIconName, text: string, look: AccountPill["look"]) => ({
    icon,
    text,
    look,
    label: `${label}，${text}`,
  });
  if (facts.reauthNeeded) return trouble("warning", "需重新登录", "warning");
  if (facts.cloudSyncState === "error") return trouble("cloud-error", "同步异常", "danger");

  // Takes the part before the @. A missing address gives undefined and one that begins with @
  // gives an empty string; || turns both into "已登录".
  const text = facts.email?.split("@")[0] || "已登录";
  if (!facts.cloudOnline) return { icon: "cloud-off", text, look: "muted", label };
  // The error state has already returned above, so whatever is not "syncing" gets the check mark.
  const icon = facts.cloudSyncState === "syncing" ? "cloud-sync" : "cloud-check";
  return { icon, text, look: "brand", label };
}

export function AccountButton({ library, fillWidth }: LibraryProps & { fillWidth?: boolean }) {
  const { frame, store, controlsDisabled } = library;
  const { icon, text, look, label } = accountPill(library.facts);
  // The order is fixed by PILL_LOOKS: fill, border, ink. The ink colours both the icon and the
  // text.
  const [fill, border, ink] = PILL_LOOKS[look];
  const color = frame.colors[ink];
  return (
    <Tappable
      frame={frame}
      label={label}
      testID="jor-library-account-btn"
      disabled={controlsDisabled}
      hitSlop={5}
      onPress={store.openAccount}
      style={[
        own.account,
        fillWidth && FILL_ROW,
        { backgroundColor: frame.colors[fill], borderColor: frame.colors[border] },
      ]}
    >
      <UiIcon name={icon} size={15} color={color} />
      <Text numberOfLines={1} style={[own.accountText, !fillWidth && own.shortName, { color }]}>
        {text}
      </Text>
    </Tappable>
  );
}

/**
 * The press handler is wrapped so that openSettings is called without arguments, whatever the
 * button passes on.
 */
export function SettingsButton({ library: { frame, store, controlsDisabled } }: LibraryProps) {
  return (
    <IconButton
      compact
      floating
      frame={frame}
      name="settings"
      size={18}
      label="设置"
      testID="jor-library-settings-btn"
      disabled={controlsDisabled}
      onPress={() => store.openSettings()}
    />
  );
}

/**
 * The compact style comes last and wins where it overlaps the caller's style, so a short and
 * narrow window gets the compact heading and not the stacked size.
 */
export function ProductHeading({
  library,
  small,
  style,
}: LibraryProps & { small: boolean; style?: StyleProp<TextStyle> }) {
  const { colors, styles } = library.frame;
  return (
    <View style={own.product}>
      <BrandMark size={small ? 20 : 22} dark={isDarkColors(colors)} />
      <Text
        role="heading"
        numberOfLines={1}
        style={[styles.libraryHeading, style, small && styles.libraryHeadingCompact]}
      >
        澜栖脑图
      </Text>
    </View>
  );
}

/** The top of the compact and medium layouts. */
export function TopHeader({ library }: LibraryProps) {
  const { shortWindow, metrics } = library;
  const { styles } = library.frame;
  // Beside the account button, a phone has no room left for the status on the heading's line.
  const stacked = metrics.width < 480;
  // At a width of 479 the status sits under the heading, at 480 beside it. A short window drops
  // the status altogether, to save height.
  return (
    <View style={[styles.libraryHeader, own.header, shortWindow && styles.libraryHeaderCompact]}>
      <View style={[FILL_ROW, !stacked && own.inline]}>
        <ProductHeading
          library={library}
          small={shortWindow}
          style={stacked && own.stackedHeading}
        />
        {!shortWindow && (
          <View style={[own.shrinking, stacked ? own.underHeading : own.onBaseline]}>
            <StatusSubtitle library={library} />
          </View>
        )}
      </View>
      <AccountButton library={library} />
      <SettingsButton library={library} />
    </View>
  );
}

/**
 * underHeading starts the status roughly below the heading's text: the mark is 22 there and the
 * gap 8, which makes 30.
 */
const own = StyleSheet.create({
  header: { alignItems: "center", gap: 8 },
  product: { ...ROW, gap: 8 },
  inline: { flexDirection: "row", alignItems: "flex-end", gap: 10 },
  stackedHeading: font(24, 32),
  underHeading: { paddingLeft: 31 },
  onBaseline: { paddingBottom: 3 },
  status: { ...ROW, gap: 6 },
  shrinking: { flexShrink: 1 },
  account: {
    ...CENTERED_ROW,
    ...PILL,
    ...DEPTH.control,
    minHeight: 38,
    paddingHorizontal: 12,
    borderWidth: 1,
    gap: 5,
  },
  accountText: { ...font(12, 18, "600"), flexShrink: 1 },
  shortName: { maxWidth: 96 },
});
