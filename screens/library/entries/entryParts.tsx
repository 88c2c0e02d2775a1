/*
 * Holds the pieces from which the entry views are put together: the pressable body, the menu
 * button, the badges and the status line. They take texts already resolved in meta, and reach the
 * frame and the store through context. Presses go straight to the store. Both buttons read the
 * disabled flag from a React context themselves, so a change of it renders them again without
 * passing through the memoized views around them.
 */
import { isSeedMap } from "@velmora/model";
import { Pressable } from "@velmora/platform/Pressable";
import { DesignTokens } from "@velmora/tokens";
import {
  FILL_ROW,
  font,
  HAIRLINE,
  IconButton,
  PILL,
  padding,
  perPalette,
  ROW,
  SyncStatusIcon,
  surfaces,
  toneColor,
  UiIcon,
  type UiIconName,
} from "@velmora/ui";
import { type ReactNode, use } from "react";
import { PixelRatio, type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import { EntriesDisabled, type EntryContext, type LibraryEntryMeta } from "./entryMeta";

/**
 * The view resolves meta once and gives the same object to each part, so the spoken label and the
 * visible texts agree.
 */
interface PartProps {
  meta: LibraryEntryMeta;
  context: EntryContext;
}

/**
 * A press held this long opens the entry menu, the same one that MoreButton opens. React Native's
 * own default is 500.
 */
const LONG_PRESS_MS = 380;

/** It is not dimmed while disabled: the whole list would blink at every short operation. */
export function EntryButton({
  meta: { entry, entryLabel },
  context: { frame, store },
  style,
  children,
}: PartProps & { style: StyleProp<ViewStyle>; children: ReactNode }) {
  // The label replaces the separate child texts for screen readers. The pressed style comes last
  // so that it wins over the caller's style.
  return (
    <Pressable
      role="button"
      aria-label={entryLabel}
      testID={`jor-document-${entry.id}`}
      disabled={use(EntriesDisabled)}
      delayLongPress={LONG_PRESS_MS}
      onPress={() => void store.openUnifiedEntry(entry)}
      onLongPress={() => store.openEntryMenu(entry)}
      style={({ pressed }) => [style, pressed && frame.styles.controlPressed]}
    >
      {children}
    </Pressable>
  );
}

/**
 * The title is part of the label, because a list holds many of these buttons and they would
 * otherwise sound alike.
 */
export function MoreButton({
  meta: { entry, displayTitle },
  context: { frame, store },
  style,
}: PartProps & { style?: StyleProp<ViewStyle> }) {
  return (
    <IconButton
      compact
      floating
      frame={frame}
      name="more"
      size={18}
      label={`更多操作，${displayTitle}`}
      testID={`jor-library-more-${entry.id}`}
      disabled={use(EntriesDisabled)}
      onPress={() => store.openEntryMenu(entry)}
      style={style}
    />
  );
}

/**
 * A falsy text means that the badge does not apply. The kind is the React key, so it must be
 * unique within an entry.
 */
interface Badge {
  kind: string;
  text: string | undefined | false;
  accent?: boolean;
  icon?: UiIconName;
  testID?: string;
}

/**
 * Lists the candidates in display order and then drops those without text. A pinned entry in a
 * collection "Work", with no other mark, yields the pin badge followed by "Work".
 */
function badgesOf({ entry, statusInfo, pinnedEntry, collectionName }: LibraryEntryMeta): Badge[] {
  const badges: Badge[] = [
    { kind: "sample", text: isSeedMap(entry.id) && "示例" },
    { kind: "role", text: statusInfo.roleBadge },
    { kind: "inbox", text: statusInfo.inboxBadge, accent: true },
    {
      kind: "pin",
      text: pinnedEntry && "置顶",
      accent: true,
      icon: "pin",
      testID: `jor-pin-badge-${entry.id}`,
    },
    { kind: "collection", text: collectionName, testID: `jor-collection-badge-${entry.id}` },
  ];
  return badges.filter(({ text }) => text);
}

/**
 * Lets a caller leave out the row around the badges. An EntryBadges element is truthy even when it
 * renders nothing, so the element itself cannot be tested.
 */
export const hasEntryBadges = (meta: LibraryEntryMeta) => badgesOf(meta).length > 0;

/** Loose pills, which the caller lays out. */
export function EntryBadges({ meta, context }: PartProps) {
  const { colors } = context.frame;
  const styles = stylesOf(colors);
  return badgesOf(meta).map(({ kind, text, accent, icon, testID }) => (
    <View key={kind} testID={testID} style={[styles.badge, accent && styles.accentBadge]}>
      {icon && <UiIcon name={icon} size={10} color={colors.brand} />}
      <Text numberOfLines={1} style={[styles.badgeText, accent && styles.accentText]}>
        {text}
      </Text>
    </View>
  ));
}

/** Where the map is saved, followed by the given details. */
export function MetaLine({
  meta: { entry, statusInfo, dateText, countText, sheetCountText },
  context: { frame, signedIn, cloudOnline },
  details = [dateText, countText, sheetCountText],
  iconSize,
}: PartProps & { details?: (string | null)[]; iconSize?: number }) {
  // Details may contain null, which is filtered out before drawing. Each remaining text is also
  // its React key, so two equal details would clash.
  const styles = stylesOf(frame.colors);
  const { caption } = frame.styles;
  const statusColor = toneColor(frame.colors, statusInfo.statusTone);
  // The text box is exactly one line high, and what wraps below it is clipped. The height must
  // follow the user's font scale, or enlarged text would be cut: a line height of 16 at scale 1.5
  // needs 24.
  const lineHeight = DesignTokens.type.caption.lineHeight * PixelRatio.getFontScale();
  return (
    <View style={styles.metaLine}>
      <SyncStatusIcon
        frame={frame}
        syncStatus={entry.syncStatus}
        signedIn={signedIn}
        cloudOnline={cloudOnline}
        size={iconSize}
        testID={`jor-sync-icon-${entry.id}`}
      />
      <View style={[styles.metaTexts, { height: lineHeight }]}>
        <Text numberOfLines={1} style={[caption, { color: statusColor }]}>
          {statusInfo.statusLabel}
        </Text>
        {details.filter(Boolean).map((detail) => (
          <Text key={detail} numberOfLines={1} style={caption}>
            · {detail}
          </Text>
        ))}
      </View>
    </View>
  );
}

/**
 * The accent styles hold only what differs, so they must follow the base styles in the style
 * arrays. A long collection name shrinks inside the 112 limit and ends in an ellipsis.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    badge: { ...ROW, ...PILL, ...surfaces(colors).inset, ...padding(7, 1), maxWidth: 112, gap: 3 },
    accentBadge: { ...surfaces(colors).active, borderWidth: HAIRLINE },
    badgeText: { ...font(11, 16, "600"), flexShrink: 1, color: colors.textSecondary },
    accentText: { color: colors.brand },
    metaLine: { ...ROW, gap: 5 },
    // A detail that does not fit wraps out of sight whole, where an ellipsis would halve a number.
    metaTexts: { ...FILL_ROW, ...ROW, flexWrap: "wrap", columnGap: 4, overflow: "hidden" },
  }),
);
