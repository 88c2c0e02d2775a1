// "[1]: https://a.example" gives an address for "[1]". Chinese writes speech, footnotes and tasks in
// the same form, and such a line must not vanish. So it is a definition only if the note uses its
// name elsewhere and it holds an address.
import { definition } from "micromark-core-commonmark";
import type { Extension } from "micromark-util-types";

const BRACKET = "[".charCodeAt(0);
/** The address may stand on the next line. */
const LINE = /^[ \t>]*(\[((?:[^[\]\\]|\\.)+)\]:[ \t]*(?:\n[ \t]*)?<?([^\s<>]+)>?.*)$/gm;
const DEFINED = /\]:\s*<?([^\s<>]+)/;
const HERE = /\[((?:[^[\]\\]|\\.)+)\]:/y;
/** "[name]:" at the beginning of a line does not use the name: it defines it, or somebody speaks. */
const USE = /(?:^[ \t>]*\[(?:[^[\]\\]|\\.)+\]:)|\[((?:[^[\]\\]|\\.)+)\]/gm;
/** With a scheme, or a path: "logo.png", "./docs", "#top". */
const ADDRESS = /^(?:[a-z][a-z\d+.-]*:[^\s:]|#\w|(?=.*[a-z])[\w~%-]*(?:[/.]+[\w~%?=&#-]+)+\/?$)/i;

/** The lines that define a name, by that name. */
export type Definitions = ReadonlyMap<string, string>;

const nameOf = (label = "") => label.replace(/\s+/g, " ").trim().toLowerCase();

const namesUsedIn = (text: string) =>
  new Set(Array.from(text.matchAll(USE), ([, label]) => nameOf(label)));

export function findDefinitions(note: string): Definitions {
  const lines = [...note.matchAll(LINE)].filter(([, , , address = ""]) => ADDRESS.test(address));
  if (lines.length === 0) return new Map();
  const used = namesUsedIn(note);
  const entries = lines.flatMap(([, line = "", label]): [string, string][] =>
    used.has(nameOf(label)) ? [[nameOf(label), line]] : [],
  );
  // The first one counts.
  return new Map(entries.reverse());
}

function linesFor(part: string, definitions: Definitions): string[] {
  if (definitions.size === 0) return [];
  return [...namesUsedIn(part)].flatMap((name) => definitions.get(name) ?? []);
}

/** What a part of the note needs before it, so that its references find their addresses. */
export function definitionsBefore(part: string, definitions: Definitions): string {
  return linesFor(part, definitions)
    .map((line) => `${line}\n\n`)
    .join("");
}

/** The part as a text of its own, with the definitions that it uses. */
export function withDefinitions(part: string, definitions: Definitions): string {
  const lines = linesFor(part, definitions).filter((line) => !part.includes(line));
  return lines.length > 0 ? `${part.trimEnd()}\n\n${lines.join("\n")}` : part;
}

/** Its text may hold an image that already has its address. */
const REFERENCE = /(?<!\])\[((?:[^[\]]|!\[[^[\]]*\]\([^()]*\))+)\](?:\[([^[\]]*)\])?(?!\()/g;

/** A title has no room for definitions, so its references become links of their own. */
export function resolveReferences(title: string, definitions: Definitions): string {
  if (definitions.size === 0) return title;
  const resolve = (reference: string, text: string, name: string | undefined) => {
    const [, address] = DEFINED.exec(definitions.get(nameOf(name || text)) ?? "") ?? [];
    return address ? `[${text}](${address})` : reference;
  };
  return title.replace(REFERENCE, resolve).replace(REFERENCE, resolve);
}

/** Reads only the given definitions as such. `text` is what is being parsed. */
export function onlyDefinitions(definitions: Definitions, text: string): Extension {
  return {
    disable: { null: ["definition"] },
    contentInitial: {
      [BRACKET]: {
        name: "knownDefinition",
        tokenize(effects, ok, nok) {
          HERE.lastIndex = this.now().offset;
          const name = nameOf(HERE.exec(text)?.[1]);
          return definitions.has(name) ? definition.tokenize.call(this, effects, ok, nok) : nok;
        },
      },
    },
  };
}
