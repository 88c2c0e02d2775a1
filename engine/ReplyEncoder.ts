import {
  abridgeReply,
  baseOf,
  baseOfRestore,
  type DocumentRecord,
  type EngineReply,
  LIBRARY_IS_FULL,
  MAX_ENGINE_MESSAGE_CHARS,
  narrowJson,
  type ReplyBase,
} from "@velmora/format";
import { refuse } from "./documents/refuse";

export interface Omissions {
  /** What a delta reply lacks of a whole one. */
  leftOut?: readonly object[];
  /** The records that came with the request. */
  brought?: readonly DocumentRecord[];
  /** The device has every record already, so the next start has no more to carry. */
  isStored?: boolean;
}

const ANSWER_IS_TOO_LONG =
  "内容超出了本机一次能处理的上限，操作未执行。请减少图片，或在脑图中按图页、分支分别导出。";

/** A snapshot is base64, which JSON leaves as it is. */
function lengthOfJson(item: object): number {
  if (!("snapshot" in item) || typeof item.snapshot !== "string")
    return JSON.stringify(item).length;
  return JSON.stringify({ ...item, snapshot: "" }).length + item.snapshot.length;
}

/** The pictures of an imported file go to the image store, so no start carries them. */
function lengthOfPictures({ extras }: EngineReply): number {
  const pictures = (extras && "importedAssets" in extras && extras.importedAssets) || [];
  return pictures.reduce((sum, { bytesBase64 }) => sum + bytesBase64.length, 0);
}

/** Turns replies into texts, leaving out what the host still holds of the reply before. */
export class ReplyEncoder {
  private last: ReplyBase | undefined;
  private readonly lengths = new WeakMap<object, number>();

  /** Refuses a reply that would be too long whole, since the next start must carry all of it. */
  encode(
    reply: EngineReply,
    baseId: unknown,
    { leftOut = [], brought, isStored }: Omissions = {},
  ): string {
    const own = brought && baseOfRestore(reply.id, brought);
    const base = [own, this.last].find((held) => held && held.id === baseId);
    const { abridged, omitted } = base
      ? abridgeReply(reply, base)
      : { abridged: reply, omitted: [] };
    const unsent = isStored ? [] : [...omitted, leftOut];
    const room = unsent.reduce(
      (left, items) => left - this.lengthOf(items),
      MAX_ENGINE_MESSAGE_CHARS + lengthOfPictures(reply),
    );
    const most = Math.min(room, MAX_ENGINE_MESSAGE_CHARS);
    let text = narrowJson(abridged);
    if (text.length > most) text = JSON.stringify(abridged);
    if (text.length > most) {
      refuse("QUOTA_EXCEEDED", baseOf(reply) ? LIBRARY_IS_FULL : ANSWER_IS_TOO_LONG);
    }
    this.last = baseOf(reply) ?? this.last;
    return text;
  }

  /** Measures what the next reply will leave out. */
  warmUp(): void {
    const { records = [], summaries = [], nodes = [] } = this.last ?? {};
    for (const items of [records, summaries, nodes]) this.lengthOf(items);
  }

  /** Each with the comma that follows it in a list. */
  private lengthOf(items: readonly object[]): number {
    let sum = 0;
    for (const item of items) {
      let length = this.lengths.get(item);
      if (length === undefined) {
        length = lengthOfJson(item) + 1;
        this.lengths.set(item, length);
      }
      sum += length;
    }
    return sum;
  }
}
