// Typed text on its way into the document: nothing of it may be lost, and nothing may get stuck.
import { describe, expect, test } from "vitest";
import { succeeds } from "@/tests/support/device";
import { editSeedMap, openEditor } from "@/tests/support/editor";
import { createGate } from "@/tests/support/gate";
import { closeLayerOnBack, goBack, retrySave } from "./commands/layers";
import { insertIntoNote } from "./commands/markdownInsertion";
import { discardRecovery, offeredText, restoreInput } from "./commands/recovery";
import { changeDocumentTitle, openTitleSheet, requestSheetClose } from "./commands/sheet";
import { changeTypeAhead, leaveTypeAhead } from "./commands/typeAhead";
import {
  errorBannerText,
  isComposedElsewhere,
  isSafeToLeave,
  saveStatusText,
} from "./state/status";

/**
 * Taken from the helper's own result, so the tests follow its shape without a second declaration.
 */
type Screen = Awaited<ReturnType<typeof editSeedMap>>;

/**
 * Stops before done or cancel, so what callers hold afterwards is a draft that is not yet in the
 * document.
 */
async function typeNote(screen: Screen, title: string, note: string) {
  await screen.view.onOpenNote(screen.topic(title));
  screen.inspector.onChangeNote(note);
}

/** The application is left, ended by the system, and started again. */
async function reopen({ device }: Screen) {
  // Going to the background comes before the restart, and settling lets the work it sets off
  // finish. Whatever has not reached the device by then is lost to the new run.
  device.modules.foreground.setForeground(false);
  await device.settle();
  await device.restart();
  await device.actions.openDocument(device.sampleId);
  // The old screen belongs to the ended run, so callers must go on with the one returned here.
  return openEditor(device);
}

describe("editing in place", () => {
  test("the journal holds the text only while it differs, and the field has the last word", async () => {
    const screen = await editSeedMap();
    const { editor, device } = screen;
    // Typing the title the topic already has makes no difference to keep, so the journal stays
    // empty and done sends no setTitle to the engine.
    await screen.typeInto("目标", "目标");
    expect(screen.journal()).toBeNull();
    await screen.bars.onDone();
    expect(device.page.sent("setTitle")).toEqual([]);

    // Now the text differs. The entry also records the title that the edit began with, here 目标
    // beside the typed yuan.
    await screen.typeInto("目标", "yuan");
    expect(screen.journal()).toMatchObject({ kind: "node", text: "yuan", initial: "目标" });
    expect([saveStatusText(editor.now), isSafeToLeave(editor.now)]).toEqual([
      "有修改待提交",
      false,
    ]);
    // The field answers 愿景 when it is told to end, although the state last heard yuan. Selecting
    // another topic has to wait for that answer, or yuan would become the title.
    editor.refs.nodeInput.current = { endEditing: async () => "愿景" };
    await screen.view.onSelect(screen.topic("计划"));
    expect(screen.topic("愿景")).toBeDefined();
    expect([editor.now.selected?.title, screen.journal()]).toEqual(["计划", null]);
    expect(isSafeToLeave(editor.now)).toBe(true);
  });

  // Blank lines are cut from the end only: in the third row everything after the first line goes,
  // but the space behind 买菜 stays. A break between two lines is kept, and a lone break leaves an
  // empty title.
  test.each([
    ["目标\n", "目标"],
    ["买菜\n", "买菜"],
    ["买菜 \n\n \n", "买菜 "],
    ["买菜\n做饭", "买菜\n做饭"],
    ["\n", ""],
  ])("%j becomes %j, without the empty line that Enter leaves at the end", async (typed, title) => {
    const screen = await editSeedMap();
    // The id is taken first because the title, by which topics are looked up here, is about to
    // change.
    const { id } = screen.topic("目标");
    await screen.typeInto("目标", typed);
    await screen.bars.onDone();
    expect(screen.editor.now.nodesById.get(id)?.title).toBe(title);
  });

  test("an empty line that a title has had for long is no reason to write it again", async () => {
    const screen = await editSeedMap();
    // Set through the actions and not typed in the field, so the title really has the line break
    // when editing begins.
    await screen.device.actions.setNodeTitle(screen.topic("目标").id, "目标\n");
    const { id } = screen.topic("目标\n");
    await screen.view.onEdit(screen.topic("目标\n"));
    await screen.bars.onDone();
    // Done on untouched text must compare it with the title as it stands. Comparing the trimmed
    // text would find a change that nobody made.
    expect(screen.editor.now.nodesById.get(id)?.title).toBe("目标\n");
  });

  test("a failed save keeps the edit, holds the screen, and is retried", async () => {
    const screen = await editSeedMap();
    const { editor, device } = screen;
    await screen.typeInto("目标", "愿景");
    // Only writes to the store fail from here on. Leaving must then answer false and keep both the
    // text and the error in view.
    device.store.failWhen = ({ kind }) => kind === "write";
    expect(await goBack(editor)).toBe(false);
    expect(editor.now.editing?.text).toBe("愿景");
    expect(errorBannerText(editor.now)).not.toBe("");

    device.store.failWhen = undefined;
    expect(await retrySave(editor)).toBe(true);
    expect([editor.now.editing, errorBannerText(editor.now)]).toEqual([null, ""]);
    // The restart shows that the retry reached the store, since a title held only in memory would
    // be gone.
    await device.restart();
    await device.actions.openDocument(device.sampleId);
    expect(device.topic("愿景")).toBeDefined();
  });

  test("while a task runs a second one is dropped", async () => {
    const { device, header } = await editSeedMap();
    // The gate holds the engine's answer, so the second press is sure to come while the first task
    // is still running.
    const gate = createGate();
    device.page.intercept = () => gate.opened.then(() => undefined);
    const adding = [header.onAddChild(), header.onAddChild()];
    gate.open();
    // Both calls must settle, also the dropped one, or this would wait for ever.
    await Promise.all(adding);
    expect(device.page.sent("addChild")).toHaveLength(1);
  });

  // Two ways to lose the edit from outside: its topic disappears, or the topic stays but may no
  // longer be changed.
  test.each([
    ["deletes the topic", (s: Screen) => s.device.actions.deleteNode(s.topic("目标").id)],
    ["takes the right to edit", (s: Screen) => s.loseRightToEdit()],
  ])("when a collaborator %s, the text is offered and the screen is free", async (_, interfere) => {
    const screen = await editSeedMap();
    const { editor } = screen;
    await screen.typeInto("目标", "写到一半");
    await interfere(screen);
    expect(editor.now.editing).toBeNull();
    // Restoring cannot succeed in either case, so the offer has to survive the attempt.
    await restoreInput(editor);
    expect(editor.now.recovery).toMatchObject({ text: "写到一半" });
    // No edit is open any more, so leaving is allowed, and the journal still keeps the text
    // afterwards.
    expect(await goBack(editor)).toBe(true);
    expect(screen.journal()).toMatchObject({ text: "写到一半" });
  });
});

describe("the forms", () => {
  test("a close request never drops changes; cancelling does", async () => {
    const screen = await editSeedMap();
    const { editor } = screen;
    await typeNote(screen, "目标", "草稿");
    // A close request is not a decision to discard: the sheet stays, a notice explains why, and
    // the journal keeps the draft.
    await requestSheetClose(editor);
    expect(editor.now.notice).toBe("修改尚未保存，请点击完成保存，或取消本次修改。");
    expect(screen.journal()).toMatchObject({ note: "草稿" });
    // Cancelling is that decision. It clears the sheet and the journal together, and the topic
    // never receives the note.
    await screen.sheetHeader.onCancel();
    expect([editor.now.sheet, screen.journal(), screen.topic("目标").note]).toEqual([
      null,
      null,
      undefined,
    ]);
  });

  // Each row is a step that would take the user away from the docked note. It runs twice, first
  // with the engine refusing the note and then with the refusal lifted.
  test.each([
    ["selecting another topic", (s: Screen) => s.view.onSelect(s.topic("计划"))],
    ["a topic's menu", (s: Screen) => s.view.onMore(s.topic("计划"))],
    ["the document's menu", (s: Screen) => s.header.onMore()],
    [
      "a group's detail",
      (s: Screen) => s.inspector.onOpenGroupDetail({ kind: "summary", id: "g" }),
    ],
    ["drawing a relation", (s: Screen) => s.inspector.onStartCanvasConnect(s.topic("目标").id)],
    ["adding a topic", (s: Screen) => s.header.onAddChild()],
  ])("%s commits the docked note first, and waits if that fails", async (_, goOn) => {
    const screen = await editSeedMap({ canDockInspector: true });
    await typeNote(screen, "目标", "别丢");
    screen.device.page.refuse("setNote", "引擎拒绝");
    await goOn(screen);
    // The notice carries the engine's message, and the sheet still holds the unsaved note.
    expect(screen.editor.now).toMatchObject({ notice: "引擎拒绝", sheet: { note: "别丢" } });

    // Clearing the intercept also lifts what refuse has set up, so the same step can now commit
    // the note.
    screen.device.page.intercept = undefined;
    await goOn(screen);
    expect(screen.topic("目标")).toMatchObject({ note: "别丢", noteFormat: "markdown" });
    expect(screen.journal()).toBeNull();
  });

  test("a docked inspector follows the selection, once its note is where it belongs", async () => {
    const screen = await editSeedMap({ canDockInspector: true });
    const { editor, device, topic } = screen;
    // Changes the query as the search field would, lets the editor settle, and returns the
    // selected title with the sheet, so that both can be checked as a pair.
    const find = async (findQuery: string) => {
      editor.set({ findOpen: true, findQuery });
      await device.settle();
      return [editor.now.selected?.title, editor.now.sheet];
    };
    await typeNote(screen, "目标", "草稿");
    // The note of 目标 is accepted, so selection and sheet move on together.
    expect(await find("分工")).toMatchObject(["分工", { title: "分工", note: "" }]);
    expect(topic("目标").note).toBe("草稿");

    device.page.refuse("setNote", "引擎拒绝");
    screen.inspector.onChangeNote("对策");
    // Here they part: the selection goes to 负责人, but the sheet stays on 分工 because its note 对策 was
    // refused.
    expect(await find("负责人")).toMatchObject(["负责人", { title: "分工", note: "对策" }]);
    device.page.intercept = undefined;
    // The retry saves the waiting note, and only then may the sheet catch up with the selection.
    await retrySave(editor);
    expect([topic("分工").note, editor.now.sheet]).toMatchObject(["对策", { title: "负责人" }]);

    // Deleting the selected topic moves the selection, and the sheet must not go on showing the
    // deleted one.
    await device.actions.deleteNode(topic("负责人").id);
    expect(editor.now.sheet).toMatchObject({ id: editor.now.selected?.id });
  });

  test("an unchanged sheet follows its topic, and a change of format keeps a newer note", async () => {
    const screen = await editSeedMap();
    const { editor, device } = screen;
    const { id } = screen.topic("目标");
    await screen.view.onOpenNote(screen.topic("目标"));
    // Nothing has been typed in the sheet, so it takes over the new note and its format.
    await device.actions.setNodeNote(id, "第一版", "plain");
    expect(editor.now.sheet).toMatchObject({ note: "第一版", noteFormat: "plain" });

    // Only the format is changed by hand. The note that arrives next is newer than the sheet's, so
    // done must save the format without putting 第一版 back.
    screen.inspector.onChangeNoteFormat("markdown");
    await device.actions.setNodeNote(id, "同事的第二版");
    await screen.sheetHeader.onDone();
    expect(screen.topic("目标")).toMatchObject({ note: "同事的第二版", noteFormat: "markdown" });
  });

  // The bar in the expected text marks the caret. An empty selection gets a sample formula, an end
  // of 9 in a text of two characters is cut to 2, and a block or line marker inside a line first
  // gets a line break.
  test.each([
    ["甲乙", 1, 1, "$", "wrap", "甲$x^2$|乙"],
    ["甲乙", 0, 9, "**", "wrap", "**甲乙**|"],
    ["甲乙", 1, 1, "", "block", "甲\n$$\nE = mc^2|\n$$\n乙"],
    ["甲\n", 2, 2, "- ", "line", "甲\n- |"],
    ["甲乙", 1, 2, "> ", "line", "甲\n> |乙"],
  ] as const)(
    "Markdown goes into %j at %i to %i: %j, %s",
    (text, start, end, marker, mode, expected) => {
      const { note, caret } = insertIntoNote(text, { start, end }, marker, mode);
      // Puts the bar in at the caret, so one comparison covers the text and the position.
      expect(`${note.slice(0, caret)}|${note.slice(caret)}`).toBe(expected);
    },
  );
});

describe("fields that save by themselves", () => {
  // Opens the field with its own save and types in it, but leaves it open. The returned function
  // closes it, so a test can choose what happens before that.
  function typeSpeakerNote({ editor, device, topic }: Screen, text: string) {
    const target = { kind: "speakerNote", id: topic("目标").id } as const;
    // The field needs to know only whether the save succeeded, so the result is reduced to its ok
    // flag.
    const save = async (typed: string) =>
      (await device.actions.setNodeStagePrivacy(target.id, "public", typed)).ok;
    const close = editor.fieldDrafts.open({ ...target, save });
    editor.fieldDrafts.type(target, text);
    return close;
  }

  test("when a collaborator deletes the topic, its note and its speaker note are offered", async () => {
    const screen = await editSeedMap();
    const { editor, device } = screen;
    await typeNote(screen, "目标", "备注");
    const closeField = typeSpeakerNote(screen, "讲稿");
    // The topic goes while its sheet and its speaker note field are both open, and the field
    // closes only afterwards. Neither order of events may lose a text.
    await device.actions.deleteNode(screen.topic("目标").id);
    closeField();
    await device.settle();
    // The offer gathers all that belonged to the topic, one under the other: its title, the note
    // from the sheet and the speaker note.
    expect([editor.now.sheet, offeredText(editor.now)]).toEqual([null, "目标\n备注\n讲稿"]);
    await restoreInput(editor);
    expect(editor.now.notice).toContain("原节点已不存在");
    await discardRecovery(editor);
    expect(editor.now.recovery).toBeNull();
  });

  test("their text is on the device while the application is away, although the engine hears nothing", async () => {
    const before = await editSeedMap();
    const { id } = before.topic("目标");
    // Start and end are the same topic, which makes a boundary around that topic alone.
    const range = { parentId: before.device.document.rootId, startNodeId: id, endNodeId: id };
    const { boundaryId = "" } = await succeeds(before.device.actions.createBoundary(range));
    await succeeds(before.device.actions.createRelation(id, before.topic("风险").id));
    const relationId = before.device.document.relations?.[0]?.id ?? "";
    // Each call gets a gate that nobody opens, so the engine never answers. The three texts below
    // can only survive through what the device itself keeps.
    before.device.page.intercept = () => createGate().opened;
    typeSpeakerNote(before, "讲稿");
    before.editor.fieldDrafts.type({ kind: "boundary", id: boundaryId }, "第一期");
    before.editor.fieldDrafts.type({ kind: "relation", id: relationId }, "牵制");

    const { editor } = await reopen(before);
    // The drafts are offered one at a time, beginning with the speaker note.
    expect(editor.now.recovery).toMatchObject({ id, text: "讲稿" });
    await restoreInput(editor);
    expect(editor.now.sheet).toMatchObject({ kind: "properties", id });

    // Saving the offered text straight into the document settles that draft, so the next restore
    // moves on to the boundary, and after that to the relation.
    await editor.actions.setNodeStagePrivacy(id, "public", "讲稿");
    await restoreInput(editor);
    expect(editor.now.selectedGroup).toEqual({ kind: "boundary", id: boundaryId });

    await editor.actions.updateBoundary(boundaryId, { title: "第一期" });
    await restoreInput(editor);
    expect(editor.now.relation).toMatchObject({ id: relationId });
    // Only the relation's draft is left among the fields by now.
    expect(editor.host.fields.getSnapshot().value).toMatchObject([{ text: "牵制" }]);
  });
});

describe("text typed while the next topic is made", () => {
  // The header's call is not awaited before the text is typed, so the text arrives while 愿景 is
  // still being committed and the sibling is not there yet.
  async function addSiblingTyping(screen: Screen, text: string, composing = false) {
    await screen.typeInto("目标", "愿景");
    const adding = screen.header.onAddSibling();
    changeTypeAhead(screen.editor, { text, composing });
    await adding;
  }

  test("reaches it once, and a composition keeps its field to the end", async () => {
    const screen = await editSeedMap();
    const { editor } = screen;
    await addSiblingTyping(screen, "你hao", true);
    // The new topic already shows the half-composed text, but the composition still belongs to the
    // field in which it began.
    expect([editor.now.editing?.text, isComposedElsewhere(editor.now)]).toEqual(["你hao", true]);
    changeTypeAhead(editor, { text: "你好", composing: false });
    expect([editor.now.editing?.text, isComposedElsewhere(editor.now)]).toEqual(["你好", false]);
    // The next field may have been typed in before the end of this one is reported.
    screen.view.setEditing((edit) => edit && { ...edit, text: "你好呀" });
    // The old field reports its end late and with the older text. This must not replace 你好呀, which
    // was typed in the new field meanwhile.
    leaveTypeAhead(editor, "你好");
    await screen.bars.onDone();
    expect(screen.topic("你好呀").parentId).toBe(screen.topic("愿景").parentId);
    expect([editor.now.recovery, editor.host.fields.getSnapshot().value]).toEqual([null, []]);
  });

  // The first is refused while the old title is committed, the second while the new topic is made.
  // Either way the typed text has no topic to go to.
  test.each(["setTitle", "addSibling"] as const)(
    "is offered when %s is refused",
    async (action) => {
      const screen = await editSeedMap();
      screen.device.page.refuse(action, "不行");
      await addSiblingTyping(screen, "你好");
      expect(screen.editor.now).toMatchObject({ notice: "不行", recovery: { text: "你好" } });

      screen.device.page.intercept = undefined;
      // Restoring makes the missing topic. After a refused setTitle the title 愿景 was still waiting
      // too, so both topics must exist in the end.
      await restoreInput(screen.editor);
      await screen.bars.onDone();
      expect(screen.topic("你好").parentId).toBe(screen.topic("愿景").parentId);
      expect(screen.editor.now.recovery).toBeNull();
    },
  );

  test("goes into the topic when only its write failed", async () => {
    const screen = await editSeedMap();
    const { editor, device } = screen;
    // Counted beforehand to show that the retry does not add a second topic.
    const count = device.document.nodes.length;
    // The engine still takes the command and only the store fails, so the topic exists although
    // its write did not succeed.
    device.store.failWhen = ({ kind }) => kind === "write";
    const adding = screen.header.onAddChild();
    changeTypeAhead(editor, { text: "你好" });
    await adding;
    device.store.failWhen = undefined;
    await retrySave(editor);
    expect([screen.topic("你好").title, device.document.nodes.length]).toEqual(["你好", count + 1]);
  });
});

describe("after the engine has failed", () => {
  // Three ways to go on after the crash. Each must answer true, which here means that the note was
  // saved by a new engine.
  test.each([
    ["done", (s: Screen) => s.sheetHeader.onDone()],
    ["the retry", (s: Screen) => retrySave(s.editor)],
    ["going back", (s: Screen) => goBack(s.editor)],
  ])("%s starts another, and saves the note", async (_, goOn) => {
    const screen = await editSeedMap();
    await typeNote(screen, "目标", "别丢");
    screen.device.page.crash();
    expect(await goOn(screen)).toBe(true);
    // A second start reads the document from the store again, so the note cannot come from the
    // editor's memory.
    await screen.device.restart();
    await screen.device.actions.openDocument(screen.device.sampleId);
    expect(screen.topic("目标").note).toBe("别丢");
  });

  test("a dialog's own button starts another too", async () => {
    const { editor, device, topic } = await editSeedMap();
    device.page.crash();
    // No retry comes first: the action behind the dialog has to bring the engine back by itself.
    await succeeds(editor.now.dialogActions.pasteOutlineText(topic("目标").id, "- 粘贴的"));
    expect(topic("粘贴的").parentId).toBe(topic("目标").id);
  });

  test.each(["restore", "open"] as const)(
    "when the next refuses to %s, the sheet and the screen can be left, and the note is kept",
    async (action) => {
      const screen = await editSeedMap();
      const { editor, device } = screen;
      await typeNote(screen, "目标", "别丢");
      device.page.crash();
      // A crash alone can be repaired, so the new engine is made to refuse as well, either while
      // restoring or while opening.
      device.page.refuse(action, "不行");
      expect([await screen.sheetHeader.onDone(), editor.now.notice]).toEqual([false, "不行"]);
      // With a working engine this request would keep the sheet open. Here nothing can save the
      // note, so the sheet closes and the note moves to the recovery offer.
      await requestSheetClose(editor);
      expect(editor.now).toMatchObject({ sheet: null, recovery: { note: "别丢" } });
      expect([await goBack(editor), device.model.document]).toEqual([true, null]);
      expect(screen.journal()).toMatchObject({ note: "别丢" });
    },
  );

  test("the back button leaves a title that no engine can take, and the text is kept", async () => {
    const screen = await editSeedMap();
    const { editor, device } = screen;
    await screen.typeInto("目标", "别丢");
    device.page.crash();
    device.page.refuse("restore");
    // The first press finds the edit and ends it, so it reports that it was used. The second finds
    // no layer left, and leaving is up to goBack.
    expect(closeLayerOnBack(editor)).toBe(true);
    await device.settle();
    expect(closeLayerOnBack(editor)).toBe(false);
    expect([await goBack(editor), device.model.document]).toEqual([true, null]);
    expect(screen.journal()).toMatchObject({ text: "别丢" });
  });

  test("the editor never stays over a map that the next one does not have open", async () => {
    const screen = await editSeedMap();
    const { editor, device } = screen;
    // With a message, the engine refuses to open the map from now on. Without one nothing is
    // changed, so an earlier refusal still holds.
    const retryWith = async (message?: string) => {
      if (message) device.page.refuse("open", message);
      await retrySave(editor);
      await device.settle();
    };
    await screen.typeInto("目标", "别丢");
    device.page.crash();
    await retryWith("暂时不行");
    // Once the refusal is lifted, the retry opens the map again and the typed title can still be
    // committed.
    device.page.intercept = undefined;
    await retryWith();
    await screen.bars.onDone();
    expect(screen.topic("别丢")).toBeDefined();

    device.page.crash();
    await retryWith("打不开");
    // The refusal of the line before is still in force. After this the document is closed and the
    // reason is kept, instead of an editor over a map that is not open.
    await retryWith();
    expect([device.model.document, editor.now.refusal]).toEqual([null, "打不开"]);
  });
});

describe("after the application was ended", () => {
  // Each row has a way to leave something unfinished and a way to read it back once it is saved.
  test.each([
    ["a title", (s: Screen) => s.typeInto("目标", "未完"), (s: Screen) => s.topic("未完").title],
    ["a note", (s: Screen) => typeNote(s, "目标", "未完"), (s: Screen) => s.topic("目标").note],
    [
      "the document's name",
      ({ editor }: Screen) => {
        openTitleSheet(editor);
        changeDocumentTitle(editor, "未完");
      },
      (s: Screen) => s.device.document.title,
    ],
  ])("%s is offered again, and nothing else can be typed over it", async (_, type, read) => {
    const before = await editSeedMap();
    await type(before);
    const screen = await reopen(before);
    // While a draft waits to be restored, neither editing another topic nor adding one may open a
    // field.
    await screen.view.onEdit(screen.topic("计划"));
    await screen.header.onAddChild();
    expect(screen.editor.now.editing).toBeNull();

    await restoreInput(screen.editor);
    // Both done buttons are pressed because the rows differ in where they restore to. The one that
    // has nothing open must do no harm.
    await screen.bars.onDone();
    await screen.sheetHeader.onDone();
    expect([read(screen), screen.journal(), screen.editor.now.recovery]).toEqual([
      "未完",
      null,
      null,
    ]);
  });

  test("a draft for a topic of another sheet is continued there", async () => {
    const before = await editSeedMap();
    for (const title of ["第二页", "第三页"]) await before.device.actions.createSheet(title);
    // Read after the sheets were made, so these are the ids of the sheet that is active when the
    // draft is typed.
    const { activeSheetId, rootId } = before.device.document;
    await before.header.onEditNode();
    before.view.setEditing((edit) => edit && { ...edit, text: "未完" });

    const { editor, device } = await reopen(before);
    // Moves away from the draft's sheet, so restoring has to switch back before it can edit there.
    await device.actions.selectSheet("sheet-1");
    await restoreInput(editor);
    expect(editor.now).toMatchObject({
      document: { activeSheetId },
      editing: { id: rootId, text: "未完" },
      notice: "",
    });
  });

  test("a draft that the document already has is dropped; one without a topic only on request", async () => {
    const first = await editSeedMap();
    await first.typeInto("目标", "愿景");
    // The document gets the same text by another way, so the draft has nothing to add and is
    // dropped on reopening.
    await first.device.actions.setNodeTitle(first.topic("目标").id, "愿景");
    const second = await reopen(first);
    expect([second.editor.now.recovery, second.journal()]).toEqual([null, null]);

    await second.typeInto("愿景", "无处可去");
    await second.device.actions.deleteNode(second.topic("愿景").id);
    // Another sheet is made active, because a draft whose topic is gone must not change sheets
    // when it is restored.
    await second.device.actions.createSheet();
    const { editor, journal } = await reopen(second);
    const { activeSheetId } = editor.now.document;
    await restoreInput(editor);
    expect(editor.now.notice).toBe("原节点已不存在。上次输入仍已保留，请先复制后再丢弃。");
    expect(editor.now.document.activeSheetId).toBe(activeSheetId);
    // Only this explicit request clears the offer and the journal.
    await discardRecovery(editor);
    expect([editor.now.recovery, journal()]).toEqual([null, null]);
  });
});
