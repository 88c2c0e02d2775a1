/*
 * Frames a sheet over the stage: a title row with a close button, an alert for errors, then the
 * caller's content. The frame holds no state, so visible belongs to the caller, and both the close
 * button and the sheet's own close request end in onClose. It limits its height by the window but
 * doesn't scroll, so long content goes into a SheetScroller among the children.
 */
import type { StageThemePalette } from "@velmora/format";
import {
  AnimatedBottomSheet,
  FILL_ROW,
  font,
  padding,
  ROW,
  resolveSheetPresentation,
  UiIcon,
} from "@velmora/ui";
import type { ReactNode } from "react";
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { StageIconButton } from "./StageButton";
import { dangerWash, outlined, perTheme, stageStyles } from "./themeStyles";

/** What every sheet over the stage takes. */
export interface StageSheetProps {
  theme: StageThemePalette;
  reducedMotion: boolean;
  onClose(): void;
}

interface StageSheetFrameProps extends StageSheetProps {
  visible: boolean;
  title: string;
  subtitle?: string;
  closeLabel: string;
  closeTestID?: string;
  /** The share of the window's height that the sheet may take. */
  heightShare?: number;
  /**
   * Absent or empty, it leaves no alert and no gap behind.
   */
  errorText?: string;
  testID: string;
  children: ReactNode;
}

export function StageSheetFrame({
  theme,
  onClose,
  heightShare = 0.85,
  errorText,
  ...props
}: StageSheetFrameProps) {
  const { width, height } = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const styles = stylesOf(theme);
  const shared = stageStyles(theme);
  const atBottom = resolveSheetPresentation(width) === "bottom-sheet";
  // These depend on the window, so they stay out of the styles kept for each palette. A window 800
  // high with the usual share gives a sheet of at most 680. A bottom inset of 34 pads a bottom
  // sheet by 34, while other presentations keep 16.
  const bounds = {
    maxHeight: height * heightShare,
    paddingBottom: Math.max(16, atBottom ? bottom : 0),
  };
  return (
    <AnimatedBottomSheet
      visible={props.visible}
      onRequestClose={onClose}
      dark={theme.id === "stage-dark"}
      reducedMotion={props.reducedMotion}
      topPadding={top + 16}
      panelStyle={styles.panel}
      label={props.title}
      testID={props.testID}
    >
      <View style={[styles.content, bounds]}>
        <View style={shared.row}>
          <View style={shared.fill}>
            <Text role="heading" style={styles.title}>
              {props.title}
            </Text>
            {props.subtitle ? <Text style={shared.hint}>{props.subtitle}</Text> : null}
          </View>
          <StageIconButton
            theme={theme}
            icon="close"
            accessibilityLabel={props.closeLabel}
            testID={props.closeTestID}
            onPress={onClose}
            style={styles.close}
          />
        </View>
        <StageAlert theme={theme} text={errorText} />
        {props.children}
      </View>
    </AnimatedBottomSheet>
  );
}

/** Draws nothing for an empty text. */
export function StageAlert({ theme, text }: { theme: StageThemePalette; text?: string }) {
  // Lets callers pass an optional error straight through without testing it first.
  if (!text) return null;
  const styles = stylesOf(theme);
  return (
    <View role="alert" style={styles.alert}>
      <UiIcon name="warning" size={16} color={theme.danger} />
      <Text style={styles.alertText}>{text}</Text>
    </View>
  );
}

/** The part of a sheet that scrolls when the window is too low for it. */
export function SheetScroller({
  maxHeight,
  testID,
  children,
}: {
  maxHeight?: number;
  testID?: string;
  children: ReactNode;
}) {
  // Taps on buttons inside work while the keyboard is up, instead of only closing it. Without
  // flexGrow 0 the list would stretch to fill free space rather than stay as tall as its content.
  return (
    <ScrollView
      testID={testID}
      keyboardShouldPersistTaps="handled"
      style={{ maxHeight, flexGrow: 0 }}
      contentContainerStyle={{ gap: 8 }}
    >
      {children}
    </ScrollView>
  );
}

/**
 * The content's flexShrink lets it give way when the panel has less room than maxHeight allows.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    panel: {
      ...outlined(theme.surface, theme.border),
      borderTopLeftRadius: 24,
      borderTopRightRadius: 24,
    },
    content: { flexShrink: 1, paddingHorizontal: 18, paddingTop: 14, gap: 12 },
    title: { ...font(17, 24, "700"), color: theme.ink },
    close: outlined("transparent", theme.border),
    alert: {
      ...ROW,
      ...padding(12, 9),
      ...outlined(dangerWash(0.1), theme.danger),
      borderRadius: 12,
      gap: 8,
    },
    alertText: { ...FILL_ROW, ...font(13, 19), color: theme.danger },
  }),
);
