import {
  CANVAS_EXTENSION,
  type FormatNode,
  type PortableAsset,
  type Subtree,
} from "@velmora/format";
import { type DocumentContent, findTopic, type Group, type Sheet } from "../content";
import { extensionField, type Fields } from "../crdt/fields";
import { assetFields, leftField } from "../crdt/items";
import { type ItemKey, type Key, META } from "../crdt/Replica";
import { writeMarks, writeTopics } from "../crdt/writeDocument";
import { type OutlineTopic, outlineToNodes } from "../outline";
import { refuse } from "../refuse";
import type { Transaction } from "./Transaction";
import { mergeTyping, type TextName, type Typing } from "./typing";

/**
 * Changes one sheet. Any number of calls make one step, and each sees what the earlier ones did.
 * `content` and `sheet` stay as they were before the step.
 */
export class SheetEditor {
  private readonly inserted = new Map<string, ItemKey>();
  private readonly moved = new Set<ItemKey>();
  /** What this step took from a field. */
  typing: Typing | undefined;

  constructor(
    readonly transaction: Transaction,
    readonly content: DocumentContent,
    readonly sheet: Sheet,
    private readonly earlierTypings: readonly Typing[] = [],
  ) {}

  fields(id: string): Fields {
    return this.transaction.replica.fields(this.keyOf(id));
  }

  /** Sets the given fields of a topic; undefined unsets one. See `topicFields` for their names. */
  update(id: string, fields: Fields): void {
    this.transaction.update(this.keyOf(id), fields);
  }

  /** The text to store for one that was typed over `base`. Without a base it replaces what is there. */
  typed(id: string, name: TextName, text: string, base: string | undefined): string {
    if (base === undefined) return text;
    this.typing = { key: this.keyOf(id), name, base, text };
    return mergeTyping(this.typing, this.transaction.replica, this.earlierTypings);
  }

  setExtension(id: string, namespace: string, value: unknown): void {
    this.update(id, { [extensionField(namespace)]: value ?? undefined });
  }

  /** Adds a topic with all that is nested in it, last when there is no index. Answers its id. */
  add(parentId: string, topic: OutlineTopic, index?: number): string {
    return this.insert(parentId, { ...outlineToNodes(topic), assets: [] }, index);
  }

  /** Inserts a branch under its own ids, which the sheet must not hold yet. */
  insert(parentId: string, branch: Subtree, index?: number): string {
    const parent = this.keyOf(parentId);
    const isTaken = ({ id }: FormatNode) => this.sheet.topics.has(id) || this.inserted.has(id);
    if (branch.nodes.some(isTaken)) refuse("DUPLICATE_ID", "这些主题已经在图页中了。");

    this.registerAssets(branch.assets);
    const keys = writeTopics(this.transaction, parent, branch, this.storedIndex(parent, index));
    for (const [id, key] of keys) this.inserted.set(id, key);
    writeMarks(this.transaction, this.sheet.key, branch);
    return branch.rootId;
  }

  /** `index` counts the new siblings without the moved topic; without one it goes last. */
  move(id: string, parentId: string, index?: number): void {
    const [key, parent] = [this.keyOf(id), this.keyOf(parentId)];
    const { replica } = this.transaction;
    if (key === this.sheet.root.key) refuse("ROOT_IMMUTABLE", "中心主题不能移动。");
    if (replica.lineOf(parent).includes(key)) {
      refuse("CYCLE", "不能把主题移到它自己或它的子主题下。");
    }
    const siblings = this.shownChildren(parent);
    const last = siblings.length - 1;
    if (siblings[Math.min(index ?? last, last)] === key) return;
    this.transaction.move(key, parent, this.storedIndex(parent, index, key));
    this.moved.add(key);
  }

  /** Moves a topic into the tree's own layout. Its free offset was from the old place. */
  rehang(id: string, parentId: string, index?: number): void {
    this.move(id, parentId, index);
    const extensions = this.sheet.topics.get(id)?.data.extensions;
    if (extensions?.[CANVAS_EXTENSION]) this.setExtension(id, CANVAS_EXTENSION, null);
  }

  /** Deletes the topic with its branch. */
  remove(id: string): void {
    const key = this.keyOf(id);
    if (key === this.sheet.root.key) refuse("ROOT_IMMUTABLE", "中心主题不能删除。");
    this.transaction.remove(key);
  }

  /** Notes the type and name of images that the document does not use yet. */
  registerAssets(assets: readonly PortableAsset[]): void {
    const isNew = ({ id }: PortableAsset) => !this.content.assets.some((used) => used.id === id);
    // Outside the undo step: a collaborator may come to use the same image.
    for (const [name, details] of Object.entries(assetFields(assets.filter(isNew)))) {
      this.transaction.replica.set(META, name, details);
    }
  }

  /** Ends the step. */
  finish(): void {
    for (const group of this.sheet.groups) {
      if (group.members.some(({ key }) => this.moved.has(key))) this.refit(group);
    }
  }

  /** A group keeps the members that stayed, and the moved ones that still touch them. */
  private refit({ key, members }: Group): void {
    const present = members.filter((member) => this.transaction.isShown(member.key));
    const stayers = present.filter((member) => !this.moved.has(member.key));
    const [first, last] = stayers.length > 0 ? [stayers[0], stayers.at(-1)] : [present[0]];
    if (!first) return;

    const ids = new Map(present.map((member) => [member.key, member.id]));
    const idAt = this.shownChildren(this.transaction.replica.parent(first.key)).map((sibling) =>
      ids.get(sibling),
    );
    let start = idAt.indexOf(first.id);
    let end = idAt.indexOf((last ?? first).id);
    while (idAt[start - 1]) start--;
    while (idAt[end + 1]) end++;
    const run = idAt.slice(start, end + 1).flatMap((id) => id ?? []);
    const leaving = members.map(({ id }) => [leftField(id), !run.includes(id) || undefined]);
    this.transaction.update(key, {
      ends: [idAt[start], idAt[end], ...run],
      ...Object.fromEntries(leaving),
    });
  }

  private keyOf(id: string): ItemKey {
    return this.inserted.get(id) ?? findTopic(this.sheet, id).key;
  }

  private shownChildren(parent: Key): ItemKey[] {
    return this.transaction.replica.children(parent).filter((key) => this.transaction.isShown(key));
  }

  /** Turns a position among the shown children into one among all that are stored. */
  private storedIndex(parent: ItemKey, index: number | undefined, without?: ItemKey): number {
    const all = this.transaction.replica.children(parent);
    const stored = without ? all.filter((key) => key !== without) : all;
    if (index === undefined) return stored.length;
    const next = stored.filter((key) => this.transaction.isShown(key))[index];
    return next ? stored.indexOf(next) : stored.length;
  }
}
