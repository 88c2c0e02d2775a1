/*
 * Puts the editor's header, toolbar and canvas controls on one page with the overlays that they
 * open. Four visibility flags drive everything: the form sheet, the menu, the full-screen stage
 * and the bar for editing. Opening one does not close another, so overlays can be stacked, for
 * example the form over the stage or the menu over the form. Controls that lead nowhere on this
 * page get an empty handler.
 */
import {
  ActionGroup,
  AnimatedChromePresence,
  AnimatedFullscreenStage,
  AnimatedStageScene,
  BrandMark,
  CanvasViewportControls,
  EditorHeader,
  EditorToolbar,
  KeyboardEditingBar,
  LazyOverlayMount,
  SheetPanel,
  SheetShell,
  TextButton,
  TextField,
  UiRoot,
  usePresentationFrame,
  useReducedMotionPreference,
} from "@velmora/ui";
import { useState } from "react";
import { Text, View } from "react-native";
import { ControlsForm } from "./ControlsForm";

/**
 * Every call keeps its own flag, so one layer's open and close never touch another's.
 */
function useLayer() {
  const [visible, setVisible] = useState(false);
  return { visible, open: () => setVisible(true), close: () => setVisible(false) };
}

const nothing = () => {};

function Editor() {
  const { frame, dark } = usePresentationFrame();
  // The bar, the stage and its scenes take this preference, so the three agree on whether to move.
  const reducedMotion = useReducedMotionPreference();
  // These are hook calls inside an array. Their number and order must stay the same in every
  // render, so none of them may become conditional.
  const [form, menu, stage, editing] = [useLayer(), useLayer(), useLayer(), useLayer()];
  // The name lives here and not inside the form, so it outlasts the form's content being taken
  // down.
  const [name, setName] = useState("");
  // The index counts from zero and the heading adds one, so 0 reads as scene 1. There is no last
  // scene, and closing the stage does not reset it, so it reopens where it was left.
  const [scene, setScene] = useState(0);
  // Props common to the bars and canvas controls. TypeScript does not object to extra props that
  // arrive through a JSX spread, so a component may be given some that it has no use for.
  const shared = {
    frame,
    canUndo: true,
    canAddSibling: true,
    onUndo: nothing,
    onRedo: nothing,
    onAddSibling: nothing,
    onFit: nothing,
    onLocate: nothing,
  };

  // The form's content is passed as a function, so its elements are not created until
  // LazyOverlayMount calls it. The form is opened from the header, the editing bar and the stage,
  // and its own action opens the menu on top.
  return (
    <View style={{ flex: 1, padding: 12, gap: 12 }}>
      <EditorHeader
        {...shared}
        title="第四季度产品路线图与发布计划"
        saveLabel="已保存到本机"
        view="map"
        editing={editing.visible}
        inspectorOpen={form.visible}
        onBack={nothing}
        onMore={form.open}
        onToggleView={nothing}
        onEditNode={editing.open}
        onAddChild={nothing}
        onNodeMore={menu.open}
        onToggleInspector={form.open}
        onOpenSheets={nothing}
        onOpenTheme={nothing}
        onOpenFind={nothing}
        onOpenStage={stage.open}
        onOpenExport={nothing}
        onOpenAi={nothing}
      />
      <View style={frame.styles.center}>
        <BrandMark dark={dark} size={120} />
        <TextButton frame={frame} label="演示" onPress={stage.open} />
        <CanvasViewportControls
          {...shared}
          scale={1.234}
          showZoomButtons
          minimapOpen
          onToggleMinimap={nothing}
          onZoomIn={nothing}
          onZoomOut={nothing}
          onZoomReset={nothing}
        />
      </View>
      <AnimatedChromePresence visible={editing.visible} reducedMotion={reducedMotion}>
        <KeyboardEditingBar
          {...shared}
          hasNote
          onAddChild={nothing}
          onOpenNote={form.open}
          onDone={editing.close}
        />
      </AnimatedChromePresence>
      <EditorToolbar {...shared} onAdd={nothing} onEdit={editing.open} onMore={menu.open} />

      <SheetPanel
        frame={frame}
        testID="menu"
        visible={menu.visible}
        onClose={menu.close}
        widePresentation="side-sheet"
      >
        <ActionGroup
          frame={frame}
          items={[
            { id: "copy", label: "复制分支", icon: "copy", hint: "12 个节点", onPress: menu.close },
            { id: "paste", label: "粘贴", icon: "paste", disabled: true, onPress: menu.close },
            { id: "delete", label: "删除", icon: "delete", danger: true, onPress: menu.close },
          ]}
        />
      </SheetPanel>
      <LazyOverlayMount visible={form.visible}>
        {() => (
          <SheetShell
            frame={frame}
            testID="form"
            title="设置"
            subtitle="外观偏好与存储备份"
            visible={form.visible}
            onClose={form.close}
            rightAction={{ label: "更多", onPress: menu.open }}
          >
            <TextField frame={frame} label="名称" value={name} onChangeText={setName} />
            <ControlsForm frame={frame} />
          </SheetShell>
        )}
      </LazyOverlayMount>
      <AnimatedFullscreenStage
        testID="stage"
        visible={stage.visible}
        onRequestClose={stage.close}
        reducedMotion={reducedMotion}
        backgroundColor={frame.colors.surface}
      >
        <AnimatedStageScene
          sceneIndex={scene}
          reducedMotion={reducedMotion}
          style={frame.styles.center}
        >
          <Text style={frame.styles.title}>第 {scene + 1} 幕</Text>
          <TextButton frame={frame} label="下一幕" onPress={() => setScene(scene + 1)} />
          <TextButton frame={frame} label="设置" onPress={form.open} />
        </AnimatedStageScene>
      </AnimatedFullscreenStage>
    </View>
  );
}

/** The editor's chrome with one overlay of each kind. */
export function OverlaysPage() {
  // Editor is a component of its own so that its hooks run beneath UiRoot.
  return (
    <UiRoot>
      <Editor />
    </UiRoot>
  );
}
