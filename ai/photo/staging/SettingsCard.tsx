/*
 * Renders the collapsible card in which the user picks how detailed the result should be and types
 * an extra instruction. The card keeps no state of its own: the parent holds whether it is open,
 * and the detail and instruction are read from the flow. Both inputs report through the same
 * options action and pass just the field that changed, so a new value shows once the flow comes
 * back with it.
 */
import type { AiDetail } from "@velmora/model";
import { Card, ROW, SegmentedControl, Tappable, TextField, UiIcon } from "@velmora/ui";
import { StyleSheet, Text } from "react-native";
import type { FlowProps } from "../flowProps";

const PHOTO_DETAIL_OPTIONS: readonly { id: AiDetail; label: string }[] = [
  { id: "concise", label: "精简" },
  { id: "standard", label: "标准" },
  { id: "detailed", label: "详细" },
];

type SettingsCardProps = FlowProps & { open: boolean; onToggle: () => void };

export function SettingsCard({ flow, actions, frame, open, onToggle }: SettingsCardProps) {
  // The label is looked up by id so that the closed card still tells the current choice:
  // "standard" reads 识别设置（标准）. The same table feeds the segmented control, which keeps the two
  // wordings equal.
  const label = PHOTO_DETAIL_OPTIONS.find(({ id }) => id === flow.detail)?.label;
  return (
    <Card frame={frame}>
      <Tappable
        frame={frame}
        label="展开或收起详略与补充要求"
        aria-expanded={open}
        testID="photo-stage-options-toggle"
        hitSlop={12}
        onPress={onToggle}
        style={own.toggle}
      >
        <Text style={frame.styles.buttonLabel}>识别设置（{label}）</Text>
        <UiIcon name={open ? "collapse" : "expand"} size={18} color={frame.colors.textSecondary} />
      </Tappable>
      {open && (
        <>
          <SegmentedControl
            frame={frame}
            testIDPrefix="photo-detail-"
            options={PHOTO_DETAIL_OPTIONS}
            value={flow.detail}
            onChange={(detail) => actions.updatePhotoMindmapOptions({ detail })}
          />
          <TextField
            multiline
            frame={frame}
            placeholder="可选补充要求，例如：重点提炼推导公式与易错步骤…"
            testID="photo-stage-instruction-input"
            value={flow.instruction}
            onChangeText={(instruction) => actions.updatePhotoMindmapOptions({ instruction })}
          />
        </>
      )}
    </Card>
  );
}

const own = StyleSheet.create({
  toggle: { ...ROW, justifyContent: "space-between", minHeight: 24, borderRadius: 6 },
});
