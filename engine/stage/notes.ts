import type { DraftBlock, DraftScene, NoteQuote } from "./draft";
import type { StageSource, Topic } from "./source";

// Speaker notes are one text that the author edits freely. Passages that came from a topic are
// remembered beside it, so that they can follow the topic, and leave when it turns private.

type QuotedField = NonNullable<NoteQuote["field"]>;

const about = (topic: Topic, text: string) =>
  text.trim() && [topic.title.trim(), text.trim()].filter(Boolean).join("：\n");

const PASSAGES: Record<QuotedField, (topic: Topic) => string> = {
  title: (topic) => topic.title.trim(),
  body: (topic) => about(topic, topic.note),
  privateNote: (topic) => about(topic, topic.privateNote),
};

export const joinNotes = (...passages: string[]) =>
  passages.filter((text) => text.trim()).join("\n\n");

/** Undefined when the passage no longer stands on lines of its own: the author has changed it. */
function replacePassage(notes: string, passage: string, replacement: string): string | undefined {
  const start = passage ? `\n${notes}\n`.indexOf(`\n${passage}\n`) : -1;
  if (start < 0) return undefined;
  const [before, after] = [notes.slice(0, start), notes.slice(start + passage.length)];
  return replacement
    ? before + replacement + after
    : joinNotes(before.trimEnd(), after.trimStart());
}

function withQuote(scene: DraftScene, quote: NoteQuote): DraftScene {
  return {
    ...scene,
    speakerNotes: joinNotes(scene.speakerNotes, quote.text),
    quotes: [...scene.quotes, quote],
  };
}

export function quoteTopic(scene: DraftScene, topic: Topic, field: QuotedField): DraftScene {
  const text = PASSAGES[field](topic);
  const isQuoted = scene.quotes.some((quote) => quote.nodeId === topic.id && quote.field === field);
  return !text || isQuoted ? scene : withQuote(scene, { nodeId: topic.id, field, text });
}

/** Keeps the whole text of a block in the notes. */
export function quoteBlock(scene: DraftScene, block: DraftBlock): DraftScene {
  const text = block.text.trim();
  const nodeId = block.nodeId ?? block.originNodeId;
  if (nodeId) return withQuote(scene, { nodeId, text });
  return { ...scene, speakerNotes: joinNotes(scene.speakerNotes, text) };
}

function followQuote(notes: string, quote: NoteQuote, source: StageSource): [string, NoteQuote?] {
  if (source.privateIds.has(quote.nodeId)) {
    if (quote.withheld) return [notes, quote];
    const without = replacePassage(notes, quote.text, "");
    if (without === undefined) return [notes];
    return [without, { ...quote, text: quote.field ? "" : quote.text, withheld: true }];
  }
  const topic = source.topics.get(quote.nodeId);
  if (!topic) return [notes, quote];
  const text = quote.field ? PASSAGES[quote.field](topic) : quote.text;
  const current = { ...quote, text, withheld: undefined };
  if (quote.withheld || !quote.text) return [joinNotes(notes, text), current];
  const replaced = text === quote.text ? undefined : replacePassage(notes, quote.text, text);
  return replaced === undefined ? [notes, quote] : [replaced, current];
}

export function followNotes(scene: DraftScene, source: StageSource): DraftScene {
  let speakerNotes = scene.speakerNotes;
  const quotes = scene.quotes.flatMap((quote) => {
    const [notes, followed] = followQuote(speakerNotes, quote, source);
    speakerNotes = notes;
    return followed ?? [];
  });
  // A topic's private note is its presenter's cue, wherever the topic is shown.
  return scene.blocks
    .flatMap(({ nodeId }) => source.topics.get(nodeId ?? "") ?? [])
    .reduce((noted, topic) => quoteTopic(noted, topic, "privateNote"), {
      ...scene,
      speakerNotes,
      quotes,
    });
}
