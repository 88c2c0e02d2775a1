import {
  abridgeReply,
  baseOf,
  type EngineReply,
  MAX_ENGINE_MESSAGE_CHARS,
  type ReplyBase,
} from "@velmora/format";
import { refuse } from "./documents/refuse";

/** Turns replies into texts, leaving out what the host still holds of the reply before. */
export class ReplyEncoder {
  private last: ReplyBase | undefined;
  private readonly lengths = new WeakMap<object, number>();

  /**
   * Refuses a reply that would be too long whole, since that is how the next start must send it.
   * `leftOut` is what a delta reply lacks of a whole one.
   */
  encode(reply: EngineReply, baseId: unknown, leftOut: readonly object[] = []): string {
    const base = this.last?.id === baseId ? this.last : undefined;
    const { abridged, omitted } = base
      ? abridgeReply(reply, base)
      : { abridged: reply, omitted: [] };
    const text = JSON.stringify(abridged);
    const lengthOf = (items: readonly object[]) =>
      items.reduce((sum, item) => sum + this.lengthOf(item), 0);
    if (text.length + lengthOf(omitted) + lengthOf(leftOut) > MAX_ENGINE_MESSAGE_CHARS) {
      refuse(
        "QUOTA_EXCEEDED",
        "内容超出了本机一次能处理的上限，操作未执行。请先精简或删除部分脑图。",
      );
    }
    this.last = baseOf(reply) ?? this.last;
    return text;
  }

  /** With the comma that follows it in a list. */
  private lengthOf(item: object): number {
    let length = this.lengths.get(item);
    if (length === undefined) {
      length = JSON.stringify(item).length + 1;
      this.lengths.set(item, length);
    }
    return length;
  }
}
