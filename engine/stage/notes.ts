import type { DraftBlock, DraftScene, NoteQuote } from "./draft";
import { echoTest, joinNotes, replacePassage } from "./passages";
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

/** Keeps the whole text of a block in the notes, where it goes on following its topic if it did. */
export function quoteBlock(scene: DraftScene, block: DraftBlock, source: StageSource): DraftScene {
  const topic = block.rewrittenFrom ? undefined : source.topics.get(block.nodeId ?? "");
  const field = block.bindingField;
  if (topic && (field === "title" || field === "body")) {
    const passage = { nodeId: topic.id, field, text: PASSAGES[field](topic) };
    const isThere = scene.quotes.some(
      (quote) => quote.nodeId === topic.id && quote.text === passage.text,
    );
    return isThere && scene.speakerNotes.includes(passage.text) ? scene : withQuote(scene, passage);
  }
  const text = block.text.trim();
  const nodeId = block.nodeId ?? block.originNodeId;
  if (nodeId) return withQuote(scene, { nodeId, text });
  return { ...scene, speakerNotes: joinNotes(scene.speakerNotes, text) };
}

type Followed = [notes: string, ...quotes: NoteQuote[]];

/** Lines that the author has made of the passage leave with it, and wait as the author's wording. */
function withholdQuote(notes: string, quote: NoteQuote, others: NoteQuote[]): Followed {
  const { nodeId, field, text } = quote;
  const without = replacePassage(notes, text, "");
  const isEcho = echoTest(text, { reworded: without === undefined });
  const foreign = new Set(others.flatMap((other) => other.text.split("\n")));
  const lines = (without ?? notes).split("\n");
  const echoes = lines.filter((line) => !foreign.has(line) && isEcho(line));

  const quotes: NoteQuote[] = [];
  if (without !== undefined) quotes.push({ ...quote, text: field ? "" : text, withheld: true });
  if (echoes.length === 0) return [without ?? notes, ...quotes];
  const rest = lines.filter((line) => !echoes.includes(line)).join("\n");
  return [rest.trim(), ...quotes, { nodeId, text: echoes.join("\n"), withheld: true }];
}

function followQuote(notes: string, quote: NoteQuote, source: StageSource): Followed {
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
  const quotes = scene.quotes.flatMap((quote, index) => {
    // The passages that stay, and those whose turn to leave is yet to come.
    const stands = ({ nodeId, withheld }: NoteQuote, at: number) =>
      !withheld && (at > index || !source.privateIds.has(nodeId));
    const [notes, ...followed] =
      source.privateIds.has(quote.nodeId) && !quote.withheld
        ? withholdQuote(speakerNotes, quote, scene.quotes.filter(stands))
        : followQuote(speakerNotes, quote, source);
    speakerNotes = notes;
    return followed;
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
