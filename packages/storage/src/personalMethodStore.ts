/*
 * Keeps the user's personal methods as one JSON value under a single key of the key-value store.
 * Reads and changes run through one serial queue, so a change works on the list that the change
 * before it left behind. Stored and backed-up methods are parsed field by field with the same
 * schema, while a new method is built from the caller's input under the same length and branch
 * limits. Saving, deleting and merging each resolve with the resulting list.
 */
import {
  createSerialQueue,
  isRecord,
  type MethodBranch,
  type MethodSkeleton,
  orAbsent,
  parseJson,
  readEach,
  TrimmedText,
} from "@velmora/format";
import type { PersonalMethod } from "@velmora/model";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { compareStrings, sliceWhole } from "./texts";

const PERSONAL_METHODS_STORAGE_KEY = "@velmora/personal-methods/v1";
const MAX_PERSONAL_METHODS = 48;
const MAX_TITLE_CHARS = 80;
const MAX_QUOTED_TITLE_CHARS = 40;
const MAX_ROLE_CHARS = 200;
const MAX_PROMISE_CHARS = 160;
const MAX_BRANCHES_PER_LIST = 24;
const MAX_BRANCH_LEVELS = 4;
const UNTITLED_SOURCE = "未命名文档";

export interface PersonalMethodInput extends MethodSkeleton {
  title: string;
  sourceDocumentTitle: string;
}

const clip = (text: string, length: number) => sliceWhole(text.trim(), 0, length);

const clipped = (length: number) =>
  v.pipe(
    TrimmedText,
    v.transform((text) => clip(text, length)),
  );

const BranchSchema = v.object({
  title: clipped(MAX_TITLE_CHARS),
  role: orAbsent(clipped(MAX_ROLE_CHARS)),
  children: v.optional(v.unknown()),
});

/**
 * Recurses with a rising level, so levels 1 to 4 are kept and a fifth reads as an empty list. The
 * cut to 24 comes before the entries are checked, so in a list of 30 the last six are dropped even
 * when some of the first 24 are invalid.
 */
function parseBranches(value: unknown, level = 1): MethodBranch[] {
  if (!Array.isArray(value) || level > MAX_BRANCH_LEVELS) return [];
  return readEach(BranchSchema, value.slice(0, MAX_BRANCHES_PER_LIST)).map((branch) => {
    const { title, role } = branch;
    const children = parseBranches(branch.children, level + 1);
    // An empty role or child list is left out as a key, not stored as an empty value.
    return { title, ...(role && { role }), ...(children.length > 0 && { children }) };
  });
}

/**
 * The fallback is a function, so the time is taken when a value fails to parse and not once when
 * the module loads.
 */
const TimeSchema = v.fallback(v.string(), () => new Date().toISOString());

const MethodSchema = v.pipe(
  v.object({
    id: TrimmedText,
    title: clipped(MAX_TITLE_CHARS),
    promise: orAbsent(v.string()),
    createdAt: TimeSchema,
    updatedAt: TimeSchema,
    sourceDocumentTitle: v.fallback(clipped(MAX_TITLE_CHARS), UNTITLED_SOURCE),
    rootTitle: clipped(MAX_TITLE_CHARS),
    rootRole: orAbsent(clipped(MAX_ROLE_CHARS)),
    branches: v.pipe(
      v.unknown(),
      v.transform((value) => parseBranches(value)),
      v.nonEmpty(),
    ),
  }),
  v.transform(
    (method): PersonalMethod => ({
      ...method,
      promise: clip(
        method.promise ?? `从「${clip(method.sourceDocumentTitle, MAX_QUOTED_TITLE_CHARS)}」收成`,
        MAX_PROMISE_CHARS,
      ),
    }),
  ),
);

/**
 * Sorts the given array in place. The times are compared as text, which matches time order for the
 * fixed-width UTC strings that toISOString writes.
 */
function newestFirst(methods: PersonalMethod[]): PersonalMethod[] {
  return methods.sort((a, b) => compareStrings(b.updatedAt, a.updatedAt));
}

/** Rejects when the store fails, so that no change is built on a list that only seems empty. */
async function readMethods(): Promise<PersonalMethod[]> {
  const value = parseJson(await keyValueStore.getItem(PERSONAL_METHODS_STORAGE_KEY));
  // The older form is the bare list.
  return newestFirst(readEach(MethodSchema, isRecord(value) ? value.methods : value));
}

const inTurn = createSerialQueue();

/**
 * Read, change and write form one queued step, so two calls cannot both start from the same old
 * list and lose an edit. If `change` throws, nothing is written.
 */
function changeMethods(change: (stored: PersonalMethod[]) => PersonalMethod[]) {
  return inTurn(async () => {
    const methods = change(await readMethods());
    const text = JSON.stringify({ version: 1, methods });
    await keyValueStore.setItem(PERSONAL_METHODS_STORAGE_KEY, text);
    return methods;
  });
}

/** Newest first. Rejects when the store fails. */
export function readPersonalMethodsAsync(): Promise<PersonalMethod[]> {
  // Queued as well, so a read waits for the changes requested before it.
  return inTurn(readMethods);
}

/** Like `readPersonalMethodsAsync`, but a failing store reads as no methods. */
export function loadPersonalMethodsAsync(): Promise<PersonalMethod[]> {
  return readPersonalMethodsAsync().catch(() => []);
}

function buildMethod(input: PersonalMethodInput): PersonalMethod {
  const title = clip(input.title, MAX_TITLE_CHARS);
  if (!title) throw new Error("先给这个方法起个名字。");
  // Uses the parser that also reads the stored list, so the depth and count limits are applied
  // before saving. Its result can be empty although the input was not, hence the check on the
  // parsed list.
  const branches = parseBranches(input.branches);
  if (branches.length === 0) throw new Error("先写下至少一条有标题的分支，再收成方法。");

  // The same text, at most 40 characters, goes into the promise and into sourceDocumentTitle. The
  // promise counts top-level branches: two branches with five children each give 2.
  const source = clip(input.sourceDocumentTitle, MAX_QUOTED_TITLE_CHARS) || UNTITLED_SOURCE;
  const rootRole = clip(input.rootRole ?? "", MAX_ROLE_CHARS);
  // One clock reading serves the id and both times, so a new method starts with createdAt equal to
  // updatedAt.
  const now = new Date();
  return {
    id: `method-${now.getTime().toString(36)}-${Math.random().toString(36).slice(2, 8)}`,
    title,
    promise: `收自「${source}」，保留 ${branches.length} 条主干分支结构`,
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
    sourceDocumentTitle: source,
    rootTitle: clip(input.rootTitle, MAX_TITLE_CHARS) || title,
    ...(rootRole && { rootRole }),
    branches,
  };
}

/** Returns the stored list, the new method first. */
export async function savePersonalMethodAsync(input: PersonalMethodInput) {
  // Built before queueing, so bad input rejects without touching the store.
  const method = buildMethod(input);
  return changeMethods((stored) => {
    // A full list refuses the new method instead of pushing out an old one; merging, in contrast,
    // cuts the list.
    if (stored.length >= MAX_PERSONAL_METHODS) {
      throw new Error("本机最多保存 48 个个人方法，请先移除不再使用的方法。");
    }
    return [method, ...stored];
  });
}

export function deletePersonalMethodAsync(id: string): Promise<PersonalMethod[]> {
  // An unknown id is no error: the same list is written back and returned.
  return changeMethods((stored) => stored.filter((method) => method.id !== id));
}

/** Takes in the methods of a backup. They replace stored ones of the same id, whatever their age. */
export function mergePersonalMethodsAsync(incoming: unknown): Promise<PersonalMethod[]> {
  // Anything but an array leaves the store unwritten and gives the current list.
  if (!Array.isArray(incoming)) return inTurn(readMethods);
  return changeMethods((stored) => {
    const byId = new Map<string, PersonalMethod>();
    // The first method seen under an id wins, so the incoming ones must come before the stored
    // ones. Among duplicates within the backup the first wins too.
    for (const method of [...readEach(MethodSchema, incoming), ...stored]) {
      if (!byId.has(method.id)) byId.set(method.id, method);
    }
    // Sorting has to come before the cut, so that the oldest fall out whichever side they came
    // from. With 40 stored and 20 incoming under new ids, the newest 48 of 60 stay.
    return newestFirst([...byId.values()]).slice(0, MAX_PERSONAL_METHODS);
  });
}
