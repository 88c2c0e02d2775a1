import { normalizeStageThemeId, type StagePayload } from "@velmora/format";
import { randomHex } from "../documents/ids";
import { isWritten } from "./authorship";
import { buildDraft } from "./build/talk";
import { type Draft, readDraft } from "./draft";
import { bringUpToDate } from "./earlierGists";
import type { EditName } from "./edits";
import { followMap } from "./follow";
import { record, redo, type StageHistory, startHistory, undo } from "./history";
import { reject } from "./reject";
import { contentOf } from "./scenes";
import type { StageSource } from "./source";
import { viewStage } from "./view";

const UNREADABLE_DRAFT = "原有的演说草稿无法读取，已按当前脑图重新生成。";

/** Reads a sheet as it is now. It throws when the document or the sheet is gone. */
type SourceReader = (documentId: string, sheetId: string) => StageSource;

/** A talk that nobody has written in grows with its map. Undefined when it is as the map makes it. */
function grown(draft: Draft, source: StageSource): Draft | undefined {
  if (!source.root || isWritten(draft)) return undefined;
  const { id, updatedAt, edits } = draft;
  const built = { ...buildDraft(source, draft.themeId), id, updatedAt, edits };
  const present = followMap(built, source);
  const hasGrown = contentOf(present.scenes) !== contentOf(followMap(draft, source).scenes);
  return hasGrown ? present : undefined;
}

/** The engine's current presentation. A step that throws leaves it as it was. */
export class StageSession {
  private current: StageHistory | undefined;
  /** The state before the last change, to which the host returns when it cannot store that change. */
  private previous: StageHistory | undefined;
  /** Names this engine in the drafts. Another run has another name, so no two edits are ever called the same. */
  private readonly name = randomHex(5);
  private editCount = 0;

  constructor(private readonly readSource: SourceReader) {}

  build(source: StageSource, themeId?: string): StagePayload {
    const draft = buildDraft(source, normalizeStageThemeId(themeId));
    return this.show(startHistory(source.documentId, draft), source);
  }

  open(
    source: StageSource,
    options: { serialized?: string; forceRecreate?: boolean; entering?: boolean; themeId?: string },
  ): StagePayload {
    const { serialized, forceRecreate, entering, themeId } = options;
    const held = [this.current, this.previous].flatMap((history) =>
      history?.documentId === source.documentId && history.present.sourceSheetId === source.sheetId
        ? [history]
        : [],
    );
    const [latest] = held;
    if (forceRecreate) return this.rebuild(source, latest, themeId);
    if (!serialized) return latest ? this.show(latest, source) : this.build(source, themeId);

    const draft = readDraft(serialized);
    if (!draft || (draft.sourceSheetId && draft.sourceSheetId !== source.sheetId)) {
      return latest
        ? this.show(latest, source)
        : { ...this.build(source, themeId), syncNotice: UNREADABLE_DRAFT };
    }
    // Every edit of the map opens the saved draft again, which must not cost the history.
    const same = held.find(
      ({ present }) => present.id === draft.id && present.updatedAt === draft.updatedAt,
    );
    const present = entering && grown(draft, source);
    if (present)
      return this.show({ ...(same ?? startHistory(source.documentId, present)), present }, source);
    if (same) return this.show(same, source);
    const stored = bringUpToDate({ ...draft, sourceSheetId: source.sheetId }, source);
    return this.show(startHistory(source.documentId, stored), source);
  }

  change(edit: (draft: Draft, source: StageSource) => Draft): StagePayload {
    const { history, source } = this.followed();
    return this.advance(record(history, edit(history.present, source), this.nextEdit()), source);
  }

  undo(): StagePayload {
    const { history, source } = this.followed();
    return this.advance(undo(history, this.nextEdit()) ?? reject("没有可撤销的演说步骤。"), source);
  }

  redo(): StagePayload {
    const { history, source } = this.followed();
    return this.advance(redo(history, this.nextEdit()) ?? reject("没有可重做的演说步骤。"), source);
  }

  /** The presentation as the map allows it at this moment. */
  read() {
    const { history, source } = this.followed();
    return {
      draft: history.present,
      view: viewStage(history.present, source),
      payload: () => this.show(history, source),
    };
  }

  /** The images of a document's presentation that undo and redo can bring back. */
  recoverableAssetIds(isHeld: (documentId: string) => boolean): string[] {
    return [this.current, this.previous]
      .flatMap((history) => (history && isHeld(history.documentId) ? [history] : []))
      .flatMap(({ past, present, future }) => [...past, present, ...future])
      .flatMap(({ assets, scenes }) => [
        ...assets.map(({ id }) => id),
        ...scenes.flatMap(({ blocks }) => blocks.flatMap(({ assetId }) => assetId ?? [])),
      ]);
  }

  private rebuild(source: StageSource, latest?: StageHistory, themeId?: string): StagePayload {
    const rebuilt = buildDraft(source, normalizeStageThemeId(themeId ?? latest?.present.themeId));
    const history = record(latest ?? startHistory(source.documentId, rebuilt), rebuilt);
    return this.advance(latest ? history : { ...history, past: [] }, source);
  }

  private nextEdit(): EditName {
    return { by: this.name, number: ++this.editCount };
  }

  private followed() {
    const history = this.current ?? reject("演说尚未打开，请重新进入演说。");
    const source = this.readSource(history.documentId, history.present.sourceSheetId);
    return { history: { ...history, present: followMap(history.present, source) }, source };
  }

  private advance(history: StageHistory, source: StageSource): StagePayload {
    const before = this.current;
    const payload = this.show(history, source);
    this.previous = before;
    return payload;
  }

  private show(history: StageHistory, source: StageSource): StagePayload {
    const present = followMap(history.present, source);
    const payload = {
      ...viewStage(present, source),
      canUndo: history.past.length > 0,
      canRedo: history.future.length > 0,
      serialized: JSON.stringify(present),
    };
    this.current = { ...history, present };
    return payload;
  }
}
