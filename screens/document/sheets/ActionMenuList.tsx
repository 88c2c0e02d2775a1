/*
 * Draws an action menu as a scrolling list of titled sections, each an `ActionGroup`. The menu's
 * strip of chips scrolls sideways right under the section whose key is "structure"; in a menu
 * without that section the strip is not drawn, even when it has chips. Nothing is stored here: the
 * menu brings the rows with their handlers, and the caller brings the frame and the disabled flag.
 */
import {
  ActionGroup,
  type ActionRowItem,
  CENTERED_ROW,
  font,
  PILL,
  type PresentationFrame,
  perPalette,
  surfaces,
  Tappable,
  UiIcon,
} from "@velmora/ui";
import { Fragment } from "react";
import { ScrollView, StyleSheet, Text } from "react-native";
import type { ActionMenu } from "../menus/menu";

/**
 * The chip surfaces and text colours depend on the palette, so each component asks for the set
 * that fits its `frame.colors`.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    list: { flexShrink: 1 },
    content: { paddingBottom: 8 },
    title: {
      ...font(11, 15, "600"),
      color: colors.textSecondary,
      marginTop: 12,
      marginBottom: -4,
      marginHorizontal: 20,
    },
    strip: { flexGrow: 0, marginTop: 10 },
    stripContent: { paddingHorizontal: 16, gap: 8 },
    chip: {
      ...CENTERED_ROW,
      ...PILL,
      ...surfaces(colors).card,
      minHeight: 40,
      paddingHorizontal: 13,
      gap: 5,
    },
    chipLabel: { ...font(13, 18, "500"), color: colors.textPrimary },
  }),
);

interface MenuProps {
  frame: PresentationFrame;
  disabled: boolean;
}

function StructureStrip({ chips, frame, disabled }: MenuProps & { chips: ActionRowItem[] }) {
  const styles = stylesOf(frame.colors);
  // An empty scroll view would still take up its top margin of 10.
  if (chips.length === 0) return null;
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.stripContent}
    >
      {chips.map(({ id, label, icon, destructive, onPress }) => (
        <Tappable
          key={id}
          frame={frame}
          testID={id}
          label={label}
          disabled={disabled}
          destructive={destructive}
          onPress={onPress}
          style={styles.chip}
        >
          <UiIcon name={icon} size={15} color={frame.colors.brand} />
          <Text style={styles.chipLabel}>{label}</Text>
        </Tappable>
      ))}
    </ScrollView>
  );
}

/**
 * `shared` gathers the frame and the disabled flag, so a menu that is disabled as a whole disables
 * its groups and its chips together.
 */
export function ActionMenuList({ menu, ...shared }: MenuProps & { menu: ActionMenu }) {
  const styles = stylesOf(shared.frame.colors);
  return (
    <ScrollView
      testID="jor-action-menu"
      keyboardShouldPersistTaps="handled"
      style={styles.list}
      contentContainerStyle={styles.content}
    >
      {menu.sections.map(({ key, title, items }) => (
        <Fragment key={key}>
          {title && <Text style={styles.title}>{title}</Text>}
          <ActionGroup items={items} {...shared} />
          {key === "structure" && <StructureStrip chips={menu.strip} {...shared} />}
        </Fragment>
      ))}
    </ScrollView>
  );
}
