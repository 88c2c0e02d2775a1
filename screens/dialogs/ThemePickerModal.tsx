/*
 * Lets the user choose the map's line shape and its theme preset. Both selections are read from
 * document.theme on each render and a press only runs an action, so the marks move when the
 * changed document comes in. The dialog stays open after a choice, so several can be tried in
 * turn. The theme cards come from model.mapThemes, each with a small picture drawn from that
 * theme's tokens.
 */
import type { EngineDocument, LineShape, MapThemeTokens } from "@velmora/format";
import type { AppModel } from "@velmora/model";
import {
  Card,
  Chip,
  ChipRow,
  type PresentationFrame,
  SectionLabel,
  SheetShell,
  useLayoutMetrics,
  useOperationRunner,
} from "@velmora/ui";
import { View } from "react-native";
import { ChoiceCard } from "./ChoiceCard";
import type { DialogProps } from "./dialogProps";
import { dialogStyles } from "./dialogStyles";

interface ThemePickerModalProps extends DialogProps {
  document: EngineDocument;
  /**
   * mapThemes may be absent; then only the line shapes and the card for following the interface
   * remain.
   */
  model: Pick<AppModel, "mapThemes">;
}

/**
 * The ids are the very values of the line.shape token: they are compared with it and sent to the
 * action, so they cannot be renamed freely.
 */
const LINE_SHAPE_OPTIONS: readonly { id: LineShape; label: string }[] = [
  { id: "curve", label: "曲线" },
  { id: "straight", label: "直线" },
  { id: "orthogonal", label: "折线" },
];

export function ThemePickerModal({ document, model, actions, ...shell }: ThemePickerModalProps) {
  const { frame } = shell;
  const { isWideScreen } = useLayoutMetrics();
  const { busy, error, runOp } = useOperationRunner();
  const presetId = document.theme?.id;
  // Without a theme, without tokens or without this token, the curve counts as chosen.
  const lineShape = document.theme?.tokens?.["line.shape"] ?? "curve";
  // Shared by the chips and cards: while an operation runs they wait, and in a readonly document
  // they are disabled but still show what is selected.
  const choice = { frame, waiting: busy, disabled: document.readonly };
  // null clears the preset. The card that sends it is shown as selected both when the document has
  // no theme id and when the id is "default".
  const pickTheme = (id: string | null) => runOp(() => actions.setDocumentTheme(id));
  const pickLineShape = (shape: LineShape) => runOp(() => actions.setThemeLineShape(shape));

  return (
    <SheetShell
      {...shell}
      title="图面样式"
      subtitle="独立于系统深浅色，决定画布与分支气质"
      wideMaxWidth={620}
      testID="jor-theme-picker-modal"
      messages={{ error }}
    >
      <Card frame={frame}>
        <SectionLabel frame={frame}>连线形状</SectionLabel>
        <ChipRow>
          {LINE_SHAPE_OPTIONS.map(({ id, label }) => (
            <Chip
              key={id}
              {...choice}
              label={label}
              testID={`jor-theme-line-${id}`}
              selected={id === lineShape}
              onPress={() => pickLineShape(id)}
            />
          ))}
        </ChipRow>
      </Card>
      <ChoiceCard
        {...choice}
        title="跟随界面（默认）"
        text="自动跟随系统浅色 / 深色界面，清除自定义图面主题预设"
        testID="jor-theme-preset-follow"
        selected={!presetId || presetId === "default"}
        onPress={() => pickTheme(null)}
      />
      <View style={isWideScreen ? dialogStyles.grid2 : ONE_COLUMN}>
        {model.mapThemes?.map(({ id, name, pitch, tokens }) => (
          <ChoiceCard
            key={id}
            {...choice}
            title={name}
            text={pitch}
            picture={<ThemeSwatch frame={frame} tokens={tokens} />}
            testID={`jor-theme-preset-${id}`}
            selected={id === presetId}
            onPress={() => pickTheme(id)}
            style={isWideScreen && dialogStyles.themeCardWide}
          />
        ))}
      </View>
    </SheetShell>
  );
}

/**
 * The same gap as grid2, but without its wrapping row, so the cards stack on narrow screens.
 */
const ONE_COLUMN = { gap: 10 };
/**
 * Tokens that a theme lacks are skipped without leaving a hole: with only branch.1 and branch.3
 * set, two dots stand side by side.
 */
const BRANCH_TOKENS = ["branch.1", "branch.2", "branch.3", "branch.4"] as const;

/** A theme in miniature: its canvas, its central topic and its first branch colours. */
function ThemeSwatch({ frame, tokens }: { frame: PresentationFrame; tokens: MapThemeTokens }) {
  // The background is the theme's, but the outline comes from the interface, so it follows the
  // app's own colours.
  const canvas = {
    backgroundColor: tokens["canvas.background"] ?? "#FAF7EE",
    borderColor: frame.colors.border,
  };
  // Each colour takes the first token that is set. A theme that gives only root.text gets a white
  // box outlined in its text colour.
  const root = {
    backgroundColor: tokens["root.surface"] ?? tokens["root.background"] ?? "#FFFFFF",
    borderColor: tokens["root.border"] ?? tokens["root.text"] ?? "#202723",
  };
  return (
    <View style={[dialogStyles.themeSwatchCanvas, canvas]}>
      <View style={[dialogStyles.themeSwatchRoot, root]} />
      <View style={dialogStyles.themeDotsRow}>
        {BRANCH_TOKENS.filter((key) => tokens[key]).map((key) => (
          <View key={key} style={[dialogStyles.themeBranchDot, { backgroundColor: tokens[key] }]} />
        ))}
      </View>
    </View>
  );
}
