import {
  bytesToBase64,
  type DocumentRecord,
  type DocumentSummary,
  type EngineDocument,
  type PortableDocument,
  TessunError,
} from "@velmora/format";
import type { PeerID } from "loro-crdt";
import type { DocumentContent, Sheet } from "./content";
import { checkReceived } from "./crdt/intake";
import { Replica } from "./crdt/Replica";
import { readContent, resumeContent } from "./crdt/readContent";
import { comesTooEarly, decodeBlob } from "./crdt/versions";
import { writeDocument } from "./crdt/writeDocument";
import { emptyHistory, type History } from "./editing/history";
import { withoutReverted } from "./editing/typing";
import { toPortable } from "./portable";
import { isFaultOfPage, isUnforeseen, refuse, refuseGap } from "./refuse";
import { showDocument, summarize } from "./views";

export interface ReadableDocument {
  record: DocumentRecord;
  content: DocumentContent;
  summary: DocumentSummary;
}

export type Entry = ReadableDocument | { record: DocumentRecord; fault: string };

/** Replaced whole, never changed, so that going back to an earlier state is one assignment. */
interface State {
  entries: ReadonlyMap<string, Entry>;
  shown?: { id: string; sheetId: string; history: History };
  /** The images of the branch last copied or cut, which a paste would need. */
  copiedAssetIds: readonly string[];
}

/** A replica, with the snapshot and the revision at which it last agreed with its record. */
interface Loaded {
  replica: Replica;
  snapshot: string;
  revision: number;
}

function readableEntry(record: DocumentRecord, content: DocumentContent): ReadableDocument {
  return { record, content, summary: summarize(record.id, content) };
}

function describeFault(failure: unknown): string {
  if (isFaultOfPage(failure))
    return "这份脑图暂时无法打开，请更新系统 WebView 后重试。原数据已保留。";
  const isNewer = failure instanceof TessunError && failure.code === "FORMAT_VERSION_UNSUPPORTED";
  return isNewer ? failure.message : "这份脑图的数据已损坏，无法打开。原数据已保留。";
}

function readEntry(record: DocumentRecord): Entry {
  let replica: Replica | undefined;
  try {
    replica = Replica.loadMirrored(decodeBlob(record.snapshot));
    return readableEntry(record, readContent(replica));
  } catch (failure) {
    return { record, fault: describeFault(failure) };
  } finally {
    replica?.free();
  }
}

/** Every stored document, as its record and as plain data, and which of them is shown. */
export class Library {
  private state: State = { entries: new Map(), copiedAssetIds: [] };
  private readonly loaded = new Map<string, Loaded>();
  /** The peer ids under which this engine has edited. */
  readonly ownPeers = new Set<PeerID>();

  get openId(): string | undefined {
    return this.state.shown?.id;
  }

  get copiedAssetIds(): readonly string[] {
    return this.state.copiedAssetIds;
  }

  set copiedAssetIds(copiedAssetIds: readonly string[]) {
    this.state = { ...this.state, copiedAssetIds };
  }

  records(): DocumentRecord[] {
    return Array.from(this.state.entries.values(), ({ record }) => record);
  }

  /** Also those of documents that cannot be read. */
  entries(): Entry[] {
    return [...this.state.entries.values()];
  }

  /** Also of a document that cannot be read. */
  record(id: string): DocumentRecord | undefined {
    return this.state.entries.get(id)?.record;
  }

  readable(): ReadableDocument[] {
    return this.entries().filter((entry) => "content" in entry);
  }

  find(id: string): ReadableDocument | undefined {
    const entry = this.state.entries.get(id);
    return entry && "content" in entry ? entry : undefined;
  }

  /** Refuses a document that is missing or cannot be read. */
  get(id: string): ReadableDocument {
    const entry = this.state.entries.get(id);
    if (!entry) refuse("COMMAND_REJECTED", "找不到这份脑图，它可能已被删除。");
    return "content" in entry ? entry : refuse("RECOVERY_REQUIRED", entry.fault);
  }

  content(id: string): DocumentContent {
    return this.get(id).content;
  }

  portable(id: string): PortableDocument {
    return toPortable(id, this.content(id));
  }

  /** The open document and its shown sheet. Refuses when none is open. */
  open(): { id: string; content: DocumentContent; sheet: Sheet; history: History } {
    const { id, sheetId, history } =
      this.state.shown ?? refuse("COMMAND_REJECTED", "请先打开一份脑图。");
    const content = this.content(id);
    const sheet = content.sheets.find((sheet) => sheet.id === sheetId) ?? content.sheets[0];
    return { id, content, sheet, history };
  }

  shownDocument(): EngineDocument | null {
    if (!this.state.shown) return null;
    const { id, content, sheet, history } = this.open();
    const [canUndo, canRedo] = [history.undo.length > 0, history.redo.length > 0];
    return { ...showDocument(id, content, sheet), canUndo, canRedo };
  }

  /** Opens a document. One that is open already keeps its undo history, and by default its sheet. */
  show(id: string, sheetId?: string): void {
    const [first] = this.content(id).sheets;
    const kept = this.openId === id ? this.state.shown : undefined;
    const history = kept?.history ?? emptyHistory();
    this.state = {
      ...this.state,
      shown: { id, sheetId: sheetId ?? kept?.sheetId ?? first.id, history },
    };
  }

  close(): void {
    this.state = { ...this.state, shown: undefined };
  }

  setHistory(history: History): void {
    const { shown } = this.state;
    this.state = { ...this.state, shown: shown && { ...shown, history } };
  }

  /** Stores the document under its `documentId` with a history of its own, and answers that id. */
  create(document: PortableDocument): string {
    this.adopt(document.documentId, writeDocument(document));
    return document.documentId;
  }

  /** Makes the replica the document of that id, in place of any other. The library now owns it. */
  adopt(id: string, replica: Replica): void {
    this.unload(id);
    this.loaded.set(id, { replica, snapshot: "", revision: -1 });
    if (this.openId === id) this.setHistory(emptyHistory());
    this.save(id);
  }

  /** Stores a record as it is. */
  put(record: DocumentRecord): void {
    this.setEntry(readEntry(record));
  }

  /** For a document that was last changed elsewhere, and not when it was saved here. */
  setTime(id: string, updatedAt: number): void {
    const entry = this.get(id);
    this.setEntry({ ...entry, record: { ...entry.record, updatedAt } });
  }

  remove(id: string): void {
    const entries = new Map(this.state.entries);
    entries.delete(id);
    this.state = { ...this.state, entries };
    if (this.openId === id) this.close();
  }

  /** Replaces all records, and answers the ids of the given ones that cannot be read. */
  restore(records: readonly DocumentRecord[], rejectUnreadable = false): string[] {
    const entries = new Map<string, Entry>();
    const unreadableIds: string[] = [];
    for (const record of records) {
      const kept = this.find(record.id);
      const isSame = kept?.record.snapshot === record.snapshot;
      const entry = kept && isSame ? { ...kept, record } : readEntry(record);
      if ("fault" in entry) unreadableIds.push(record.id);
      else if (!isSame && this.openId === record.id) this.setHistory(emptyHistory());
      const onFault = rejectUnreadable ? this.state.entries.get(record.id) : (kept ?? entry);
      const next = "fault" in entry ? onFault : entry;
      if (next) entries.set(record.id, next);
    }
    this.state = { ...this.state, entries };
    if (this.openId && !entries.has(this.openId)) this.close();
    return unreadableIds;
  }

  /** The document's CRDT, valid until the action ends. Call `save` after writing to it. */
  replica(id: string): Replica {
    const { record, content } = this.get(id);
    const { snapshot } = record;
    const loaded = this.loaded.get(id);
    if (loaded?.snapshot === snapshot) return loaded.replica;
    this.unload(id);
    const [bytes, isOpen] = [decodeBlob(snapshot), id === this.openId];
    const replica = isOpen ? Replica.loadMirrored(bytes) : Replica.load([bytes]);
    this.loaded.set(id, { replica, snapshot, revision: replica.revision });
    if (isOpen) resumeContent(replica, content);
    return replica;
  }

  /** Gets the open document's replica ready for an edit, unless that has happened. */
  warmUp(): void {
    const id = this.openId;
    if (id !== undefined && !this.loaded.has(id)) this.replica(id).warmUp();
  }

  /** Takes in updates or snapshots of the document's history. */
  merge(id: string, blobs: readonly Uint8Array[]): void {
    const replica = this.replica(id);
    const since = replica.doc.oplogVersion();
    // A live update may overtake another. Saying so here spares a large map the reloading.
    if (blobs.length === 1 && blobs.some((blob) => comesTooEarly(blob, since))) refuseGap();
    try {
      replica.merge(blobs);
      this.save(id, (snapshot) => checkReceived(replica, since, snapshot));
    } catch (failure) {
      // Even with nothing applied, it may hold back part of the blobs for later.
      this.unload(id);
      throw failure;
    }
  }

  /** Commits the document's replica and, only if that holds anything new, renews its record. */
  save(id: string, check?: (snapshot: Uint8Array) => void): void {
    const loaded = this.loaded.get(id);
    if (!loaded) return;
    const { replica } = loaded;
    replica.commit();
    if (replica.revision === loaded.revision) return;

    const content = readContent(replica);
    const bytes = replica.doc.export({ mode: "snapshot" });
    check?.(bytes);
    const snapshot = bytesToBase64(bytes);
    const updatedAt = Math.max(Date.now(), (this.record(id)?.updatedAt ?? 0) + 1);
    this.loaded.set(id, { replica, snapshot, revision: replica.revision });
    this.setEntry(readableEntry({ id, title: content.title, snapshot, updatedAt }, content));
    if (id !== this.openId) return;
    const { history } = this.open();
    this.setHistory({ ...history, typings: withoutReverted(history.typings, replica) });
  }

  /** Runs an action. If it fails at any point, the library is exactly as it was before. */
  async atomically<T>(action: () => Promise<T>): Promise<T> {
    const before = this.state;
    try {
      return await action();
    } catch (failure) {
      this.state = before;
      // Loro may have panicked, and then the replica fails at every further call.
      if (isUnforeseen(failure)) for (const id of this.loaded.keys()) this.unload(id);
      throw failure;
    } finally {
      this.unloadIdle();
    }
  }

  /** Keeps only the open document's replica, and that only while it agrees with its record. */
  private unloadIdle(): void {
    for (const [id, { replica, snapshot, revision }] of this.loaded) {
      const agrees = snapshot === this.record(id)?.snapshot && revision === replica.revision;
      if (id !== this.openId || !agrees) this.unload(id);
    }
  }

  private unload(id: string): void {
    this.loaded.get(id)?.replica.free();
    this.loaded.delete(id);
  }

  private setEntry(entry: Entry): void {
    const entries = new Map(this.state.entries).set(entry.record.id, entry);
    this.state = { ...this.state, entries };
  }
}
