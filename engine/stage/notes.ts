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

/** The speaker notes, with the lines that wait until their topics are public again. */
export const wholeNotesOf = ({ speakerNotes, quotes }: DraftScene) =>
  joinNotes(speakerNotes, ...quotes.flatMap(({ withheld, text }) => (withheld ? text : []))).trim();

type Followed = [notes: string, ...quotes: NoteQuote[]];

const isPrivate = ({ nodeId, echoedNodeIds = [] }: NoteQuote, { privateIds }: StageSource) =>
  [nodeId, ...echoedNodeIds].some((id) => privateIds.has(id));

/** Finds the author's lines that were made of the quoted passage. */
function echoTestOf({ text }: NoteQuote, notes: string) {
  return echoTest(text, { reworded: replacePassage(notes, text, "") === undefined });
}

/** Lines that repeat the words of other topics too wait for those as well. */
function withholdLines(lines: string[], quote: NoteQuote, others: NoteQuote[], notes: string) {
  const tests = others.map((other) => ({ id: other.nodeId, isEcho: echoTestOf(other, notes) }));
  const waiting = new Map<string, NoteQuote>();
  for (const line of lines) {
    const echoed = tests.flatMap(({ id, isEcho }) => (isEcho(line) ? id : []));
    const echoedNodeIds = [...new Set([...(quote.echoedNodeIds ?? []), ...echoed])];
    const key = echoedNodeIds.join();
    const earlier = waiting.get(key);
    const text = earlier ? `${earlier.text}\n${line}` : line;
    waiting.set(key, { nodeId: quote.nodeId, text, withheld: true, echoedNodeIds });
  }
  return [...waiting.values()];
}

/** Lines that the author has made of the passage leave with it, and wait as the author's wording. */
function withholdQuote(notes: string, quote: NoteQuote, others: NoteQuote[]): Followed {
  const { field, text } = quote;
  const without = replacePassage(notes, text, "");
  const isEcho = echoTestOf(quote, notes);
  const foreign = new Set(others.flatMap((other) => other.text.split("\n")));
  const lines = (without ?? notes).split("\n");
  const echoes = lines.filter((line) => !foreign.has(line) && isEcho(line));

  const quotes: NoteQuote[] = [];
  if (without !== undefined) quotes.push({ ...quote, text: field ? "" : text, withheld: true });
  if (echoes.length === 0) return [without ?? notes, ...quotes];
  const rest = lines.filter((line) => !echoes.includes(line)).join("\n");
  return [rest.trim(), ...quotes, ...withholdLines(echoes, quote, others, notes)];
}

function followQuote(notes: string, quote: NoteQuote, source: StageSource): Followed {
  const topic = source.topics.get(quote.nodeId);
  if (!topic || isPrivate(quote, source)) return [notes, quote];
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
    const stands = (other: NoteQuote, at: number) =>
      !other.withheld && (at > index || !isPrivate(other, source));
    const [notes, ...followed] =
      isPrivate(quote, source) && !quote.withheld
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
