/*
 * Draws the navigation at the side of the expanded layout, either as a full panel with headed
 * sections or as a narrow rail of icons. Both forms turn lists of choices into the same
 * SidebarRow, so selection, disabling and presses behave alike in them. The sidebarCollapsed flag
 * in the shared state selects the form and the width, and CollapseButton flips it. The footer
 * stays outside the scrolling part, so settings remain in reach however long the list of
 * collections grows.
 */
import { Pressable } from "@velmora/platform/Pressable";
import { DesignTokens, isDarkColors } from "@velmora/tokens";
import {
  BrandMark,
  CENTERED,
  FILL_ROW,
  font,
  HAIRLINE,
  IconButton,
  type PresentationFrame,
  padding,
  perPalette,
  ROW,
  UiIcon,
} from "@velmora/ui";
import type { ReactNode } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import {
  type Choice,
  collectionChoices,
  manageCollectionsChoice,
  scopeChoices,
  workbenchChoices,
} from "../state/choices";
import type { Library, LibraryProps } from "../state/useLibrary";
import { AccountButton, ProductHeading, SettingsButton, StatusSubtitle } from "./Header";

/**
 * Holds the 40-wide rail buttons with about 11 to spare on either side.
 */
const RAIL_WIDTH = 62;

/**
 * Sidebar sets its own width from this, so other code that needs the width should call it too and
 * not repeat the choice.
 */
export function sidebarWidthOf({ state, metrics }: Library): number {
  return state.sidebarCollapsed ? RAIL_WIDTH : metrics.librarySidebarWidth;
}

interface RowProps {
  frame: PresentationFrame;
  choice: Choice;
  /** "calling" has work that waits; "quiet" is no place of its own. */
  look?: "calling" | "quiet";
  /**
   * Drops the text and the count, and speaks the plain label instead of spokenLabel.
   */
  iconOnly?: boolean;
}

function SidebarRow({ frame, choice, look, iconOnly }: RowProps) {
  // A count of 0 or none draws nothing. The ternary at the end matters: with && a 0 would become a
  // bare child outside a Text, which React Native does not accept.
  const { label, spokenLabel, icon, count, selected } = choice;
  const { colors } = frame;
  const styles = stylesOf(colors);
  // Lit means selected or calling. In the panel a calling row gets brand-coloured text but no
  // fill, which is kept for the selected one; on the rail, where no text can show it, a lit button
  // is filled as well.
  const lit = selected || look === "calling";
  // Colours the icon and the count, and the text of a quiet row, which would otherwise use the
  // stronger textPrimary.
  const ink = lit ? colors.brand : colors.textSecondary;
  return (
    <Pressable
      role="button"
      aria-label={iconOnly ? label : spokenLabel}
      aria-selected={selected}
      testID={choice.testID}
      disabled={choice.disabled}
      onPress={choice.onPress}
      style={({ pressed }) => [
        iconOnly ? styles.railButton : styles.row,
        (iconOnly ? lit : selected) && styles.selected,
        pressed && frame.styles.controlPressed,
      ]}
    >
      {icon && <UiIcon name={icon} size={iconOnly ? 18 : 16} color={ink} />}
      {!iconOnly && (
        <Text
          numberOfLines={1}
          style={[styles.label, lit && styles.litLabel, look === "quiet" && { color: ink }]}
        >
          {label}
        </Text>
      )}
      {!iconOnly && count ? <Text style={[styles.count, { color: ink }]}>{count}</Text> : null}
    </Pressable>
  );
}

function Rows({
  library: { frame },
  choices,
  iconOnly,
  countCalls,
}: LibraryProps & { choices: Choice[]; iconOnly?: boolean; countCalls?: boolean }) {
  // The testID doubles as React key, so it has to be unique within one list of choices. With
  // countCalls, a count of 3 makes a row call, while 0 or no count leaves it plain.
  return choices.map((choice) => (
    <SidebarRow
      key={choice.testID}
      frame={frame}
      choice={choice}
      iconOnly={iconOnly}
      look={countCalls && choice.count ? "calling" : undefined}
    />
  ));
}

function Section({
  library,
  title,
  testID,
  children,
}: LibraryProps & { title: string; testID?: string; children: ReactNode }) {
  // The styles depend on the palette, so each component looks them up with the current colours
  // instead of sharing one fixed sheet.
  const styles = stylesOf(library.frame.colors);
  return (
    <View testID={testID} style={styles.section}>
      <Text style={styles.sectionTitle}>{title}</Text>
      {children}
    </View>
  );
}

function CollapseButton({ library: { frame, state, store } }: LibraryProps) {
  // The icon and label name what a press will do, not the present state. The const assertions keep
  // the icon names literal, as the name property of IconButton needs.
  const face = state.sidebarCollapsed
    ? ({ name: "chevron-right", label: "展开侧边栏", testID: "jor-sidebar-expand" } as const)
    : ({ name: "chevron-left", label: "收起侧边栏", testID: "jor-sidebar-collapse" } as const);
  // Unlike the account and settings buttons, this one ignores controlsDisabled, since it only
  // changes the layout.
  return (
    <IconButton
      {...face}
      compact
      frame={frame}
      size={18}
      onPress={() => store.set({ sidebarCollapsed: !state.sidebarCollapsed })}
    />
  );
}

/**
 * The collections wait for libraryReady, while the scopes and the workbench show from the start.
 * The row for managing collections is added by hand, because it opens a tool and is drawn quiet.
 */
function Panel({ library }: LibraryProps) {
  const { frame } = library;
  const styles = stylesOf(frame.colors);
  return (
    <>
      <View style={styles.header}>
        <View style={styles.headingRow}>
          <ProductHeading library={library} small />
          <CollapseButton library={library} />
        </View>
        <StatusSubtitle library={library} />
      </View>
      <ScrollView
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.sections}
      >
        <Section library={library} title="文档库">
          <Rows library={library} choices={scopeChoices(library)} />
        </Section>
        {library.libraryReady && (
          <Section library={library} title="分组" testID="jor-collection-bar">
            <Rows library={library} choices={collectionChoices(library)} />
            <SidebarRow frame={frame} choice={manageCollectionsChoice(library)} look="quiet" />
          </Section>
        )}
        <Section library={library} title="工作台">
          <Rows library={library} choices={workbenchChoices(library)} countCalls />
        </Section>
      </ScrollView>
    </>
  );
}

/**
 * The rail leaves out the section titles and the collections: collections have to be read by name,
 * and here only icons are drawn. To reach them the user expands the sidebar.
 */
function Rail({ library }: LibraryProps) {
  const { colors } = library.frame;
  const styles = stylesOf(colors);
  return (
    <>
      <View style={styles.railTop}>
        <BrandMark size={20} dark={isDarkColors(colors)} />
        <CollapseButton library={library} />
      </View>
      <ScrollView
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.railButtons}
      >
        <Rows library={library} choices={scopeChoices(library)} iconOnly />
        <View style={styles.railRule} />
        <Rows library={library} choices={workbenchChoices(library)} iconOnly countCalls />
      </ScrollView>
    </>
  );
}

/** The expanded layout's navigation: a full panel, or a rail of icons. */
export function Sidebar({ library }: LibraryProps) {
  const styles = stylesOf(library.frame.colors);
  // The account button is left out when collapsed, since its text does not fit the rail; the
  // settings button stays in both forms.
  const collapsed = library.state.sidebarCollapsed;
  // Keeps the footer clear of the system's bottom inset: an inset of 34 gives 42, and without an
  // inset the minimum of 12 applies. It is set inline because the inset is known only while
  // rendering.
  const paddingBottom = Math.max(12, useSafeAreaInsets().bottom + 8);
  return (
    <View
      testID={collapsed ? "jor-sidebar-collapsed" : undefined}
      style={[styles.sidebar, { width: sidebarWidthOf(library) }]}
    >
      {collapsed ? <Rail library={library} /> : <Panel library={library} />}
      <View style={[styles.footer, { paddingBottom }]}>
        {!collapsed && <AccountButton library={library} fillWidth />}
        <SettingsButton library={library} />
      </View>
    </View>
  );
}

const stylesOf = perPalette((colors) => {
  // The renaming lets the row and the rail button below take the radius by shorthand, so their
  // corners match.
  const { node: borderRadius } = DesignTokens.radius;
  return StyleSheet.create({
    sidebar: {
      backgroundColor: colors.surface,
      borderRightWidth: HAIRLINE,
      borderRightColor: colors.border,
    },
    header: { paddingTop: 16, paddingBottom: 6, paddingLeft: 22, paddingRight: 10 },
    headingRow: { ...ROW, justifyContent: "space-between" },
    sections: { ...padding(12, 10), gap: 16 },
    section: { gap: 2 },
    sectionTitle: { ...font(11, 16, "600"), ...padding(10, 4), color: colors.textSecondary },
    row: { ...ROW, minHeight: 40, paddingHorizontal: 10, gap: 10, borderRadius },
    selected: { backgroundColor: colors.selected },
    label: { ...FILL_ROW, ...font(14, 20, "500"), color: colors.textPrimary },
    litLabel: { fontWeight: "600", color: colors.brand },
    count: { ...font(12, 18), fontVariant: ["tabular-nums"] },
    railTop: { ...CENTERED, paddingTop: 25, paddingBottom: 6, gap: 12 },
    railButtons: { alignItems: "center", paddingVertical: 6, gap: 6 },
    railButton: { ...CENTERED, width: 40, height: 40, borderRadius },
    railRule: { width: 24, height: HAIRLINE, marginVertical: 4, backgroundColor: colors.border },
    footer: {
      ...ROW,
      justifyContent: "flex-end",
      ...padding(12, 12),
      gap: 8,
      borderTopWidth: HAIRLINE,
      borderTopColor: colors.border,
    },
  });
});
