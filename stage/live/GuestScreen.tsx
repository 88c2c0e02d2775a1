/*
 * Builds the full screen around a followed cast: a top bar with the close button, title and
 * connection status, and the caller's content beneath. A caller gets the cast's state from
 * useFollowedCast, which ties the connection to visibility, and hands that state back to
 * GuestScreen. GuestMessage and GuestLoading fill the content area while there is no picture to
 * show.
 */
import type { StageThemePalette } from "@velmora/format";
import { AnimatedFullscreenStage, CENTERED, font, HAIRLINE, padding, ROW } from "@velmora/ui";
import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import { ActivityIndicator, StatusBar, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { StageIconButton } from "../controls/StageButton";
import { perTheme, stageStyles } from "../controls/themeStyles";
import type { FollowedCast, followCast } from "./followCast";

// What the audience's screen and the remote have in common.

export interface GuestProps {
  visible: boolean;
  publicationId: string;
  apiBase: string;
  reducedMotion: boolean;
  onClose(): void;
}

/** Stays connected while the screen is visible. */
export function useFollowedCast(cast: ReturnType<typeof followCast>, visible: boolean) {
  // Whatever start returns becomes the cleanup, run when the screen hides, the cast changes or the
  // component unmounts. The cast must stay the same object between renders, or each render would
  // start it anew.
  useEffect(() => (visible ? cast.start() : undefined), [cast, visible]);
  // React compares the results of get by identity, so get must return the same object until
  // something has changed.
  return useSyncExternalStore(cast.subscribe, cast.get);
}

interface GuestScreenProps extends GuestProps {
  theme: StageThemePalette;
  cast: FollowedCast;
  /** The start of the test identifiers. */
  name: string;
  closeLabel: string;
  untitled: string;
  /**
   * Has the same three keys as STATUS_TONES, so a new status needs both a text and a tone.
   */
  statusTexts: Record<"ended" | "connected" | "connecting", string>;
  /** The control at the end of the top bar. */
  action: ReactNode;
  children: ReactNode;
}

/**
 * The values are names of palette colours, looked up in the theme when the status is drawn.
 */
const STATUS_TONES = { ended: "danger", connected: "accent", connecting: "muted" } as const;

export function GuestScreen({ theme, cast, name, visible, onClose, ...props }: GuestScreenProps) {
  const { top, bottom, left, right } = useSafeAreaInsets();
  const { fill, heading, label } = stageStyles(theme);
  const styles = stylesOf(theme);
  const connection = cast.connected ? "connected" : "connecting";
  // The end outranks the connection: a cast that is over reads as ended, in the danger colour,
  // even if it is also disconnected.
  const status = cast.ended ? "ended" : connection;
  // The larger value wins rather than the sum: a top inset of 47 gives a margin of 47, and one of
  // 0 gives 12.
  const safe = {
    marginTop: Math.max(12, top),
    marginBottom: Math.max(16, bottom),
    marginLeft: left,
    marginRight: right,
  };
  // The status bar is mounted only while the screen is visible, since a mounted one would go on
  // setting the bar's style for the screens beneath.
  return (
    <AnimatedFullscreenStage
      visible={visible}
      onRequestClose={onClose}
      backgroundColor={theme.background}
      reducedMotion={props.reducedMotion}
      label={cast.stage?.title ?? props.untitled}
      testID={`${name}-modal`}
    >
      {visible && (
        <StatusBar barStyle={theme.id === "stage-dark" ? "light-content" : "dark-content"} />
      )}
      <View style={[styles.screen, safe]}>
        <View style={styles.bar}>
          <StageIconButton
            theme={theme}
            icon="close"
            accessibilityLabel={props.closeLabel}
            testID={`${name}-close`}
            onPress={onClose}
          />
          <View style={fill}>
            <Text role="heading" numberOfLines={1} style={heading}>
              {cast.stage?.title ?? props.untitled}
            </Text>
            <Text aria-live="polite" style={[label, { color: theme[STATUS_TONES[status]] }]}>
              {props.statusTexts[status]}
            </Text>
          </View>
          {props.action}
        </View>
        {props.children}
      </View>
    </AnimatedFullscreenStage>
  );
}

interface MessageProps {
  theme: StageThemePalette;
  title?: string;
  text: string;
}

/** Stands in the place of the presentation. */
export function GuestMessage({ theme, title, text }: MessageProps) {
  const styles = stylesOf(theme);
  return (
    <View style={styles.middle}>
      {title ? <Text style={styles.title}>{title}</Text> : null}
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

export function GuestLoading({ theme }: { theme: StageThemePalette }) {
  return (
    <View style={stylesOf(theme).middle}>
      <ActivityIndicator size="large" color={theme.accent} aria-label="正在加载演说" />
    </View>
  );
}

/**
 * With flex 1 the middle takes the height left under the top bar, which is what centres its
 * message.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    screen: { flex: 1 },
    bar: {
      ...ROW,
      gap: 6,
      paddingLeft: 8,
      paddingRight: 16,
      paddingBottom: 8,
      borderBottomWidth: HAIRLINE,
      borderBottomColor: theme.border,
    },
    middle: { ...CENTERED, ...padding(32, 24), flex: 1, gap: 8 },
    title: { ...font(20, 28, "700"), textAlign: "center", color: theme.ink },
    text: { ...font(14, 21), textAlign: "center", color: theme.muted },
  }),
);
