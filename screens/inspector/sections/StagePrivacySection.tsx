/*
 * Sets whether a node is shown on stage and keeps the speaker's private note for it. Note and
 * visibility travel in one operation, built by savePrivacy, and the note's draft is what runs it.
 * The draft has its own way of saving, which skips unchanged text and leaves the visibility alone.
 * Pressing a visibility chip or the save button instead sends through the same draft with a
 * function made for that press.
 */
import type { StageVisibility } from "@velmora/format";
import { Chip, ChipRow, Description, SheetButton, TextField } from "@velmora/ui";
import { StyleSheet, Text } from "react-native";
import type { SaveText } from "../../dialogs/fieldDrafts";
import { type FieldDraft, useFieldDraft } from "../../dialogs/useFieldDraft";
import { speakerNoteOf } from "../topicEdits";
import { type Inspection, Section } from "./Section";

/**
 * Gives the order of the chips; each entry is also a key of TEXTS.
 */
const VISIBILITIES = ["public", "private"] as const;

const TEXTS = {
  public: {
    choice: "公开（参与演说与 AI）",
    status: "状态：公开",
    effect: "可补充私密讲稿提示：不向观众展示，但协作成员可以看到。",
  },
  private: {
    choice: "私密（观众看不到）",
    status: "状态：私密（不进入演说观众视图与云端 AI）",
    effect:
      "当前节点及其子节点在演说编排、观众舞台和云端 AI 中都会自动跳过。协作成员和打开分享链接的人仍可以看到。",
  },
};

/** The visibility is sent only when it was chosen: a collaborator may just have changed it. */
function savePrivacy({ node, actions, send }: Inspection, chosen?: StageVisibility): SaveText {
  // The text is normalised before it is sent, while base is handed on just as the draft gave it.
  return (text, base) =>
    send(actions.setNodeStagePrivacy(node.id, chosen, speakerNoteOf(text), base));
}

/** Held above the tabs, so that a note which could not be saved is still there on return. */
export function useSpeakerNote(inspection: Inspection): FieldDraft {
  const { id, stagePrivateNote } = inspection.node;
  async function save(text: string, base?: string) {
    // Nothing may be written to a read-only document, so the save reports failure.
    if (inspection.readonly) return false;
    // A missing note is compared as null, the form speakerNoteOf is checked against. Equal notes
    // count as saved without a write; otherwise the note is sent with no visibility chosen.
    return (
      speakerNoteOf(text) === (stagePrivateNote ?? null) || savePrivacy(inspection)(text, base)
    );
  }
  return useFieldDraft(
    inspection.fieldDrafts,
    { kind: "speakerNote", id },
    stagePrivateNote ?? "",
    save,
  );
}

export function StagePrivacySection({ note, ...inspection }: Inspection & { note: FieldDraft }) {
  const { frame, node, readonly, testId } = inspection;
  // A node with no stored visibility counts as public.
  const visibility = node.stageVisibility ?? "public";
  // A chip passes its visibility, and the note's text goes along in the same write. The save
  // button passes none, and calls this through an arrow function so that the press event is not
  // taken for a choice.
  const save = (chosen?: StageVisibility) => note.send(savePrivacy(inspection, chosen));
  return (
    <Section
      frame={frame}
      title="演说可见性与私密讲稿"
      testID={testId("jor-stage-privacy-section")}
    >
      {readonly ? (
        <Text style={frame.styles.body}>{TEXTS[visibility].status}</Text>
      ) : (
        <ChipRow>
          {VISIBILITIES.map((each) => (
            <Chip
              key={each}
              frame={frame}
              label={TEXTS[each].choice}
              testID={testId(`jor-stage-privacy-${each}`)}
              selected={each === visibility}
              onPress={() => save(each)}
              style={styles.chip}
            />
          ))}
        </ChipRow>
      )}
      <Description frame={frame}>{TEXTS[visibility].effect}</Description>
      <TextField
        {...note.input}
        frame={frame}
        testID={testId("jor-stage-private-note-input")}
        placeholder="私密演讲备注（不向观众展示）…"
        multiline
        editable={!readonly}
        style={styles.note}
      />
      {!readonly && (
        <SheetButton
          frame={frame}
          label="保存"
          testID={testId("jor-stage-private-note-save")}
          onPress={() => save()}
        />
      )}
    </Section>
  );
}

const styles = StyleSheet.create({
  chip: { flexGrow: 1, paddingHorizontal: 6 },
  note: { minHeight: 140 },
});
