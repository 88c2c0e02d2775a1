/*
 * Provides the parts that the studio's cards are built from: buttons, rows and strips of them,
 * cards, repair notices and text fields. They read the theme and, where needed, the busy and
 * read-only state from `panel`, so a caller has to describe just the content. ControlButton is
 * where a Control becomes an action; rows and strips draw through it, so hiding, locking and
 * confirmation work the same in both.
 */
import { type ComponentRef, type ReactNode, useEffect, useEffectEvent, useRef } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { StageButton } from "../../controls/StageButton";
import { StageInput, type StageInputProps } from "../../controls/StageInput";
import { dangerWash, stageStyles, warningWash } from "../../controls/themeStyles";
import type { Control } from "./control";
import type { PanelPart } from "./panelProps";

export function ControlButton({ panel, control }: PanelPart & { control: Control }) {
  const { label, testID, accessibilityLabel, icon, dot, look, selected, maxLabelWidth, confirm } =
    control;
  // Just an explicit false hides the button; leaving `shown` out draws it.
  if (control.shown === false) return null;
  // The `in` check tells the two kinds of Control apart. With a confirmation this function becomes
  // `onConfirm` and waits for the user's answer; without one it is the press handler itself.
  const act = async () =>
    "command" in control ? panel.onDispatchCommand(control.command) : control.run();
  // `unlocked` lifts this lock alone, so a control's own `disabled` still holds.
  const locked = !control.unlocked && (panel.readonly || panel.busy);
  return (
    <StageButton
      {...{ label, testID, accessibilityLabel, icon, dot, look, selected, maxLabelWidth }}
      theme={panel.theme}
      disabled={locked || control.disabled}
      onPress={confirm ? () => panel.onRequestConfirm({ ...confirm, onConfirm: act }) : act}
    />
  );
}

type RowProps = PanelPart & { controls: Control[] };

/**
 * Serves as the React key, so controls without a testID need distinct labels within their row.
 */
const keyOf = ({ testID, label }: Control) => testID ?? label;

/** Buttons that wrap onto further rows, under their label. */
export function ControlRow({
  panel,
  label,
  divided,
  controls,
}: RowProps & { label?: string; divided?: boolean }) {
  const shared = stageStyles(panel.theme);
  return (
    <View
      style={[shared.wrap, divided && [styles.divided, { borderTopColor: panel.theme.border }]]}
    >
      {label ? <Text style={[shared.label, styles.rowLabel]}>{label}</Text> : null}
      {controls.map((control) => (
        <ControlButton key={keyOf(control)} panel={panel} control={control} />
      ))}
    </View>
  );
}

/** Chips in one row, which scrolls to keep the selected one in view. */
export function ChipStrip({ panel, controls }: RowProps) {
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null);
  // The x position of each chip, filled in by onLayout. It is a ref because a new measurement
  // should not cause a render.
  const offsets = useRef<number[]>([]);
  const selected = controls.findIndex((control) => control.selected);
  // Stops 96 short of the chip, which leaves room for what precedes it: a chip at 300 scrolls to
  // 204. A chip not yet measured counts as 0 until its onLayout reveals it again.
  const reveal = (index: number) =>
    scroller.current?.scrollTo({ x: (offsets.current[index] ?? 0) - 96, animated: false });
  const revealSelected = useEffectEvent(reveal);
  // Depends on the index alone, so other renders do not undo the user's own scrolling. The effect
  // event supplies the latest `reveal` without being a dependency, and -1 means that no chip is
  // selected.
  useEffect(() => {
    if (selected >= 0) revealSelected(selected);
  }, [selected]);

  return (
    <ScrollView
      ref={scroller}
      horizontal
      keyboardShouldPersistTaps="handled"
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={stageStyles(panel.theme).row}
    >
      {controls.map((control, index) => (
        <View
          key={`${keyOf(control)}:${control.label}`}
          onLayout={({ nativeEvent }) => {
            // The key above contains the label, so a chip whose label changes is mounted and
            // measured afresh.
            offsets.current[index] = nativeEvent.layout.x;
            // The effect can run before the chip has a position, so a selected chip also reveals
            // itself once it is measured.
            if (control.selected) reveal(index);
          }}
        >
          <ControlButton panel={panel} control={control} />
        </View>
      ))}
    </ScrollView>
  );
}

export function PanelCard({
  panel,
  title,
  aside,
  testID,
  children,
}: PanelPart & { title: string; aside?: ReactNode; testID?: string; children: ReactNode }) {
  const { card, row, heading, fill } = stageStyles(panel.theme);
  return (
    <View testID={testID} style={card}>
      <View style={row}>
        <Text role="heading" style={[heading, fill]}>
          {title}
        </Text>
        {aside}
      </View>
      {children}
    </View>
  );
}

/**
 * The tone names are also keys of the theme, which gives the text and border color. A new tone
 * needs an entry in both.
 */
const WASHES = { danger: dangerWash(0.09), warning: warningWash(0.1) };

interface RepairCardProps extends RowProps {
  tone: keyof typeof WASHES;
  text: string;
  detail?: string;
  testID?: string;
}

/** Something that the engine found wrong, and the ways to put it right. */
export function RepairCard({ panel, tone, text, detail, testID, controls }: RepairCardProps) {
  const { inset, stack, body, bold, hint } = stageStyles(panel.theme);
  const color = panel.theme[tone];
  return (
    <View
      testID={testID}
      style={[inset, stack, { backgroundColor: WASHES[tone], borderColor: color }]}
    >
      <Text style={[body, bold, { color }]}>{text}</Text>
      {detail ? (
        <Text numberOfLines={2} style={hint}>
          {detail}
        </Text>
      ) : null}
      <ControlRow panel={panel} controls={controls} />
    </View>
  );
}

/** A field that tells the screen while it is being typed in. */
export function PanelInput({
  panel,
  onLeave,
  ...props
}: PanelPart & Omit<StageInputProps, "theme"> & { onLeave?(): void }) {
  const focused = useRef(false);
  // A field that is removed while it has the focus reports no blur.
  const release = useEffectEvent(() => {
    // Only a field that still has the focus reports here; one that was left earlier has already
    // reported its blur.
    if (focused.current) panel.onBlurEditorInput();
  });
  // The empty list ties the cleanup to the unmount. Through the effect event it calls the latest
  // panel's callback and not the one from the first render.
  useEffect(() => () => release(), []);

  // `props` is spread first, so the values set here win. A caller's own onFocus or onBlur would be
  // replaced, which is why leaving the field has the separate `onLeave`.
  return (
    <StageInput
      {...props}
      theme={panel.theme}
      editable={!panel.readonly}
      waiting={panel.busy}
      onFocus={() => {
        focused.current = true;
        panel.onFocusEditorInput();
      }}
      onBlur={() => {
        // Cleared before the callbacks, so an unmount that they cause does not report a second
        // blur. The screen hears of the blur before `onLeave` starts a commit.
        focused.current = false;
        panel.onBlurEditorInput();
        onLeave?.();
      }}
    />
  );
}

const styles = StyleSheet.create({
  rowLabel: { width: "100%" },
  divided: { paddingTop: 12, borderTopWidth: StyleSheet.hairlineWidth },
});
