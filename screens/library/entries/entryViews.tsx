/*
 * Shows one library entry in three forms: a list row, a grid cell and a large featured card. Each
 * form resolves the entry into meta during its render and passes it with the context to the shared
 * parts, so the forms differ in layout and not in wording. The menu button is a sibling of the
 * entry button in each of them, which keeps one pressable from being nested in another.
 */
import type { LibraryEntry } from "@velmora/model";
import { DesignTokens } from "@velmora/tokens";
import { FILL_ROW, padding, perPalette, ROW, surfaces } from "@velmora/ui";
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { DocumentGlyph, MiniBranchDiagram } from "./artwork";
import { type EntryContext, resolveEntryMeta } from "./entryMeta";
import { EntryBadges, EntryButton, hasEntryBadges, MetaLine, MoreButton } from "./entryParts";

/**
 * The views are memoized with a shallow comparison, so both objects must keep their identity while
 * nothing changes. A context rebuilt on each render would draw the whole list again.
 */
interface EntryViewProps {
  entry: LibraryEntry;
  context: EntryContext;
}

/**
 * Returns null for a missing text, so that no empty line takes up a gap in the parent's column.
 */
function BranchPreview({
  text,
  lines,
  context,
}: {
  text: string | null;
  lines: number;
  context: EntryContext;
}) {
  if (!text) return null;
  return (
    <Text numberOfLines={lines} style={context.frame.styles.libraryBranchPreview}>
      {text}
    </Text>
  );
}

/**
 * The menu button gets no style here and takes its own place in the row, while the other two forms
 * lay it over the card.
 */
export const EntryRow = memo(function EntryRow({ entry, context }: EntryViewProps) {
  const { frame } = context;
  const { styles } = frame;
  const own = stylesOf(frame.colors);
  const meta = resolveEntryMeta(entry, context);
  return (
    <View style={styles.libraryRowContainer}>
      <EntryButton meta={meta} context={context} style={[styles.libraryRow, own.row]}>
        <DocumentGlyph frame={frame} />
        <View style={styles.libraryRowBody}>
          <View style={own.wrapping}>
            <Text numberOfLines={1} style={[styles.rowTitle, own.rowTitle]}>
              {meta.displayTitle}
            </Text>
            <EntryBadges meta={meta} context={context} />
          </View>
          <BranchPreview text={meta.branchPreview} lines={1} context={context} />
          <MetaLine meta={meta} context={context} />
        </View>
      </EntryButton>
      <MoreButton meta={meta} context={context} />
    </View>
  );
});

/** A cell of the grid on wide windows. */
export const EntryCard = memo(function EntryCard({ entry, context }: EntryViewProps) {
  // The badge row is left out when it would be empty, because an empty View would still add the 8
  // gap of cardTop.
  const { frame } = context;
  const own = stylesOf(frame.colors);
  const meta = resolveEntryMeta(entry, context);
  return (
    <View style={FILL_ROW}>
      <EntryButton meta={meta} context={context} style={own.card}>
        <View style={own.cardTop}>
          <View style={own.cardTitleRow}>
            <DocumentGlyph frame={frame} />
            <Text numberOfLines={2} style={[frame.styles.rowTitle, FILL_ROW]}>
              {meta.displayTitle}
            </Text>
          </View>
          {hasEntryBadges(meta) && (
            <View style={own.wrapping}>
              <EntryBadges meta={meta} context={context} />
            </View>
          )}
          <BranchPreview text={meta.branchPreview} lines={2} context={context} />
        </View>
        <MetaLine meta={meta} context={context} />
      </EntryButton>
      <MoreButton meta={meta} context={context} style={own.cardMore} />
    </View>
  );
});

interface FeaturedCardProps extends EntryViewProps {
  /** "short" has no room for the diagram; "medium" and "expanded" put it beside the texts. */
  form: "short" | "compact" | "medium" | "expanded";
}

/**
 * Only the two wide forms have an entry. The check on form in the JSX narrows the type before the
 * lookup, so a further wide form needs both a width here and a place in that check.
 */
const DIAGRAM_WIDTHS = { medium: { width: 240 }, expanded: { width: 320 } };

/**
 * Builds kicker, title and diagram once as elements and places them in one of two layouts, wide or
 * stacked. The short form is the stacked layout with a one-line title and the branch preview in
 * place of the diagram.
 */
export const FeaturedCard = memo(function FeaturedCard({
  entry,
  context,
  form,
}: FeaturedCardProps) {
  const { frame } = context;
  const { styles } = frame;
  const own = stylesOf(frame.colors);
  const meta = resolveEntryMeta(entry, context);
  const parts = { meta, context };
  // A missing count stays null and is dropped by MetaLine. With 12 nodes and a single sheet, only
  // "共 12 个节点" remains.
  const counts = [meta.countText && `共 ${meta.countText}`, meta.sheetCountText];
  const short = form === "short";

  const kicker = (
    <View style={[own.wrapping, own.kicker]}>
      <View style={styles.featuredDot} />
      <Text style={styles.featuredBadgeText}>接着思考</Text>
      <EntryBadges {...parts} />
    </View>
  );
  const title = (
    <Text numberOfLines={short ? 1 : 2} style={styles.featuredTitle}>
      {meta.displayTitle}
    </Text>
  );
  // Creating the element does not render it, so the short form, which never places it, does no
  // drawing work for it.
  const diagram = <MiniBranchDiagram entry={entry} frame={frame} />;

  // The date appears once in either layout: the wide one puts it first in the meta line, the
  // stacked one shows it beside the kicker and passes only the counts on.
  return (
    <View style={styles.featuredCardWrap}>
      {form === "medium" || form === "expanded" ? (
        <EntryButton {...parts} style={[styles.featuredCardMain, own.wideFeatured]}>
          <View style={own.wideTexts}>
            {kicker}
            {title}
            <MetaLine {...parts} iconSize={14} details={[meta.dateText, ...counts]} />
          </View>
          <View style={DIAGRAM_WIDTHS[form]}>{diagram}</View>
        </EntryButton>
      ) : (
        <EntryButton
          {...parts}
          style={[styles.featuredCardMain, short && styles.featuredCardMainCompact]}
        >
          <View style={styles.featuredTopRow}>
            {kicker}
            <Text style={styles.caption}>{meta.dateText}</Text>
          </View>
          {title}
          {short ? (
            <BranchPreview text={meta.branchPreview} lines={1} context={context} />
          ) : (
            diagram
          )}
          <MetaLine {...parts} iconSize={14} details={counts} />
        </EntryButton>
      )}
      <MoreButton {...parts} style={styles.featuredMoreOverlay} />
    </View>
  );
});

/**
 * In a card, space-between pushes the meta line to the bottom, so that cells of equal height line
 * up. The title row keeps 40 free on top of the card's padding of 14; with the menu button 12 from
 * the edge, that leaves it 42 of width before it touches the title. The right padding of
 * wideFeatured likewise keeps texts and diagram clear of the button.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    wrapping: { ...ROW, flexWrap: "wrap", columnGap: 6, rowGap: 3 },
    row: { borderRadius: DesignTokens.radius.node },
    rowTitle: { maxWidth: "100%" },
    card: {
      ...surfaces(colors).card,
      flexGrow: 1,
      justifyContent: "space-between",
      minHeight: 132,
      padding: 14,
      gap: 12,
      borderRadius: DesignTokens.radius.panel,
    },
    cardTop: { gap: 8 },
    cardTitleRow: { ...ROW, gap: 10, paddingRight: 40 },
    cardMore: { position: "absolute", top: 14, right: 12 },
    kicker: { flexShrink: 1 },
    wideFeatured: { ...ROW, ...padding(20, 16), paddingRight: 60, gap: 20 },
    wideTexts: { ...FILL_ROW, gap: 8 },
  }),
);
