// Ways to start a map, and to get a thought into one.

import {
  INBOX_TITLE,
  LINK_PATTERN,
  type MethodBranch,
  type MethodSkeleton,
  type PortableDocument,
  resolveEffectiveDocumentTitle,
} from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import * as v from "valibot";
import { changing, reading } from "../../handler";
import { exampleDocument } from "../catalog/example";
import { OFFICIAL_METHODS } from "../catalog/methods";
import { MAP_THEMES } from "../catalog/themes";
import type { Topic } from "../content";
import { editSheet } from "../editing/edit";
import { newDocumentId } from "../ids";
import type { Library } from "../Library";
import { newDocument, newSheet, type OutlineTopic } from "../outline";
import { refuse } from "../refuse";
import { flag, optionalText, textList } from "./payloads";

/**
 * createExample makes ids with this prefix and later finds examples by it, so both must use the
 * same value.
 */
const EXAMPLE_ID_PREFIX = "example";
/**
 * Counts the levels below the root: its children and their children.
 */
const METHOD_LEVELS = 2;

/**
 * The schema contains itself, so the inner reference is lazy and the type is written out, as
 * TypeScript cannot infer it from its own initializer.
 */
const MethodBranchSchema: v.GenericSchema<MethodBranch> = v.object({
  title: v.string(),
  role: optionalText,
  children: v.optional(v.array(v.lazy(() => MethodBranchSchema))),
});

const SkeletonSchema = v.object({
  rootTitle: v.string(),
  rootRole: optionalText,
  branches: v.array(MethodBranchSchema),
});

const singleSheet = (title: string, root: OutlineTopic) => newDocument(title, [newSheet(root)]);
/**
 * An empty or missing text gives no note at all rather than an empty one.
 */
const plainNote = (text?: string) => (text ? { format: "plain" as const, text } : undefined);

function createAndOpen(library: Library, document: PortableDocument) {
  // The new document is shown first, because the root id in the reply is read from whatever is
  // open.
  library.show(library.create(document));
  return { nodeId: library.open().sheet.root.id };
}

/** The documents that may be chosen on the user's behalf, newest first. */
function candidates(library: Library, skipIds: string[]) {
  // The filter yields a new array, so sorting in place does not disturb the list the library
  // returned.
  return library
    .readable()
    .filter(({ record }) => !skipIds.includes(record.id))
    .sort((a, b) => b.record.updatedAt - a.record.updatedAt);
}

function officialSkeleton(methodId: string | undefined): MethodSkeleton {
  const method =
    OFFICIAL_METHODS.find(({ id }) => id === methodId) ??
    refuse("COMMAND_REJECTED", "找不到这个思考方法。");
  // The promise and the numbered steps become the root's note. Promise P with steps a and b gives
  // the lines "P", "1. a" and "2. b"; a method without steps gives the promise alone.
  const steps = (method.how ?? []).map((step, i) => `${i + 1}. ${step}`);
  const rootRole = [method.promise, ...steps].join("\n");
  return { rootTitle: method.title, rootRole, branches: method.branches };
}

/** A branch's role, the hint on what belongs there, becomes its note. */
function branchToTopic({ title, role, children }: MethodBranch): OutlineTopic {
  return { title, note: plainNote(role), children: children?.map(branchToTopic) };
}

/** A method keeps the structure only: notes are the map's content, and may be private. */
function topicsToBranches(topics: Topic[], levels: number): MethodBranch[] {
  // A topic with a blank title is dropped together with everything under it; its children do not
  // move up.
  return topics.flatMap(({ data, children }) => {
    const title = data.title.trim();
    // Each call spends one level. Starting with 2, children are read with 1 left, and their own
    // children are cut off.
    const below = levels > 1 ? topicsToBranches(children, levels - 1) : [];
    return title ? [{ title, ...(below.length > 0 && { children: below }) }] : [];
  });
}

/**
 * Tries the preferred document, then the most recently updated one titled as the inbox, and
 * otherwise creates an inbox. Skipped ids are excluded from both searches, so a preferred document
 * that is also skipped is passed over.
 */
function captureTarget(library: Library, preferredId: string | undefined, skipIds: string[]) {
  const documents = candidates(library, skipIds);
  const target =
    documents.find(({ record }) => record.id === preferredId) ??
    documents.find(
      ({ content, summary }) =>
        resolveEffectiveDocumentTitle(content.title, summary.rootTitle) === INBOX_TITLE,
    );
  return target?.record.id ?? library.create(singleSheet(INBOX_TITLE, { title: INBOX_TITLE }));
}

function toLink(address: string): string | undefined {
  const scheme = /^(?:[a-z][a-z\d+.-]*:\/\/|mailto:)/i.exec(address)?.[0];
  // Only the scheme is put in lower case; the rest may depend on its case and stays as typed.
  const href = scheme ? scheme.toLowerCase() + address.slice(scheme.length) : `https://${address}`;
  return LINK_PATTERN.test(href) ? href : undefined;
}

function thoughtToTopic(text: string, address: string): OutlineTopic {
  const [firstLine = "", ...rest] = text.trim().split(/\r\n|[\r\n]/);
  // The first line becomes the title and the later ones the note. An address without text serves
  // as the title itself, and with neither the capture is refused.
  const title = firstLine.trim() || address || refuse("COMMAND_REJECTED", "请先写下要记录的内容。");
  const href = address && toLink(address);
  // An address that cannot be made a link is kept as the last line of the note, so that it is not
  // lost.
  const note = [rest.join("\n").trim(), href ? "" : address].filter(Boolean).join("\n");
  return { title, note: plainNote(note), links: href ? [{ href }] : undefined };
}

export const startActions = {
  getCatalogMeta: reading({}, () => ({
    extras: { catalogMeta: { mapThemes: MAP_THEMES, officialMethods: OFFICIAL_METHODS } },
  })),

  create: changing({}, (library) =>
    createAndOpen(library, singleSheet("未命名脑图", { title: "中心主题" })),
  ),

  createExample: changing(
    { forceNew: flag, skipDocumentIds: textList },
    (library, { forceNew, skipDocumentIds }) => {
      // Candidates come newest first, so this is the latest example that is not to be skipped.
      const existing = candidates(library, skipDocumentIds).find(({ record }) =>
        record.id.startsWith(`${EXAMPLE_ID_PREFIX}-`),
      );
      if (existing && !forceNew) return library.show(existing.record.id);
      const documentId = newDocumentId(EXAMPLE_ID_PREFIX);
      // The prefixed id is spread last to replace the example's own, which lets the search above
      // find this copy next time.
      return createAndOpen(library, { ...exampleDocument(), documentId });
    },
  ),

  createFromMethod: changing(
    {
      documentTitle: optionalText,
      methodId: optionalText,
      personalMethod: v.optional(v.object({ ...SkeletonSchema.entries, title: v.string() })),
    },
    (library, { documentTitle, methodId, personalMethod }) => {
      // A personal method wins, and methodId is then not looked up at all.
      const { rootTitle, rootRole, branches } = personalMethod ?? officialSkeleton(methodId);
      const chosen = documentTitle?.trim();
      const root = branchToTopic({
        title: chosen || rootTitle,
        role: rootRole,
        children: branches,
      });
      // The document prefers the chosen title, then the personal method's own title, then the root
      // title. The root topic skips the middle one.
      return createAndOpen(
        library,
        singleSheet(chosen || personalMethod?.title || rootTitle, root),
      );
    },
  ),

  extractMethod: reading({}, (library) => {
    const { content, sheet } = library.open();
    const branches = topicsToBranches(sheet.root.children, METHOD_LEVELS);
    if (branches.length === 0) refuse("COMMAND_REJECTED", "当前脑图暂无可提取的分支结构。");
    // A blank central topic falls back on the document's title.
    const rootTitle = sheet.root.data.title.trim() || content.title;
    return { extras: { methodSkeleton: { rootTitle, branches } } };
  }),

  quickCapture: changing(
    {
      text: v.string(),
      openAfter: flag,
      targetDocumentId: optionalText,
      url: optionalText,
      skipDocumentIds: textList,
    },
    (library, { text, openAfter, targetDocumentId, url = "", skipDocumentIds }) => {
      // Built before a target is sought, so an empty thought is refused without leaving a newly
      // created inbox behind.
      const topic = thoughtToTopic(text, url.trim());
      const documentId = captureTarget(library, targetDocumentId, skipDocumentIds);
      const { title, sheets } = library.content(documentId);
      // The thought goes under the root of the first sheet, even if another sheet of that document
      // is on view.
      const { id: sheetId, root } = sheets[0];
      const nodeId = editSheet(library, { documentId, sheetId }, (editor) =>
        editor.add(root.id, topic),
      );
      // Without openAfter the view stays where it was, and the reply still tells where the thought
      // went.
      if (openAfter) library.show(documentId, sheetId);
      return {
        nodeId,
        extras: {
          capturedDocumentId: documentId,
          capturedDocumentTitle: resolveEffectiveDocumentTitle(
            title,
            stripInlineMarkdownText(root.data.title),
          ),
          capturedSheetId: sheetId,
        },
      };
    },
  ),
};
