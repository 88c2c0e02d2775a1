/*
 * Lets one branch carry a layout of its own in place of the sheet's. A press on a chip sends
 * either a whole layout spec or null, and what shows as selected is read back from the node's
 * stored override, so no state is held here. The second row of chips depends on the first: it
 * needs an override, and directions to offer for it.
 */
import { type LayoutSpec, layoutSpecLabel, STRUCTURE_CATALOG } from "@velmora/format";
import { Chip, ChipRow } from "@velmora/ui";
import { Text } from "react-native";
import { directionChoices, sheetLayoutOf, withStructure } from "../../dialogs/layoutChoices";
import { type Inspection, Section } from "./Section";

export function BranchStructureSection({
  frame,
  node,
  document,
  actions,
  testId,
  send,
}: Inspection) {
  // A node without a parent is no branch, so it gets no section at all.
  if (!node.parentId) return null;
  const { layoutOverride } = node;
  // Names what the inherit chip falls back to, and is the spec a first structure choice starts
  // from while the branch has no override.
  const sheetLayout = sheetLayoutOf(document);
  // Directions are worked out from the override alone; while the branch inherits, the empty list
  // hides the direction row.
  const directions = layoutOverride ? directionChoices(layoutOverride) : [];
  // Null takes the override away, which is what the inherit chip sends.
  const override = (spec: LayoutSpec | null) => send(actions.setNodeLayoutOverride(node.id, spec));
  return (
    <Section
      frame={frame}
      title="分支结构（局部分叉）"
      testID={testId("jor-branch-structure-section")}
    >
      <ChipRow>
        <Chip
          frame={frame}
          label={`继承（${layoutSpecLabel(sheetLayout)}）`}
          testID={testId("jor-branch-structure-inherit")}
          selected={!layoutOverride}
          onPress={() => override(null)}
        />
        {STRUCTURE_CATALOG.map((entry) => (
          <Chip
            key={entry.structure}
            frame={frame}
            label={entry.zh}
            testID={testId(`jor-branch-structure-${entry.structure}`)}
            selected={entry.structure === layoutOverride?.structure}
            onPress={() => override(withStructure(layoutOverride ?? sheetLayout, entry))}
          />
        ))}
      </ChipRow>
      {directions.length > 0 && (
        <>
          <Text style={frame.styles.caption}>生长方向</Text>
          <ChipRow>
            {directions.map(({ label, spec }) => (
              <Chip
                key={spec.direction}
                frame={frame}
                label={label}
                selected={spec.direction === layoutOverride?.direction}
                onPress={() => override(spec)}
              />
            ))}
          </ChipRow>
        </>
      )}
    </Section>
  );
}
