/*
 * Gathers the choices about a document's sheets: camera chips while the map is shown, the
 * structure and growth direction, the list of sheets and a field for a new one. The layout and its
 * directions are derived from the document on each render, so a choice shows as selected once the
 * changed document arrives. Only the new sheet's title is local state. All document operations
 * here share one runner.
 */
import { type EngineDocument, type LayoutSpec, STRUCTURE_CATALOG, sheetsOf } from "@velmora/format";
import { Chip, ChipRow, SectionLabel, SheetShell, useOperationRunner } from "@velmora/ui";
import { useState } from "react";
import { Keyboard, Text, View } from "react-native";
import { CameraChips, type ZoomControls } from "./CameraChips";
import { ChoiceCard } from "./ChoiceCard";
import type { DialogProps } from "./dialogProps";
import { dialogStyles } from "./dialogStyles";
import { FieldWithButton } from "./FieldWithButton";
import { directionChoices, sheetLayoutOf, withStructure } from "./layoutChoices";
import { SheetList } from "./SheetList";

interface SheetsAndLayoutModalProps extends DialogProps {
  document: EngineDocument;
  /** Given only while the map is shown. */
  zoomControls?: ZoomControls;
}

export function SheetsAndLayoutModal({
  document,
  actions,
  zoomControls,
  ...shell
}: SheetsAndLayoutModalProps) {
  const { frame } = shell;
  // Also handed whole to SheetList, so that its renames and deletions set the same busy state and
  // report their errors in this dialog.
  const runner = useOperationRunner();
  const { busy, error, runOp } = runner;
  const [newTitle, setNewTitle] = useState("");
  const layout = sheetLayoutOf(document);
  // Depends on the present layout, so choosing another structure can change the chips. An empty
  // list hides the whole section, heading included.
  const directions = directionChoices(layout);
  // Spread into the structure cards and direction chips. In a readonly document they stay visible
  // but disabled, whereas the field for a new sheet is left out.
  const layoutChoice = { frame, waiting: busy, disabled: document.readonly };
  // Structure and direction are both committed as a complete LayoutSpec. For a structure card,
  // withStructure first merges the entry into the present layout: from logic and left, a tree
  // keeps left, while an orgchart becomes down.
  const commitStructure = (spec: LayoutSpec) =>
    runOp(() => actions.setSheetStructure(spec, document.activeSheetId));

  function createSheet() {
    // Clears the field for the next render only. newTitle in this closure keeps what was typed, so
    // the call below still sends it.
    setNewTitle("");
    Keyboard.dismiss();
    // A blank field sends undefined instead of "", which leaves the naming to the action; " 拆解 "
    // is sent as "拆解".
    void runOp(() => actions.createSheet(newTitle.trim() || undefined));
  }

  return (
    <SheetShell
      {...shell}
      title="图页与结构布局"
      subtitle={`共 ${sheetsOf(document).length} 张图页`}
      messages={{ error }}
      wideMaxWidth={560}
      testID="jor-sheets-layout-modal"
    >
      <Text style={frame.styles.caption}>
        适合把同一项目的相关分支放进同一份脑图的不同图页（例如概览、拆解、时间线），结构更紧凑。
      </Text>
      {zoomControls && <CameraChips {...zoomControls} frame={frame} onClose={shell.onClose} />}
      <SectionLabel frame={frame}>当前图页导图结构</SectionLabel>
      <View style={dialogStyles.grid2}>
        {STRUCTURE_CATALOG.map((entry) => (
          <ChoiceCard
            key={entry.structure}
            {...layoutChoice}
            title={entry.zh}
            text={entry.pitchZh}
            testID={`jor-structure-option-${entry.structure}`}
            selected={entry.structure === layout.structure}
            onPress={() => commitStructure(withStructure(layout, entry))}
            style={dialogStyles.layoutCard}
          />
        ))}
      </View>
      {directions.length > 0 && (
        <>
          <SectionLabel frame={frame}>生长方向</SectionLabel>
          <ChipRow>
            {directions.map(({ label, spec }) => (
              <Chip
                key={spec.direction}
                {...layoutChoice}
                label={label}
                testID={`jor-direction-option-${spec.direction}`}
                selected={spec.direction === layout.direction}
                onPress={() => commitStructure(spec)}
              />
            ))}
          </ChipRow>
        </>
      )}
      <SectionLabel frame={frame}>文档图页列表</SectionLabel>
      <SheetList frame={frame} document={document} actions={actions} runner={runner} />
      {!document.readonly && (
        <FieldWithButton
          frame={frame}
          testID="jor-new-sheet-title-input"
          placeholder="新图页名称（留空自动编号）"
          value={newTitle}
          onChangeText={setNewTitle}
          button={{
            label: "新建图页",
            icon: "add",
            testID: "jor-create-sheet-btn",
            waiting: busy,
            onPress: createSheet,
          }}
        />
      )}
    </SheetShell>
  );
}
