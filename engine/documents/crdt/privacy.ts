// A topic's private mark and its speaker note: one extension to the outside, but they merge apart.
// A topic is created with both in the extension's field, the only one that earlier builds know.
// The mark stays there, so that they keep honouring it. The note moves out with its first edit.
import { isRecord, STAGE_EXTENSION, type StageVisibility } from "@velmora/format";
import { extensionField, type Fields, textOf } from "./fields";

const STAGE = extensionField(STAGE_EXTENSION);

function storedStage(fields: Fields): Record<string, unknown> {
  const stage = fields[STAGE];
  return isRecord(stage) ? stage : {};
}

/** A note that an earlier build has written since is shown as well, until the next edit. */
export function readSpeakerNote(fields: Fields): string {
  const { privateNote } = storedStage(fields);
  const notes = [fields.speakerNote, privateNote === fields.replacedNote ? "" : privateNote];
  return [...new Set(notes.map(textOf))].filter(Boolean).join("\n");
}

function isPrivate(fields: Fields): boolean {
  return storedStage(fields).visibility === "private";
}

/** The extension's value, or undefined for a public topic without a note. */
export function readPrivacy(fields: Fields): unknown {
  if (!("speakerNote" in fields || "replacedNote" in fields)) return fields[STAGE];
  const visibility = isPrivate(fields) ? "private" : "public";
  const privateNote = readSpeakerNote(fields);
  if (privateNote) return { visibility, privateNote };
  return visibility === "private" ? { visibility } : undefined;
}

/** The writes that lead to the given values. One that is unchanged or not given is not written. */
export function privacyUpdate(
  fields: Fields,
  visibility: StageVisibility | undefined,
  note: string,
): Fields {
  const privateNote = textOf(storedStage(fields).privateNote) || undefined;
  const marksPrivate = visibility === "private";
  return {
    ...(visibility &&
      marksPrivate !== isPrivate(fields) && {
        [STAGE]: marksPrivate || privateNote ? { visibility, privateNote } : undefined,
      }),
    ...(note !== readSpeakerNote(fields) && { speakerNote: note, replacedNote: privateNote }),
  };
}
