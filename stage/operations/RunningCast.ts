import {
  createSerialQueue,
  type DocumentRecord,
  type EngineDocument,
  findById,
  recordEquals,
} from "@velmora/format";
import type { AppModel, CloudAccount, ShownScene, StagePublication } from "@velmora/model";
import { isCastEnded } from "@/cloud/service/stage/cast";
import { republishStagePublication } from "@/cloud/service/stage/publications";
import { handleCloudError, mayPass } from "@/cloud/sync/signIn";
import { Timer } from "@/cloud/timer";
import { type CastAddress, CastPictures, signInFor } from "./CastPictures";
import type { CurrentStage } from "./CurrentStage";

/** Corrections come in bursts, from people who type and from devices that sync. */
const SETTLED_AFTER_MS = 1500;
const LONGEST_RETRY_DELAY_MS = 15_000;

/** A publication, with the draft that it was made from. */
export interface Version extends StagePublication {
  published: string;
}

interface Due {
  /** New wording from the map, and the scene on screen. Without it, viewers only lose and regain topics. */
  news?: boolean;
  /** Viewers ask again for pictures that were not there only with a new version. */
  renewal?: boolean;
}

/** Whether a topic has left its place or turned private. On a large map, to look closer takes time. */
function mayHide(before: EngineDocument | null, now: EngineDocument): boolean {
  const isSameSheet = before?.id === now.id && before.activeSheetId === now.activeSheetId;
  if (!isSameSheet || before.nodes === now.nodes) return true;
  const nodes = new Map(now.nodes.map((node) => [node.id, node]));
  return before.nodes.some((was) => {
    const node = nodes.get(was.id);
    if (node === was) return false;
    return node?.parentId !== was.parentId || node?.stageVisibility !== was.stageVisibility;
  });
}

/**
 * A cast that this device has started. When what the map allows, or what the presenter shows, is not what
 * was published, it publishes again. The presenter's own corrections wait until they are sent.
 */
export class RunningCast {
  /** An overtaken publication would bring back what the next one has taken out. */
  private readonly inTurn = createSerialQueue();
  private readonly settling = new Timer();
  private readonly retrying = new Timer();
  private readonly pictures: CastPictures;
  /** The topics that were corrected on this device since. */
  private readonly correctedIds = new Set<string>();
  /** False while a publication is unanswered: the audience may have either version. */
  private isCertain = true;
  private shown: ShownScene | undefined;
  private due: Due = {};
  private isQueued = false;
  private failures = 0;
  private ended = false;
  /** The map when it was last looked at. */
  private record: DocumentRecord | undefined;
  /** The map may have words that the audience lacks. It may have changed while the talk was published. */
  private mayHaveNews = true;

  constructor(
    private readonly current: CurrentStage,
    readonly address: CastAddress,
    /** What the audience has. */
    private given: Version,
  ) {
    this.record = this.latestRecord();
    this.pictures = new CastPictures(current.core, address, () => this.catchUp({ renewal: true }));
  }

  /** Publishes all that the presenter has written. */
  async republish(account: CloudAccount, project: () => Promise<Version>): Promise<void> {
    await this.inTurn(async () => {
      const next = await project();
      const corrected = [...this.correctedIds];
      await this.send(account, next);
      for (const id of corrected) this.correctedIds.delete(id);
    });
    if (await this.sendPictures(account))
      await this.inTurn(() => this.revise(account, { renewal: true }));
  }

  /** The pictures that the device lacks follow by themselves. Tells whether any is new to the audience. */
  async sendPictures(account: CloudAccount): Promise<boolean> {
    const areNew = await this.pictures.send(account, this.given.requiredAssetIds);
    this.pictures.sendLater();
    return areNew;
  }

  /** The presenter's screen has changed. */
  follow(shown?: ShownScene): void {
    this.shown = shown;
    const isMissing = shown !== undefined && this.lacks(shown);
    if (!isMissing && !this.mayHaveNews) return;
    this.mayHaveNews = false;
    this.due.news = true;
    this.settling.arm(isMissing ? 0 : SETTLED_AFTER_MS, () => this.catchUp());
  }

  /** What the map no longer allows leaves at once, also when the presenter is no longer there. */
  noteChange({ assetDataUris, document }: AppModel, previous: AppModel): void {
    const record = this.latestRecord();
    if (record && !recordEquals(record, this.record)) {
      this.record = record;
      this.mayHaveNews = true;
      const { documentId, sheetId } = this.address;
      const isOpen = document?.id === documentId && document.activeSheetId === sheetId;
      if (!isOpen || mayHide(previous.document, document)) this.catchUp();
      // A topic may have returned.
      else this.settling.arm(SETTLED_AFTER_MS, () => this.catchUp());
    }
    if (assetDataUris !== previous.assetDataUris && this.pictures.lacksAnyOf(assetDataUris))
      this.pictures.sendLater();
  }

  noteCorrection(nodeId: string): void {
    this.correctedIds.add(nodeId);
  }

  /** Publishes again if there is a need, now or as soon as that is possible. */
  catchUp(due: Due = {}): void {
    Object.assign(this.due, due);
    if (this.isQueued) return;
    this.isQueued = true;
    void this.inTurn(() => this.attempt());
  }

  end(): void {
    this.ended = true;
    this.settling.clear();
    this.retrying.clear();
    this.pictures.stop();
  }

  private latestRecord() {
    return findById(this.current.core.currentRecords, this.address.documentId);
  }

  private lacks({ routeId, sceneId }: ShownScene): boolean {
    const { publication, presenterNotes } = this.given;
    return publication.routeId !== routeId || !Object.hasOwn(Object(presenterNotes), sceneId);
  }

  private async attempt(): Promise<void> {
    const { core } = this.current;
    const account = signInFor(this.address, core);
    this.isQueued = false;
    // The next sign-in takes it up again.
    if (this.ended || !account) return;
    const { due } = this;
    this.due = {};
    try {
      await this.revise(account, due);
      this.failures = 0;
      this.retrying.clear();
    } catch (error) {
      this.due = { ...due, ...this.due };
      if (isCastEnded(error)) this.end();
      else if (!handleCloudError(core, account, error) && mayPass(error)) this.retryLater();
    }
  }

  private retryLater(): void {
    const delay = Math.min(LONGEST_RETRY_DELAY_MS, 1000 * 2 ** this.failures);
    this.failures += 1;
    this.retrying.arm(delay, () => this.catchUp());
  }

  private async revise(account: CloudAccount, { news, renewal }: Due): Promise<void> {
    const { publicationId, documentId, sheetId } = this.address;
    const { published } = this.given;
    const { stagePublication, published: draft } = await this.current.ask(
      "reviseStagePublication",
      {
        ...{ publicationId, documentId, sheetId, published },
        ...(news && { shown: this.missingScene(), keptNodeIds: [...this.correctedIds] }),
      },
      "更新在线演说内容失败。",
    );
    const next = { ...stagePublication, published: draft };
    const contentOf = ({ publication }: StagePublication) =>
      JSON.stringify(news ? publication : publication.scenes);
    if (!renewal && this.isCertain && contentOf(next) === contentOf(this.given)) return;
    await this.send(account, next);
    this.pictures.sendLater(next.requiredAssetIds);
  }

  private missingScene() {
    const { shown, address } = this;
    const { documentId, sheetId, serialized } = this.current.payload ?? {};
    const isThisTalk = documentId === address.documentId && sheetId === address.sheetId;
    return shown && serialized && isThisTalk && this.lacks(shown)
      ? { serialized, sceneId: shown.sceneId }
      : undefined;
  }

  private async send(account: CloudAccount, next: Version): Promise<void> {
    const { documentId, publicationId, authorToken } = this.address;
    this.isCertain = false;
    await republishStagePublication(
      account,
      documentId,
      publicationId,
      next.publication,
      authorToken,
    );
    this.isCertain = true;
    this.given = next;
  }
}
