import type { ActionRowItem } from "@velmora/ui";
import { closeSheet } from "../commands/sheet";
import type { Editor } from "../state/Editor";

export type SectionKey = "create" | "view" | "structure" | "file" | "danger";

export interface MenuEntry extends ActionRowItem {
  section: SectionKey;
}

interface ActionMenuSection {
  key: SectionKey;
  title?: string;
  items: ActionRowItem[];
}

export interface ActionMenu {
  heading: string;
  subheading?: string;
  sections: ActionMenuSection[];
  /** The chips under the "structure" section. */
  strip: ActionRowItem[];
}

/** A line of a menu's table. */
export type Row<Item extends ActionRowItem = MenuEntry> = Item & {
  /** Whether the menu has the entry at all. */
  when?: boolean;
  /** The entry replaces the menu, or closes it itself once it has succeeded. */
  keepsMenu?: boolean;
};

export function entriesOf<Item extends ActionRowItem>(editor: Editor, rows: Row<Item>[]): Item[] {
  return rows
    .filter(({ when = true }) => when)
    .map((row) => ({
      ...row,
      onPress() {
        if (!row.keepsMenu) closeSheet(editor);
        row.onPress();
      },
    }));
}

const SECTION_ORDER: SectionKey[] = ["create", "view", "structure", "file", "danger"];

export function sectionsOf(
  entries: MenuEntry[],
  titles: Partial<Record<SectionKey, string>> = {},
): ActionMenuSection[] {
  return SECTION_ORDER.map((key) => ({
    key,
    title: titles[key],
    items: entries.filter(({ section }) => section === key),
  })).filter(({ items }) => items.length > 0);
}
