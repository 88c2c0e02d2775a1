/*
 * Records a short thought with an optional note and link into the capture target, and can open the
 * result at once. The typed text lives in a storage cell picked by the current text owner, outside
 * the component, and is read through a subscription. A capture checks the title, retries a
 * timed-out save first if there is one, sends the trimmed fields, and clears the draft only after
 * success. The notice about the last capture and the error are local and vanish when the sheet is
 * hidden.
 */
import {
  type AppModel,
  type CaptureLocation,
  INBOX_TITLE,
  type LibraryEntry,
  resolveCaptureTarget,
} from "@velmora/model";
import { isTyping } from "@velmora/platform/focus";
import type { TextFieldInstance } from "@velmora/platform/TextField";
import {
  type CaptureDraft,
  clearCapturedDraft,
  getOrCreateCaptureCell,
  QUICK_CAPTURE,
  useAppPreferences,
  useTextOwner,
} from "@velmora/storage";
import {
  Card,
  Description,
  FILL_ROW,
  SheetButton,
  SheetShell,
  sheetStyles,
  TextField,
  useOperationRunner,
  VERBATIM,
} from "@velmora/ui";
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { Keyboard, StyleSheet, View } from "react-native";
import { resolveDisplayTitle } from "../state/listModel";
import type { LibrarySheetProps } from "./sheetProps";

/**
 * The empty object is a valid value: it means something was saved but its place is not known, so
 * the notice shows without its open button.
 */
type Capture = CaptureLocation & { nodeId?: string };

/**
 * Whitespace counts as blank, and one field with real text is enough to make the draft count as
 * filled.
 */
function isBlank(draft: CaptureDraft): boolean {
  return Object.values(draft).every((text) => !text.trim());
}

/**
 * The order of the tests matters. Without an account nothing is said about sync; a local-only
 * target is named next, before the connection is looked at, since being online makes no difference
 * to it.
 */
function subtitleOf(model: AppModel, target: LibraryEntry | undefined, name: string): string {
  if (!model.cloudAccount) return `收进本机「${name}」脑图，离线随时可记`;
  if (target?.syncStatus === "local-only") return `收进「${name}」（当前设为仅本机）`;
  if (!model.cloudOnline) return `先收进本机「${name}」，联网后自动同步`;
  return `收进「${name}」，本机保存并自动同步`;
}

/**
 * Binds the three fields to one shared cell. The caller also gets the cell, because capture has to
 * read the newest text after an await, when the values of its render may be out of date.
 */
function useCaptureDraft() {
  const cell = getOrCreateCaptureCell(QUICK_CAPTURE, useTextOwner());
  const { value } = useSyncExternalStore(cell.subscribe, cell.getSnapshot);
  // Holds the cell while this component is mounted. What hold() returns becomes the effect's
  // cleanup, so it runs on unmount or when the owner brings another cell.
  useEffect(() => cell.hold(), [cell]);
  const field = (name: keyof CaptureDraft) => ({
    value: value[name],
    // Merges into the latest snapshot, not the rendered value, so two edits before the next render
    // do not undo each other.
    onChangeText(text: string) {
      cell.write({ ...cell.getSnapshot().value, [name]: text });
    },
  });
  return { cell, title: field("title"), note: field("note"), link: field("link") };
}

export function QuickCaptureModal({ model, actions, ...shell }: LibrarySheetProps) {
  const { visible, frame } = shell;
  const { attempt, busy, error, setError } = useOperationRunner();
  const { cell, title, note, link } = useCaptureDraft();
  const titleField = useRef<TextFieldInstance>(null);
  const [lastCapture, setLastCapture] = useState<Capture | null>(null);
  // Without a target the inbox title stands in for the name, both in the subtitle and on the save
  // button.
  const target = resolveCaptureTarget(model, useAppPreferences().quickCaptureTargetId);
  const targetName = target ? resolveDisplayTitle(target) : INBOX_TITLE;

  // Runs on hiding, as the sheet can stay mounted while invisible. The draft is left alone, so
  // unfinished text is there on the next visit.
  useEffect(() => {
    if (visible) return;
    setError("");
    setLastCapture(null);
  }, [visible, setError]);

  function leave() {
    Keyboard.dismiss();
    shell.onClose();
  }

  // Saves the draft; openAfter chooses between leaving for the new node and staying for the next
  // thought.
  async function capture(openAfter: boolean) {
    // The second tap of a double tap finds the fields that the first one has emptied.
    if (isBlank(cell.getSnapshot().value) && lastCapture) return;
    // Removes the old notice first, so it cannot be taken for the outcome of this attempt.
    setLastCapture(null);
    if (!title.value.trim()) return setError("请输入要记录的想法。");
    // A thought that ran out of time may be recorded all the same. Saving it empties its fields.
    if (model.saveTimedOut && !(await attempt(actions.retry))) return;
    // Read again after the possible retry, which may have emptied the fields or taken long enough
    // for the user to type more.
    const draft = cell.getSnapshot().value;
    const text = draft.title.trim();
    // An empty title at this point means the retry has already saved the thought. Capturing again
    // would have no text, so only the notice is shown.
    if (!text) return setLastCapture({});
    // Blank optional fields become undefined, so a note of two spaces is sent as no note.
    const [detail, url] = [draft.note, draft.link].map((value) => value.trim() || undefined);
    const captured = await attempt(() => actions.quickCapture(text, detail, openAfter, url));
    if (!captured) return;
    // Receives the values that were sent, not the current contents of the cell, since typing may
    // have continued during the save.
    clearCapturedDraft(cell, { title: text, note: detail, link: url });
    if (openAfter) return leave();
    setLastCapture(captured);
    // Whoever types on begins the next thought.
    if (isTyping() && isBlank(cell.getSnapshot().value)) titleField.current?.focus();
  }

  // Closes the sheet before asking for the document, and just closes it when the capture has no
  // documentId.
  function openCapture({ documentId, sheetId, nodeId }: Capture) {
    leave();
    if (documentId) void actions.openDocument(documentId, { sheetId, nodeId });
  }

  return (
    <SheetShell
      {...shell}
      title="快速记录"
      subtitle={subtitleOf(model, target, targetName)}
      testID="jor-quick-capture-modal"
      messages={{ error }}
    >
      {lastCapture && (
        <Card
          frame={frame}
          tone="accent"
          style={[own.notice, { backgroundColor: frame.colors.selected }]}
        >
          <View role="status" aria-live="polite">
            <Description frame={frame} tone="accent">
              已记入「{lastCapture.documentTitle || targetName}」，可继续记录下一条。
            </Description>
          </View>
          {lastCapture.documentId ? (
            <SheetButton
              small
              frame={frame}
              variant="link"
              label="打开刚记下的条目 →"
              testID="jor-capture-open-last"
              onPress={() => openCapture(lastCapture)}
              style={own.openLast}
            />
          ) : null}
        </Card>
      )}
      <TextField
        {...title}
        ref={titleField}
        autoFocus
        frame={frame}
        placeholder="闪过的一句话、问题或待办…"
        testID="jor-capture-title-input"
      />
      <TextField
        {...note}
        multiline
        frame={frame}
        placeholder="补充背景或出处（可选）"
        testID="jor-capture-note-input"
      />
      <TextField
        {...link}
        {...VERBATIM}
        frame={frame}
        keyboardType="url"
        placeholder="关联网页链接（可选，如 https://...）"
        testID="jor-capture-url-input"
      />
      <View style={sheetStyles.inlineBtns}>
        <View style={FILL_ROW}>
          <SheetButton
            singleLine
            frame={frame}
            label={`记入${targetName}`}
            testID="jor-capture-save"
            disabled={busy}
            onPress={() => void capture(false)}
          />
        </View>
        <View style={FILL_ROW}>
          <SheetButton
            frame={frame}
            variant="primary"
            label="记入并打开"
            testID="jor-capture-save-open"
            disabled={busy}
            onPress={() => void capture(true)}
          />
        </View>
      </View>
    </SheetShell>
  );
}

const own = StyleSheet.create({
  notice: { paddingTop: 10, paddingBottom: 4, gap: 0 },
  openLast: { alignSelf: "flex-start", marginLeft: -12 },
});
