/*
 * Takes an outline and an optional route name as pasted or typed text and passes them to onImport
 * with the chosen mode. Both texts live in local state for display, but submitting first asks each
 * input to finish editing and prefers the text it returns. Parsing the outline is left to the
 * caller.
 */
import type { StageImportMode } from "@velmora/format";
import type { ConfirmedTextInputHandle } from "@velmora/ui";
import { useRef, useState } from "react";
import { View } from "react-native";
import { StageButton } from "../controls/StageButton";
import { StageInput } from "../controls/StageInput";
import { SheetScroller, StageSheetFrame, type StageSheetProps } from "../controls/StageSheetFrame";
import { stageStyles } from "../controls/themeStyles";

/**
 * Shown only as the placeholder, so it is not submitted when the field is empty. The empty entry
 * becomes the blank line between the two sample scenes.
 */
const EXAMPLE = [
  "使用空行或 # 标题分隔每幕，例如：",
  "# 开场破题",
  "- 行业现状",
  "- 核心结论",
  "",
  "# 关键数据",
  "- 提升 40%",
].join("\n");

/**
 * The const assertion keeps each mode a literal, so that submit accepts it as a StageImportMode.
 * Everything except mode is spread onto the button.
 */
const BUTTONS = [
  { mode: "route", label: "追加为新路线", look: "primary", testID: "jor-stage-import-append" },
  { mode: "replace", label: "替换当前演说稿", look: "plain", testID: "jor-stage-import-replace" },
] as const;

interface StageOutlineImportSheetProps extends StageSheetProps {
  visible: boolean;
  busy: boolean;
  errorText: string;
  /**
   * The routeName is undefined when the field is blank, and it is passed in both modes.
   */
  onImport(outline: string, mode: StageImportMode, routeName?: string): void;
}

export function StageOutlineImportSheet({
  busy,
  onImport,
  ...sheet
}: StageOutlineImportSheetProps) {
  const [name, setName] = useState("");
  const [outline, setOutline] = useState("");
  // The refs give submit access to endEditing, which the state values alone cannot offer.
  const nameInput = useRef<ConfirmedTextInputHandle>(null);
  const outlineInput = useRef<ConfirmedTextInputHandle>(null);
  const { theme } = sheet;
  const { row, fill } = stageStyles(theme);

  // Finishes the name first and then the outline, waiting for each. The state seen here belongs to
  // the render that made the handler, so text confirmed during the wait would be missing from it;
  // the returned text is not. The fallback to state applies only to null or undefined, so an empty
  // string returned by the input counts as the answer.
  async function submit(mode: StageImportMode) {
    try {
      const finalName = (await nameInput.current?.endEditing()) ?? name;
      const finalOutline = (await outlineInput.current?.endEditing()) ?? outline;
      // A name of only spaces trims to an empty string and is sent as undefined.
      onImport(finalOutline, mode, finalName.trim() || undefined);
    } catch {
      // The input method has not given up its last word. The texts stay for another try.
    }
  }

  return (
    <StageSheetFrame
      {...sheet}
      title="粘贴大纲生成演说分镜"
      closeLabel="关闭导入面板"
      testID="jor-stage-import-sheet"
    >
      <SheetScroller>
        <StageInput
          ref={nameInput}
          theme={theme}
          testID="jor-stage-import-title"
          placeholder="路线名称（可选，如「路演精简版」）"
          waiting={busy}
          value={name}
          onChangeText={setName}
        />
        <StageInput
          ref={outlineInput}
          theme={theme}
          tall={176}
          testID="jor-stage-import-text"
          aria-label="演说大纲"
          placeholder={EXAMPLE}
          waiting={busy}
          value={outline}
          onChangeText={setOutline}
        />
      </SheetScroller>
      <View style={row}>
        {BUTTONS.map(({ mode, ...button }) => (
          <StageButton
            key={mode}
            {...button}
            theme={theme}
            disabled={busy || !outline.trim()}
            onPress={() => submit(mode)}
            style={fill}
          />
        ))}
      </View>
    </StageSheetFrame>
  );
}
