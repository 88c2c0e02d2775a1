/*
 * Two pickers for the look of a group, one for the shape of a boundary and one for the colour of
 * either kind. Both read the current choice from `group` and report a new one through `onChange`,
 * so the caller has to store it, for instance with `updateGroup`.
 */
import type { BoundaryShape, DocumentGroup } from "@velmora/format";
import { Chip, ChipRow, type PresentationFrame } from "@velmora/ui";
import { GROUP_NAMES, type GroupKind } from "./groupEdits";
import { SwatchRow } from "./SwatchRow";
import { BOUNDARY_SHAPE_OPTIONS, GROUP_COLOR_SWATCHES } from "./tables";

interface GroupControlProps<Value> {
  frame: PresentationFrame;
  group: DocumentGroup;
  waiting?: boolean;
  testIDPrefix?: string;
  onChange: (value: Value) => void;
}

/**
 * A group without a shape shows "rounded" as selected. With the prefix "shape-" the dashed chip
 * gets the test ID "shape-dashed"; without a prefix it gets none.
 */
export function BoundaryShapeChips({
  group,
  testIDPrefix,
  onChange,
  ...chip
}: GroupControlProps<BoundaryShape>) {
  return (
    <ChipRow>
      {BOUNDARY_SHAPE_OPTIONS.map(({ id, label }) => (
        <Chip
          key={id}
          {...chip}
          label={label}
          testID={testIDPrefix && testIDPrefix + id}
          selected={id === (group.shape ?? "rounded")}
          onPress={() => onChange(id)}
        />
      ))}
    </ChipRow>
  );
}

/**
 * The row's undefined becomes null here, so `onChange` receives a colour string or null.
 */
export function GroupColorSwatches({
  kind,
  group,
  onChange,
  ...row
}: GroupControlProps<string | null> & { kind: GroupKind }) {
  return (
    <SwatchRow
      {...row}
      swatches={GROUP_COLOR_SWATCHES}
      labelPrefix={`${GROUP_NAMES[kind]}颜色：`}
      value={group.color}
      onChange={(color) => onChange(color ?? null)}
    />
  );
}
