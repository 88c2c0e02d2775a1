import { isDarkColors } from "@velmora/tokens";
import { type ComponentRef, type ReactNode, useEffect, useRef } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View, type ViewStyle } from "react-native";
import { type EdgeInsets, useSafeAreaInsets } from "react-native-safe-area-context";
import { MessageLines, type Messages } from "../forms/messages";
import { AnimatedBottomSheet } from "../motion/AnimatedBottomSheet";
import { resolveSheetPresentation, type SheetPresentation } from "../motion/sheetGeometry";
import { useCompactHeight, useKeyboardInset } from "../system/keyboard";
import { useReducedMotionPreference } from "../system/reducedMotion";
import type { PresentationFrame } from "../theme/frame";
import { type SheetAction, SheetGrabber, SheetHeader } from "./SheetHeader";
import { sheetStyles } from "./sheetStyles";

interface SheetPanelProps {
  visible: boolean;
  /** Called by every way out. The caller then hides the sheet. */
  onClose: () => void;
  frame: PresentationFrame;
  /** Replaces the motion preference when given. */
  reducedMotion?: boolean;
  widePresentation?: SheetPresentation;
  wideMaxWidth?: number;
  /** The name of the dialog. */
  label?: string;
  testID?: string;
  children: ReactNode;
}

function safePadding(kind: SheetPresentation, { top, right, bottom, left }: EdgeInsets): ViewStyle {
  if (kind === "bottom-sheet")
    return { paddingLeft: left, paddingRight: right, paddingBottom: Math.max(8, bottom) };
  if (kind === "side-sheet")
    return {
      paddingTop: Math.max(6, top),
      paddingRight: right,
      paddingBottom: Math.max(12, bottom),
    };
  return { paddingTop: 6, paddingBottom: 12 };
}

/** The bare panel of a sheet, shaped for the window and clear of the system bars and the keyboard. */
export function SheetPanel({
  onClose,
  frame,
  reducedMotion,
  children,
  ...container
}: SheetPanelProps) {
  const insets = useSafeAreaInsets();
  const kind = resolveSheetPresentation(useWindowDimensions().width, container.widePresentation);
  const compact = useCompactHeight();
  const keyboardUp = useKeyboardInset() > 0;
  const prefersReducedMotion = useReducedMotionPreference();
  const { styles } = frame;
  const wideStyle = kind === "side-sheet" ? styles.sheetSideDrawer : styles.sheetDialog;

  return (
    <AnimatedBottomSheet
      {...container}
      onRequestClose={onClose}
      dark={isDarkColors(frame.colors)}
      reducedMotion={reducedMotion ?? prefersReducedMotion}
      topPadding={insets.top + (compact ? 4 : 16)}
      panelStyle={[
        styles.sheet,
        kind !== "bottom-sheet" && wideStyle,
        own.panel,
        safePadding(kind, insets),
        keyboardUp && own.aboveKeyboard,
      ]}
    >
      {kind === "bottom-sheet" && !compact && <SheetGrabber frame={frame} />}
      {children}
    </AnimatedBottomSheet>
  );
}

interface SheetShellProps extends SheetPanelProps {
  title: string;
  subtitle?: string;
  rightAction?: SheetAction;
  /** A band under the header that does not scroll, for tabs or filters. */
  headerExtra?: ReactNode;
  /** They stand above the body and do not scroll, so that a control far down gets its answer seen. */
  messages?: Partial<Pick<Messages, "error" | "notice">>;
  /** Names something that appears at the end of the body. Each new one is scrolled into view. */
  revealEndFor?: string;
  /** Turns true when something urgent appears at the top of the body, which is then scrolled into view. */
  revealTop?: boolean;
}

/** The common frame of a sheet: a header with a close button over a scrolling body. */
export function SheetShell({
  title,
  subtitle,
  rightAction,
  headerExtra,
  messages,
  revealEndFor,
  revealTop = false,
  children,
  ...panel
}: SheetShellProps) {
  const { frame, onClose, testID } = panel;
  const compact = useCompactHeight();
  const body = useRef<ComponentRef<typeof ScrollView>>(null);
  const revealed = useRef(revealEndFor);
  const revealEnd = () => {
    if (revealEndFor && revealEndFor !== revealed.current) body.current?.scrollToEnd();
    revealed.current = revealEndFor;
  };
  useEffect(() => {
    if (revealTop) body.current?.scrollTo({ y: 0 });
  }, [revealTop]);
  const close = { label: "关闭", testID: testID && `${testID}-close`, onPress: onClose };
  return (
    <SheetPanel label={title} {...panel}>
      <SheetHeader
        frame={frame}
        title={title}
        subtitle={subtitle}
        compact={compact}
        leftAction={close}
        rightAction={rightAction}
      />
      {headerExtra ? (
        <View style={[sheetStyles.headerExtra, { borderBottomColor: frame.colors.border }]}>
          {headerExtra}
        </View>
      ) : null}
      {messages?.error || messages?.notice ? (
        <View style={sheetStyles.messages}>
          <MessageLines frame={frame} messages={messages} />
        </View>
      ) : null}
      <ScrollView
        ref={body}
        onContentSizeChange={revealEnd}
        keyboardShouldPersistTaps="handled"
        style={own.body}
        contentContainerStyle={sheetStyles.body}
      >
        {children}
      </ScrollView>
    </SheetPanel>
  );
}

const own = StyleSheet.create({
  panel: { flexGrow: 0 },
  aboveKeyboard: { paddingBottom: 10 },
  body: { flexShrink: 1 },
});
