/*
 * Offers the ways to start a map: as a row of buttons for wide layouts, and as a dock that floats
 * over the list on a phone. Both arrangements are made from the same two pills, so the labels,
 * handlers and disabled state stay in one place. Each button only calls the store, which opens a
 * sheet, starts the photo flow or creates a document. All of them follow workDisabled.
 */
import {
  CENTERED_ROW,
  DEPTH,
  font,
  IconButton,
  PILL,
  ROW,
  surfaces,
  Tappable,
  touches,
  UiIcon,
  useKeyboardInset,
} from "@velmora/ui";
import {
  type StyleProp,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
  type ViewStyle,
} from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import Svg, { Defs, LinearGradient, Rect, Stop } from "react-native-svg";
import type { Library, LibraryProps } from "../state/useLibrary";

interface PillProps extends LibraryProps {
  /**
   * Shortens only the visible text; the spoken label stays complete.
   */
  compactLabels: boolean;
  style?: StyleProp<ViewStyle>;
}

/**
 * Describes both assisted ways as data, so that AssistedPill needs no case for each. The active
 * flag marks work already begun, a draft that is not null or a photo flow under way, and the pill
 * is then drawn highlighted.
 */
function assistedStarts({ facts, store }: Library) {
  return {
    ai: {
      testID: "jor-ai-new",
      icon: "ai" as const,
      texts: { compact: "AI", full: "AI 新建" },
      label: "一句话 AI 新建脑图",
      active: facts.activeMindmapDraft !== null,
      // The sheet is chosen by its name, so the call is wrapped; openPhotoFlow below is handed
      // over as it is.
      onPress: () => store.openSheet("ai"),
    },
    photo: {
      testID: "jor-photo-new",
      icon: "camera" as const,
      texts: { compact: "拍照", full: "拍照新建" },
      label: "拍照新建脑图",
      active: facts.photoFlowActive,
      onPress: store.openPhotoFlow,
    },
  };
}

function AssistedPill({
  library,
  kind,
  compactLabels,
  style,
}: PillProps & { kind: "ai" | "photo" }) {
  // The caller's style comes last in the list below, which lets the dock change the padding, gap
  // and shadow of the shared pill.
  const start = assistedStarts(library)[kind];
  const { frame, workDisabled } = library;
  const { colors } = frame;
  return (
    <Tappable
      frame={frame}
      label={start.label}
      testID={start.testID}
      disabled={workDisabled}
      onPress={start.onPress}
      style={[own.pill, surfaces(colors)[start.active ? "active" : "card"], style]}
    >
      <UiIcon name={start.icon} size={17} color={colors.brand} />
      <Text style={[own.pillText, { color: start.active ? colors.brand : colors.textPrimary }]}>
        {start.texts[compactLabels ? "compact" : "full"]}
      </Text>
    </Tappable>
  );
}

/**
 * docked changes only the icon size and the text style. The size of the pill itself comes from the
 * style the dock passes in.
 */
function NewMapPill({ library, compactLabels, docked, style }: PillProps & { docked?: boolean }) {
  const { frame, store, workDisabled } = library;
  const { colors, styles } = frame;
  return (
    <Tappable
      filled
      frame={frame}
      label="新建空白脑图"
      testID="jor-new"
      disabled={workDisabled}
      onPress={store.handleCreateNewDocument}
      style={[own.pill, styles.primaryButton, style]}
    >
      <UiIcon name="add" size={docked ? 19 : 17} color={colors.canvas} />
      <Text style={docked ? styles.libraryPrimaryCreateLabel : [own.pillText, styles.primaryLabel]}>
        {compactLabels ? "空白" : "新建空白"}
      </Text>
    </Tappable>
  );
}

/** Quick capture, and the further ways to start. */
export function QuickStartButtons({ library }: LibraryProps) {
  const { frame, facts, store, workDisabled } = library;
  // Shared by both buttons and spread first, so a property written after it on either button wins.
  const shared = { frame, floating: true, size: 18, disabled: workDisabled };
  return (
    <>
      <IconButton
        {...shared}
        name="capture"
        emphasis="accent"
        label="快速记录"
        testID="jor-quick-capture"
        onPress={() => store.openSheet("capture")}
      />
      <IconButton
        {...shared}
        name="more"
        emphasis={facts.activeMindmapDraft ? "accent" : "quiet"}
        label="更多创建方式"
        testID="jor-start-more"
        onPress={() => store.openSheet("start-more")}
      />
    </>
  );
}

/** Every way to start a map, in one row, for the wide layouts. */
export function WorkspaceActions(props: Omit<PillProps, "style">) {
  // The props can be spread onto each pill because the type leaves out style; a style passed in
  // here would otherwise reach all three pills.
  return (
    <View style={own.actions}>
      <AssistedPill {...props} kind="ai" />
      <AssistedPill {...props} kind="photo" />
      <QuickStartButtons library={props.library} />
      <NewMapPill {...props} />
    </View>
  );
}

/** Fades the list out, so that its text does not show between the buttons of the dock. */
function DockVeil({ color, height }: { color: string; height: number }) {
  // Lies over the list, so it must take no touches, or rows behind it could not be tapped. The
  // fade is clear at the top, nearly solid from 45% of its height, and solid at the bottom edge.
  return (
    <View aria-hidden style={[own.veil, { height }, touches.none]}>
      <Svg width="100%" height="100%">
        <Defs>
          <LinearGradient id="dockVeil" x1={0} y1={0} x2={0} y2={1}>
            <Stop offset={0} stopColor={color} stopOpacity={0} />
            <Stop offset={0.45} stopColor={color} stopOpacity={0.94} />
            <Stop offset={1} stopColor={color} stopOpacity={1} />
          </LinearGradient>
        </Defs>
        <Rect width="100%" height="100%" fill="url(#dockVeil)" />
      </Svg>
    </View>
  );
}

/** Floats over the list on a phone, within reach of the thumb. */
export function BottomDock({ library }: LibraryProps) {
  const insets = useSafeAreaInsets();
  const { width, fontScale } = useWindowDimensions();
  // With the keyboard open the dock would cover the little list that is left. The return has to
  // stay below the hooks: React needs the same hooks to run on each render, and this condition
  // changes while the dock is mounted.
  if (useKeyboardInset() > 0) return null;
  const { shortWindow } = library;
  const { colors, styles } = library.frame;
  // Dividing by the font scale measures the width in units of text. A width of 390 at scale 1
  // keeps the full labels; at scale 1.2 it counts as 325 and gets the compact ones. Exactly 368 is
  // still compact.
  const pill = { library, compactLabels: width / fontScale <= 368 };
  const side = [own.docked, { minHeight: shortWindow ? 42 : 48 }];
  // An inset of 34 lifts the dock to 44, or to 40 in a short window; without an inset it sits at
  // 12.
  const bottom = Math.max(12, insets.bottom + (shortWindow ? 6 : 10));

  // The veil comes first, so the buttons are drawn above it, and its height grows with the dock's
  // offset: 44 plus 80 makes 124. The bar uses box-none, so touches in the gaps between the pills
  // reach the list while the pills still take theirs.
  return (
    <>
      <DockVeil color={colors.canvas} height={bottom + (shortWindow ? 60 : 80)} />
      <View style={[styles.libraryBottomBar, own.dock, { bottom }, touches["box-none"]]}>
        <AssistedPill {...pill} kind="ai" style={side} />
        <NewMapPill
          {...pill}
          docked
          style={[
            styles.libraryPrimaryCreate,
            shortWindow && styles.libraryPrimaryCreateCompact,
            own.betweenPills,
          ]}
        />
        <AssistedPill {...pill} kind="photo" style={side} />
      </View>
    </>
  );
}

/**
 * docked and betweenPills are applied after pill and narrow its padding and gap, so that three
 * pills fit side by side on a phone.
 */
const own = StyleSheet.create({
  actions: { ...ROW, flexShrink: 0, gap: 8 },
  pill: {
    ...CENTERED_ROW,
    ...PILL,
    ...DEPTH.control,
    minHeight: 44,
    paddingHorizontal: 14,
    gap: 6,
  },
  pillText: font(14, 20, "600"),
  veil: { position: "absolute", left: 0, right: 0, bottom: 0 },
  dock: { ...CENTERED_ROW, gap: 8 },
  docked: { ...DEPTH.island, paddingHorizontal: 12, gap: 5 },
  betweenPills: { minWidth: 118, paddingHorizontal: 14, gap: 5 },
});
