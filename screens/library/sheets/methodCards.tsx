/*
 * Draws the cards for a built-in and for a personal method: title, promise, a preview of the
 * branches, and the buttons that act on it. Both cards place the same preview above their buttons
 * and hold no state. What is pending and whether a deletion is being confirmed come in as props,
 * and taps go out through the callbacks, so the parent decides what follows a tap.
 */
import type { MethodBranch, OfficialMethod } from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import type { PersonalMethod } from "@velmora/model";
import {
  ButtonRow,
  Card,
  Description,
  font,
  type PresentationFrame,
  SheetButton,
  sheetStyles,
  surfaces,
  Tag,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";

interface MethodCardProps<Method> {
  method: Method;
  frame: PresentationFrame;
  /** The method being started or deleted, which holds up all others. */
  pendingId: string | null;
  onStart: () => void;
}

function BranchPreview({
  branches,
  frame: { colors },
}: {
  branches: readonly MethodBranch[];
  frame: PresentationFrame;
}) {
  // Titles may carry inline Markdown, which a plain Text would show as raw marks, so branches and
  // children alike are stripped before drawing.
  const titlesOf = (list: readonly MethodBranch[]) =>
    list.map(({ title }) => stripInlineMarkdownText(title)).join(" / ");
  // At most four branches appear, each with at most two child titles: children A, B and C give "↳
  // A / B". Nothing marks what was cut.
  return (
    <View style={[sheetStyles.branchPreviewRow, own.branches]}>
      {branches.slice(0, 4).map(({ title, children = [] }, index) => (
        <View key={index} style={[sheetStyles.branchTag, surfaces(colors).inset, own.tag]}>
          <Text numberOfLines={1} style={[own.branch, { color: colors.textPrimary }]}>
            {stripInlineMarkdownText(title)}
          </Text>
          {children.length > 0 && (
            <Text numberOfLines={1} style={[own.children, { color: colors.textSecondary }]}>
              ↳ {titlesOf(children.slice(0, 2))}
            </Text>
          )}
        </View>
      ))}
    </View>
  );
}

export function OfficialMethodCard(props: MethodCardProps<OfficialMethod>) {
  // Two different tests use `pendingId`: a match with this method changes the label, while any id
  // at all disables the button.
  const { method, frame, pendingId } = props;
  // A method without `how` gets no line of steps. Four steps a, b, c, d become "1. a · 2. b · 3.
  // c".
  const steps = (method.how ?? []).slice(0, 3).map((step, index) => `${index + 1}. ${step}`);
  // With `||` an empty label falls back too, which `??` would let through.
  const moment = <Tag frame={frame}>{method.momentLabel || "通用"}</Tag>;
  return (
    <Card frame={frame} title={method.title} accessory={moment}>
      <Description frame={frame}>{method.promise}</Description>
      {steps.length > 0 && <Text style={frame.styles.caption}>推进顺序：{steps.join(" · ")}</Text>}
      <BranchPreview branches={method.branches} frame={frame} />
      <SheetButton
        frame={frame}
        variant="primary"
        label={pendingId === method.id ? "正在创建…" : "以此方法新建"}
        accessibilityLabel={`使用${method.title}新建脑图`}
        testID={`jor-method-start-${method.id}`}
        disabled={pendingId !== null}
        onPress={props.onStart}
        style={own.button}
      />
    </Card>
  );
}

/**
 * Both taps on the delete button call the same `onDelete`. The card only shows `confirming`, so
 * the parent must tell the first tap from the confirming one.
 */
export function PersonalMethodCard(
  props: MethodCardProps<PersonalMethod> & { confirming: boolean; onDelete: () => void },
) {
  const { method, frame, confirming } = props;
  // Shared by both buttons, so that a method being started cannot be deleted meanwhile, nor the
  // other way round.
  const control = { frame, disabled: props.pendingId !== null };
  const source = (
    <Text numberOfLines={1} style={[frame.styles.caption, own.source]}>
      来自：{method.sourceDocumentTitle}
    </Text>
  );
  return (
    <Card frame={frame} title={method.title} accessory={source}>
      {method.promise ? <Description frame={frame}>{method.promise}</Description> : null}
      <BranchPreview branches={method.branches} frame={frame} />
      <ButtonRow>
        <SheetButton
          {...control}
          grow
          variant="primary"
          label="以此方法新建"
          testID={`jor-personal-method-start-${method.id}`}
          onPress={props.onStart}
          style={own.button}
        />
        <SheetButton
          {...control}
          variant="danger"
          label={confirming ? "确认删除" : "删除"}
          testID={`jor-personal-method-delete-${method.id}`}
          onPress={props.onDelete}
          style={[own.button, own.delete, !confirming && { borderColor: frame.colors.border }]}
        />
      </ButtonRow>
    </Card>
  );
}

const own = StyleSheet.create({
  branches: { gap: 6 },
  tag: { flexBasis: "45%", flexGrow: 1 },
  branch: font(12, 18, "600"),
  children: font(11, 16),
  source: { maxWidth: "48%" },
  button: { minHeight: 42, marginTop: 4 },
  delete: { minWidth: 88 },
});
