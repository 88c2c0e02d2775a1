/*
 * Lets the user tick which change groups of a branch draft to apply, or drop the draft. The
 * selection is a set of group ids held here, while the rules for its start and its toggling come
 * from `groupSelection`. These rules read the dependencies and removals from the session's
 * `branchGroupMeta`. If a removal is among the selected groups, a second tick is needed before
 * anything can be applied.
 */
import type { AiDraftGroup } from "@velmora/format";
import type { ActiveAiDraft } from "@velmora/model";
import {
  ButtonRow,
  Card,
  CheckRow,
  Description,
  font,
  padding,
  ROW,
  SheetButton,
  Tag,
  Tappable,
  toneColor,
} from "@velmora/ui";
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { AiRequest } from "../useAiRequest";
import { Warnings } from "../Warnings";
import {
  dependenciesOf,
  isDestructive,
  resolveInitialBranchSelection,
  toggleBranchGroupSelection,
} from "./groupSelection";

interface GroupRowProps {
  request: AiRequest;
  group: AiDraftGroup;
  selected: boolean;
  onPress: () => void;
}

/**
 * A removal outranks a dependency: a group with both gets only the removal tag. The border turns
 * to the danger tone only once such a group is selected.
 */
function GroupRow({ request: { frame, session }, group, selected, onPress }: GroupRowProps) {
  const { colors } = frame;
  const destructive = isDestructive(group, session.branchGroupMeta);
  const dependent = dependenciesOf(group.id, session.branchGroupMeta).length > 0;
  const borderColor = selected
    ? toneColor(colors, destructive ? "danger" : "accent")
    : colors.border;
  return (
    <Tappable
      frame={frame}
      role="checkbox"
      aria-checked={selected}
      testID={`jor-ai-branch-group-${group.id}`}
      onPress={onPress}
      style={[own.group, { borderColor }]}
    >
      <View style={own.heading}>
        <Text style={[own.title, { color: colors.textPrimary }]}>
          {selected ? "✓ " : "○ "}
          {group.title}（{group.opCount} 项）
        </Text>
        {(destructive || dependent) && (
          <Tag frame={frame} tone={destructive ? "danger" : "muted"}>
            {destructive ? "含移除/归档（默认未勾选）" : "依赖前序分组"}
          </Tag>
        )}
      </View>
      {group.reason !== "" && <Description frame={frame}>{group.reason}</Description>}
    </Tappable>
  );
}

/**
 * `onApply` gets the ids in the order in which they entered the selection, which need not be the
 * order of the groups on screen.
 */
interface BranchReviewProps {
  request: AiRequest;
  draft: ActiveAiDraft;
  onDismiss: () => void;
  onApply: (groupIds: string[], confirmRemovals: boolean) => void;
}

/** Mount a fresh one for each draft. */
export function BranchReview({ request, draft, onDismiss, onApply }: BranchReviewProps) {
  const { frame } = request;
  const { groups } = draft;
  const meta = request.session.branchGroupMeta;
  // Worked out once, on mount. A later change of `meta` affects the tags and the next press, but
  // does not reset what is ticked.
  const [selection, setSelection] = useState(() => resolveInitialBranchSelection(groups, meta));
  const [removalsConfirmed, setRemovalsConfirmed] = useState(false);
  const destructive = groups.filter((group) => isDestructive(group, meta));
  // Judged from the selection, not from the press, because a removal can also come in as a
  // dependency. If A needs B and B needs the removal R, ticking A selects all three, and the
  // confirmation row appears.
  const removes = destructive.some(({ id }) => selection.has(id));

  // Applying is barred while nothing is selected, or while a selected removal is unconfirmed.
  // Presses go through the updater form of `setSelection`, so that two quick ones build on each
  // other instead of both starting from the rendered set.
  return (
    <Card frame={frame} icon="ai" title={`审查 AI 变更组（消耗 ${draft.pricePoints} 点）`}>
      {destructive.length > 0 && (
        <Description frame={frame}>
          含移除或归档操作的分组已默认取消勾选；确认勾选并勾选下方确认框后才会应用。
        </Description>
      )}
      <Warnings frame={frame} texts={draft.warnings} />
      {groups.map((group) => (
        <GroupRow
          key={group.id}
          request={request}
          group={group}
          selected={selection.has(group.id)}
          onPress={() =>
            setSelection((before) => toggleBranchGroupSelection(before, group.id, groups, meta))
          }
        />
      ))}
      {removes && (
        <CheckRow
          frame={frame}
          label="已确认包含节点删减或归档的改动（应用后仍可撤销）"
          testID="jor-ai-branch-confirm-removals"
          value={removalsConfirmed}
          onChange={setRemovalsConfirmed}
        />
      )}
      <ButtonRow>
        <SheetButton
          destructive
          frame={frame}
          label="放弃"
          onPress={onDismiss}
          style={own.dismiss}
        />
        <SheetButton
          grow
          frame={frame}
          variant="primary"
          label="应用所选改动"
          testID="jor-ai-apply-branch-draft"
          busy={request.busy}
          disabled={selection.size === 0 || (removes && !removalsConfirmed)}
          onPress={() => onApply([...selection], removalsConfirmed)}
        />
      </ButtonRow>
    </Card>
  );
}

const own = StyleSheet.create({
  group: { ...padding(12, 10), borderWidth: 1, borderRadius: 10, gap: 4 },
  heading: { ...ROW, flexWrap: "wrap", justifyContent: "space-between", gap: 6 },
  title: { ...font(14, 21, "600"), flexShrink: 1 },
  dismiss: { minWidth: 88 },
});
