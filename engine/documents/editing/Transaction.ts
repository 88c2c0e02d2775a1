import {
  type Fields,
  fingerprint,
  isTextField,
  REMOVED,
  sameValue,
  textOf,
  WITHDRAWN,
} from "../crdt/fields";
import type { ItemKey, Key, Replica } from "../crdt/Replica";
import { mergeTexts } from "../crdt/text";

interface FieldChange {
  key: Key;
  field: string;
  before: unknown;
  after: unknown;
}

interface Move {
  key: ItemKey;
  from: Key;
  /** The sibling that it followed there. */
  behind: ItemKey | undefined;
  to: Key;
}

/** Plain data, so that an undo history outlives the replica that it was made on. */
export type Change = FieldChange | Move;

/**
 * The writes of one step, each noted so that it can be taken back. Nothing ever leaves the tree: a
 * deleted item is only marked, so undo brings back the very item that others may be writing to.
 */
export class Transaction {
  readonly changes: Change[] = [];

  constructor(
    readonly replica: Replica,
    private revived: readonly ItemKey[],
  ) {}

  isShown(key: ItemKey): boolean {
    const fields = this.replica.fields(key);
    return !(REMOVED in fields || WITHDRAWN in fields) || this.revived.includes(key);
  }

  create(parent: Key, fields: Fields, index?: number): ItemKey {
    this.keepRevived();
    const key = this.replica.create(parent, fields, index);
    const before = fingerprint(this.replica.fields(key));
    this.changes.push({ key, field: WITHDRAWN, before, after: undefined });
    return key;
  }

  /** Undefined unsets a field. Fields that already hold their value are left alone. */
  update(key: Key, fields: Fields): void {
    for (const [field, value] of Object.entries(fields)) {
      const before = this.replica.fields(key)[field];
      if (sameValue(before, isTextField(field) ? value || undefined : value)) continue;
      this.keepRevived();
      this.replica.set(key, field, value);
      this.changes.push({ key, field, before, after: this.replica.fields(key)[field] });
    }
  }

  remove(key: ItemKey): void {
    this.keepRevived();
    this.update(key, { [REMOVED]: this.replica.revision });
  }

  /** `index` counts all children but the moved one, deleted ones included. */
  move(key: ItemKey, to: Key, index: number): void {
    const from = this.replica.parent(key);
    const siblings = this.replica.children(from);
    const oldIndex = siblings.indexOf(key);
    if (from === to && oldIndex === index) return;
    this.keepRevived();
    this.changes.push({ key, from, behind: siblings[oldIndex - 1], to });
    this.replica.move(key, to, index);
  }

  /** Takes the changes back, except where someone else has written over them since. */
  revert(changes: readonly Change[]): void {
    for (const change of [...changes].reverse()) {
      if ("field" in change) this.revertField(change);
      else this.revertMove(change);
    }
  }

  private revertField({ key, field, before, after }: FieldChange): void {
    const now = this.replica.fields(key)[field];
    if (isTextField(field)) {
      this.update(key, { [field]: mergeTexts(textOf(after), textOf(before), textOf(now)) });
    } else if (sameValue(now, after)) this.update(key, { [field]: before });
  }

  private revertMove({ key, from, behind, to }: Move): void {
    const { replica } = this;
    const isUnsafe = (item: ItemKey) => item === key || REMOVED in replica.fields(item);
    if (replica.parent(key) !== to || replica.lineOf(from).some(isUnsafe)) return;
    const siblings = replica.children(from).filter((sibling) => sibling !== key);
    this.move(key, from, behind ? siblings.indexOf(behind) + 1 || siblings.length : 0);
  }

  /** What the user sees while editing must not vanish when the reason for showing it does. */
  private keepRevived(): void {
    for (const key of this.revived) {
      for (const mark of [REMOVED, WITHDRAWN]) {
        if (mark in this.replica.fields(key)) this.replica.set(key, mark, undefined);
      }
    }
    this.revived = [];
  }
}
