/*
 * Turns host requests about presentations into work on one talk session per library and wraps the
 * results as `extras`. Handlers that build or open a talk read the sheet through `sourceIn` and
 * pass it to the session, which reads the sheet again by itself for later steps. Commands, undo,
 * redo, imports, export and projection need a talk that was built or opened before, since the
 * session rejects them otherwise. Joining and revising work on serialized drafts from the request
 * and leave the session alone. What a sheet has lost is remembered per sheet object, so repeated
 * reads of an unchanged sheet do not search the replica again.
 */
import {
  base64ToBytes,
  isRecord,
  STAGE_FILE_FORMATS,
  type StageCommand,
  type StagePayload,
} from "@velmora/format";
import * as v from "valibot";
import { flag, id, optionalText } from "../documents/actions/payloads";
import type { Sheet } from "../documents/content";
import type { Replica } from "../documents/crdt/Replica";
import { randomHex } from "../documents/ids";
import type { Library } from "../documents/Library";
import { readDepartedPrivateIds, readSuccessors } from "../documents/privacy";
import { refuse } from "../documents/refuse";
import { showDocument } from "../documents/views";
import { reading } from "../handler";
import { applyCommand } from "./commands";
import { readDraft } from "./draft";
import { bringUpToDate } from "./earlierGists";
import { exportStage } from "./export";
import { followMap } from "./follow";
import { adoptStoryline } from "./import/adopt";
import { readOutline } from "./import/outline";
import { readDeck } from "./import/pptx";
import { joinDrafts } from "./joining";
import { projectPublication } from "./publication";
import { reject } from "./reject";
import { publishedPart, revise } from "./revision";
import { StageSession } from "./StageSession";
import { type Departures, readSource, type StageSource } from "./source";
import { viewStage } from "./view";

/**
 * Keyed weakly by library, so each library has its own current talk and undo history, and both can
 * be collected together with it.
 */
const sessions = new WeakMap<Library, StageSession>();
/** Every change of a document gives it new sheets. */
const departures = new WeakMap<Sheet, Departures>();

const departuresFrom = (sheet: Sheet, replica: Replica): Departures => ({
  privateIds: readDepartedPrivateIds(replica, sheet),
  successors: readSuccessors(replica, sheet),
});

/** A sheet as it is now: by default the open document's, and the one that is shown. */
export function sourceIn(
  library: Library,
  documentId = library.open().id,
  sheetId = library.open().sheet.id,
): StageSource {
  // The default sheet id comes from the open document even when another document is named. An id
  // that the named document lacks ends in SHEET_NOT_FOUND.
  const content = library.content(documentId);
  const sheet =
    content.sheets.find(({ id }) => id === sheetId) ??
    refuse("SHEET_NOT_FOUND", "演说所属的图页已不存在。");
  // The key is the sheet object and not its id: an id outlives a change, and a lookup by it would
  // return what had departed before that change.
  const departed = departures.get(sheet) ?? departuresFrom(sheet, library.replica(documentId));
  departures.set(sheet, departed);
  return readSource(showDocument(documentId, content, sheet), departed);
}

/** The same for a cast, whose sheet may have been deleted. Only what was private in it then still counts. */
function castSourceIn(library: Library, documentId: string, sheetId: string): StageSource {
  const { sheets, title } = library.content(documentId);
  // A sheet that still exists takes the ordinary path, with its cached departures.
  if (sheets.some(({ id }) => id === sheetId)) return sourceIn(library, documentId, sheetId);
  const nothing = { id: documentId, title, activeSheetId: sheetId, rootId: "", nodes: [] };
  // Asked without a sheet, because no sheet object is left to pass. The deleted sheet is then read
  // as a view with no nodes, so `revise` runs the same way in both cases.
  const privateIds = readDepartedPrivateIds(library.replica(documentId));
  return readSource(nothing, { privateIds, successors: new Map() });
}

export function sessionOf(library: Library): StageSession {
  // The session gets a reader instead of a source, so each later step sees the map as it is then.
  // The reader refers back to the library, which does not keep it alive: a WeakMap entry lasts
  // only as long as its key.
  const session =
    sessions.get(library) ?? new StageSession((...sheet) => sourceIn(library, ...sheet));
  sessions.set(library, session);
  return session;
}

const staged = (stagePayload: StagePayload) => ({ extras: { stagePayload } });

const importOptions = { mode: v.optional(v.picklist(["route", "replace"])), title: optionalText };

// A presentation never passes through the records, so none of these changes the library.
export const stageActions = {
  buildStage: reading(
    { sheetId: optionalText, themeId: optionalText },
    (library, { sheetId, themeId }) =>
      staged(sessionOf(library).build(sourceIn(library, undefined, sheetId), themeId)),
  ),

  openOrCreateStage: reading(
    {
      documentId: optionalText,
      sheetId: optionalText,
      themeId: optionalText,
      forceRecreate: flag,
      entering: flag,
      serialized: optionalText,
    },
    (library, { documentId, sheetId, ...options }) =>
      staged(sessionOf(library).open(sourceIn(library, documentId, sheetId), options)),
  ),

  joinStages: reading(
    { documentId: id, sheetId: optionalText, serialized: v.string(), otherSerialized: v.string() },
    (library, { documentId, sheetId, serialized, otherSerialized }) => {
      // The map may have left the device before its drafts.
      const sheets = library.find(documentId) ? library.content(documentId).sheets : [];
      // Without an id the first sheet counts. A named sheet that is gone gives undefined and does
      // not fall back to the first.
      const sheet = sheetId ? sheets.find(({ id }) => id === sheetId) : sheets[0];
      const source = sheet && sourceIn(library, documentId, sheet.id);
      const read = (text: string) => {
        // Same order as when the session opens a saved draft: first bring it up to date, then
        // follow the map. Without a source the draft stays as it was read.
        const draft = readDraft(text);
        return draft && source ? followMap(bringUpToDate(draft, source), source) : draft;
      };
      const [mine, theirs] = [read(serialized), read(otherSerialized)];
      // One unreadable draft is enough for null; nothing is thrown and no half of the pair is
      // returned.
      if (!mine || !theirs) return { extras: { joinedStage: null } };
      const { draft, ...joined } = joinDrafts(mine, theirs);
      // The host knows an untouched draft by its text.
      const texts = new Map([
        [mine, serialized],
        [theirs, otherSerialized],
      ]);
      // The lookup goes by object identity. If the join returns `mine` itself, the host gets its
      // own text back, without what following the map did to the object; a newly made draft is
      // serialized.
      const joinedStage = { ...joined, serialized: texts.get(draft) ?? JSON.stringify(draft) };
      return { extras: { joinedStage } };
    },
  ),

  applyStageCommand: reading(
    { command: v.custom<StageCommand>(isRecord) },
    (library, { command }) =>
      staged(sessionOf(library).change((draft, source) => applyCommand(draft, command, source))),
  ),

  stageUndo: reading({}, (library) => staged(sessionOf(library).undo())),

  stageRedo: reading({}, (library) => staged(sessionOf(library).redo())),

  importStageOutline: reading(
    { outlineText: v.string(), ...importOptions },
    (library, { outlineText, ...options }) => {
      const adoption = { ...options, defaultName: "大纲路线" };
      // The outline is parsed inside the edit, so if parsing throws, the session keeps its history
      // as it was.
      return staged(
        sessionOf(library).change((draft) =>
          adoptStoryline(draft, readOutline(outlineText), adoption),
        ),
      );
    },
  ),

  importStagePptx: reading(
    { bytesBase64: v.string(), ...importOptions },
    (library, { bytesBase64, ...options }) => {
      // Parsed before the change, because the answer below also needs the images and the detours,
      // which the session's payload does not return.
      const { storyline, assets, images } = readDeck(base64ToBytes(bytesBase64));
      const adoption = { ...options, defaultName: "导入的幻灯片", assets };
      const stagePayload = sessionOf(library).change((draft) =>
        adoptStoryline(draft, storyline, adoption),
      );
      // Only `assets` goes into the draft; `images` goes back to the host. Each detour counts as
      // one hidden slide, so two detours give a count of 2.
      return {
        extras: {
          stagePayload,
          importedAssets: images,
          hiddenSlideCount: storyline.detours.length,
        },
      };
    },
  ),

  exportStageFile: reading(
    {
      format: v.picklist(STAGE_FILE_FORMATS),
      audienceBuild: flag,
      assetsMap: v.optional(
        v.record(v.string(), v.object({ bytesBase64: v.string(), mimeType: v.string() })),
        {},
      ),
      fontGzBase64: optionalText,
    },
    async (library, request) => {
      // `read` follows the map without storing the result, so an export leaves the session's
      // history alone. View and draft are taken before the await and belong to the same moment.
      const { view, draft } = sessionOf(library).read();
      return { extras: { exportPayload: await exportStage(view, draft, request) } };
    },
  ),

  // The id is the audience's only key to a publication, so it must be beyond guessing.
  projectStagePublication: reading(
    { publicationId: optionalText },
    (library, { publicationId }) => {
      // Here `payload()` is called below, which makes the draft that followed the map the
      // session's current one.
      const { view, draft, payload } = sessionOf(library).read();
      // A given id is kept, so the audience's key still works after another projection. `||` also
      // replaces an empty id.
      const projection = projectPublication(view, draft, publicationId || `pub-${randomHex(16)}`);
      // This text is what `reviseStagePublication` takes as `published`; that action returns a new
      // one for the next revision.
      const published = JSON.stringify(publishedPart(draft));
      return {
        extras: { stagePublication: { ...projection, stagePayload: payload() }, published },
      };
    },
  ),

  reviseStagePublication: reading(
    {
      publicationId: id,
      documentId: id,
      sheetId: id,
      published: v.string(),
      shown: v.optional(v.object({ serialized: v.string(), sceneId: id })),
      keptNodeIds: v.optional(v.array(id)),
    },
    (library, { publicationId, documentId, sheetId, published, shown, keptNodeIds }) => {
      const source = castSourceIn(library, documentId, sheetId);
      // Unlike joining, an unreadable draft is an error here, be it the published one or the one
      // shown.
      const read = (text: string) => readDraft(text) ?? reject("演说草稿无法读取。");
      const draft = revise(read(published), source, {
        shown: shown && { talk: read(shown.serialized), sceneId: shown.sceneId },
        keptNodeIds,
      });
      const stagePublication = projectPublication(viewStage(draft, source), draft, publicationId);
      return { extras: { stagePublication, published: JSON.stringify(draft) } };
    },
  ),
};
