/*
 * Moves a branch by hand in fixed steps, returns it to automatic layout, and copies or cuts it.
 * Nudges stay in the inspector, while copying and cutting leave it once they have worked.
 */
import type { Point } from "@velmora/format";
import type { Outcome } from "@velmora/model";
import { ButtonRow, Chip, ChipRow, SheetButton } from "@velmora/ui";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { type Inspection, Section, SmallButton } from "./Section";

const STEP = 24;
const NUDGES = [
  { label: "← 左移", x: -STEP, y: 0 },
  { label: "↑ 上移", x: 0, y: -STEP },
  { label: "↓ 下移", x: 0, y: STEP },
  { label: "→ 右移", x: STEP, y: 0 },
];

/** A branch's free position on the canvas, and its copies. */
export function PositionSection({ frame, node, actions, send, ...host }: Inspection) {
  if (!node.parentId) return null;
  const { canvasOffset } = node;
  // A branch in automatic layout is nudged from zero: the first press to the left stores -24, 0
  // and the next -48, 0.
  const { x, y } = canvasOffset ?? { x: 0, y: 0 };
  // Rounded for the heading only; nudges add to the exact offset.
  const state = canvasOffset ? `x:${Math.round(x)}, y:${Math.round(y)}` : "自动布局";
  const place = (offset: Point | null) => send(actions.setNodeCanvasOffset(node.id, offset));
  // Builds a press handler that saves pending edits first, then runs the operation on this node.
  const leaveWith = (operation: (nodeId: string) => Outcome) => () =>
    host.commitFirst(async () => {
      // After a failure the sheet stays open.
      if (await send(operation(node.id))) host.onCloseSheet();
    });
  const reset = <SmallButton frame={frame} label="重置自动位置" onPress={() => place(null)} />;

  return (
    <Section frame={frame} title={`画布手动微调偏移（${state}）`} buttons={canvasOffset && reset}>
      <ChipRow>
        {NUDGES.map((nudge) => (
          <Chip
            key={nudge.label}
            frame={frame}
            label={nudge.label}
            onPress={() => place({ x: x + nudge.x, y: y + nudge.y })}
            style={dialogStyles.evenChip}
          />
        ))}
      </ChipRow>
      <ButtonRow>
        <SheetButton
          frame={frame}
          grow
          icon="copy"
          label="创建分支副本"
          onPress={leaveWith(actions.duplicateSubtree)}
        />
        <SheetButton frame={frame} grow label="剪切分支" onPress={leaveWith(actions.cutSubtree)} />
      </ButtonRow>
    </Section>
  );
}
