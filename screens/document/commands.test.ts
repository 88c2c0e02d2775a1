/*
 * Runs the editor's commands against a seed map on a test device, without rendering any screen.
 * The view's handlers are called directly, and the results are read from editor.now, from the
 * device's document, or from the requests its page received. In the seed, the root 项目梳理 holds 目标,
 * 计划, 分工 and 风险, and 计划 holds 调研与设计, 开发与验证 and 发布上线. Work that is not awaited must settle before
 * it is checked, and view state must be flushed before the device restarts.
 */
import { siblingsOfParent } from "@velmora/geometry";
import type { ContentSearchResult, OpenDocumentOptions } from "@velmora/model";
import { resolveLayoutMetrics } from "@velmora/tokens";
import { describe, expect, test, vi } from "vitest";
import { succeeds } from "@/tests/support/device";
import { editSeedMap, openEditor } from "@/tests/support/editor";
import { createGate } from "@/tests/support/gate";
import { resolveChromeLayout } from "./chrome/layout";
import { initialPose, startOfMap } from "./commands/camera";
import { findCounter, openCrossSheetHit, stepFindMatch } from "./commands/find";
import { exitFocus, focusBranch, focusTrail } from "./commands/focus";
import { handleHardwareShortcut } from "./commands/keys";
import { closeLayerOnBack, closeLayerOnEscape } from "./commands/layers";
import { applyBatch } from "./commands/multiSelect";
import { batchActions } from "./menus/batchActions";
import type { Editor } from "./state/Editor";
import { openDialogsOf } from "./state/status";

/**
 * Sends one key without modifiers unless press adds some. The result tells whether the editor took
 * the key or left it to others.
 */
const key = (editor: Editor, name: string, press: { mod?: true; inKeyArea?: true } = {}) =>
  handleHardwareShortcut(editor, { key: name, mod: false, shift: false, alt: false, ...press });

describe("focus", () => {
  const pose = { scale: 2, x: -900, y: -700 };

  test("a branch opens fitted, and the whole sheet comes back where it was", async () => {
    const { editor, view, topic } = await editSeedMap();
    view.onViewportChange(pose, editor.now.document.activeSheetId);
    focusBranch(editor, topic("计划").id);
    // This is the pose to come back to. The camera move and the second focus below must both leave
    // it untouched.
    editor.set({ savedFullViewport: pose });
    // No initial pose means that the view fits the branch itself. The four nodes are 计划 and its
    // three children.
    expect(initialPose(editor)).toBeUndefined();
    expect(editor.now.focusedDocument.nodes).toHaveLength(4);

    view.onViewportChange({ scale: 1, x: 0, y: 0 }, editor.now.document.activeSheetId);
    focusBranch(editor, topic("发布上线").id);
    // The trail starts at the first topic below the root. The root is left out, since the whole
    // sheet has its own crumb.
    expect(focusTrail(editor.now).map(({ title }) => title)).toEqual(["计划", "发布上线"]);
    exitFocus(editor);
    expect(initialPose(editor)).toEqual(pose);
  });

  test("it ends with its topic, and when a topic outside is chosen", async () => {
    const { editor, view, topic, chooseFromMenu } = await editSeedMap();
    await chooseFromMenu("计划", "jor-focus-branch");
    // 负责人 lies outside 计划, so choosing it has to end the focus, or the selection would be on a
    // topic that is not shown.
    view.onSelectNodeById(topic("负责人").id);
    expect([editor.now.focusMode, editor.now.selected?.title]).toEqual([false, "负责人"]);

    await chooseFromMenu("计划", "jor-focus-branch");
    // This pose belongs to the focused branch. Once the branch is deleted, the focus falls back to
    // the sheet's root, and the pose must not be applied to the whole sheet.
    view.onViewportChange(pose, editor.now.document.activeSheetId);
    await chooseFromMenu("计划", "jor-delete-node");
    expect(editor.now.viewState.focusRootId).toBe(editor.now.document.rootId);
    expect(initialPose(editor)).toBeUndefined();
  });
});

test("a map opens again on the sheet that was last shown", async () => {
  const { device, stop } = await editSeedMap();
  // The root is read while the first sheet is active, so nodeId points into that sheet even after
  // another one is created.
  const { id, activeSheetId: first, rootId: nodeId } = device.document;
  await succeeds(device.actions.createSheet("备用"));
  const second = device.document.activeSheetId;
  stop();
  const { flush } = device.modules.storage.getOrCreateViewCell(id);
  // Writes the view state out before the restart. Otherwise the remembered sheet could still be
  // waiting in memory.
  await flush();

  await device.restart();
  const reopen = async (options?: OpenDocumentOptions) => {
    await succeeds(device.actions.closeDocument());
    await succeeds(device.actions.openDocument(id, options));
    return device.document.activeSheetId;
  };
  expect(await reopen()).toBe(second);
  // A requested topic outranks the remembered sheet, so the map opens where that topic lives. Once
  // the second sheet is deleted, the first is the one left to open.
  expect(await reopen({ nodeId })).toBe(first);
  await succeeds(device.actions.deleteSheet(second));
  expect(await reopen()).toBe(first);
});

test("a sheet comes back with its topic, which is shown unless the reader had moved on", async () => {
  const { device, editor, view, topic, stop } = await editSeedMap();
  const { id, activeSheetId: first } = device.document;
  const { id: riskId } = topic("风险");
  const pose = { scale: 1, x: 0, y: 0 };
  await view.onSelect(topic("风险"));
  // Selecting alone does not make the topic a starting point. That takes a report from the view
  // that names the topic together with its pose, as the next call does.
  expect(startOfMap(editor).initialSelectedId).not.toBe(riskId);
  view.onViewportChange(pose, first, riskId);
  await succeeds(device.actions.createSheet("备用"));
  // A new sheet starts with its own root selected, so 风险 has to be remembered with the first sheet
  // to come back later.
  expect(editor.now.selected?.id).toBe(device.document.rootId);
  stop();
  await device.modules.storage.getOrCreateViewCell(id).flush();

  await device.restart();
  await succeeds(device.actions.openDocument(id));
  // A fresh editor on the restarted device has nothing but the stored view state to go by.
  const later = await openEditor(device);
  const second = device.document.activeSheetId;
  await succeeds(device.actions.selectSheet(first));
  expect(later.editor.now.selected?.title).toBe("风险");
  expect(startOfMap(later.editor).initialSelectedId).toBe(riskId);

  // This report names no topic, which stands for a reader who has moved the camera away. The topic
  // is still selected on return, but initialSelectedId is null, so the camera is not drawn to it.
  later.view.onViewportChange(pose, first);
  await succeeds(device.actions.selectSheet(second));
  await succeeds(device.actions.selectSheet(first));
  expect(later.editor.now.selected?.id).toBe(riskId);
  expect(startOfMap(later.editor).initialSelectedId).toBeNull();
});

// These are identity checks with toBe: an equal copy would fail, because a view that compares by
// reference would take it for a change.
test("what a view is given keeps its identity through changes that do not concern it", async () => {
  const { editor, view, topic } = await editSeedMap();
  // Collapsing comes first, so that the set being compared is not just an empty one.
  await view.onToggleCollapse(topic("计划"));
  const { collapsedIds, focusedDocument } = editor.now;
  await view.onSelect(topic("目标"));
  view.onViewportChange({ scale: 2, x: 0, y: 0 }, editor.now.document.activeSheetId);
  expect(editor.now.collapsedIds).toBe(collapsedIds);
  expect(editor.now.focusedDocument).toBe(focusedDocument);
});

describe("find", () => {
  test("titles and notes match, hidden ones are revealed, and stepping wraps around", async () => {
    const { editor, view, topic } = await editSeedMap();
    // Hides 调研与设计, which the search then has to reveal. The spaces around the query must not count
    // as part of it.
    await view.onToggleCollapse(topic("计划"));
    editor.set({ findOpen: true, findQuery: " 计 " });
    const seen = () => `${editor.now.selected?.title} ${findCounter(editor.now)}`;
    const stepped = ([1, 1, -1] as const).map((step) => {
      stepFindMatch(editor, step);
      return seen();
    });
    // The first step reaches the last of three matches, the second wraps to 1/3, and the step back
    // wraps to 3/3. The root matches although its title lacks the character, so notes are searched
    // too.
    expect(stepped).toEqual(["调研与设计 3/3", "项目梳理 1/3", "调研与设计 3/3"]);
    expect(editor.now.collapsedIds.size).toBe(0);
    // Choosing another topic while the query stands brings both selection and counter to the first
    // match.
    await view.onSelect(topic("风险"));
    expect(seen()).toBe("项目梳理 1/3");
  });

  test("a hit on another sheet leads there, and an overtaken answer is ignored", async () => {
    const late = createGate();
    const screen = await editSeedMap({
      actions: {
        async searchLibraryContent(query): Promise<ContentSearchResult> {
          // Holds back the answer to the first query alone. The second query is answered at once,
          // so the answers arrive in reverse order.
          if (query === "目标") await late.opened;
          return screen.device.actions.searchLibraryContent(query);
        },
      },
    });
    const { editor, device } = screen;
    // Creating a sheet also activates it, which turns the seed's topics into hits on another
    // sheet.
    await device.actions.createSheet("第二页");
    editor.set({ findOpen: true, findQuery: "目标" });
    editor.set({ findQuery: "负责" });
    await device.settle();
    // The outdated answer arrives now, after the newer one has been stored, and must not replace
    // it.
    late.open();
    await device.settle();
    expect(editor.now.crossSheetHits.map(({ nodeTitle }) => nodeTitle)).toEqual(["负责人"]);
    for (const hit of editor.now.crossSheetHits) await openCrossSheetHit(editor, hit);
    expect(editor.now.selected?.title).toBe("负责人");
  });
});

describe("keys", () => {
  test("they do not reach a map that lies under someone else's sheet", async () => {
    const { editor } = await editSeedMap({ countOverlays: () => 1 });
    // An empty set still means that multi-select is on, so Escape would have a layer to close
    // here. It is refused because an overlay that is not the editor's own is counted on top.
    editor.set({ multiSelectIds: new Set() });
    expect([key(editor, "Tab"), key(editor, "Escape")]).toEqual([false, false]);
    // With the editor's own overlay open, Escape is taken and closes it, but Tab still does not
    // reach the map.
    editor.set({ overlay: { kind: "theme" } });
    expect([key(editor, "Tab"), key(editor, "Escape")]).toEqual([false, true]);
  });

  test.each([
    ["that cover the map", false, {}],
    ["beside the map, once a control there has the focus", true, { inKeyArea: true }],
  ] as const)("in the properties %s, they are for the controls", async (_, docked, place) => {
    const { editor, device, view, topic } = await editSeedMap({ canDockInspector: docked });
    await view.onOpenNote(topic("计划"));
    const { nodes } = device.document;
    // F2 is left out for the docked panel, because there it is taken even from inside the panel,
    // as the last check shows.
    for (const name of ["Tab", "Enter", " ", "Backspace", "Delete", ...(docked ? [] : ["F2"])]) {
      expect([name, key(editor, name, place)]).toEqual([name, false]);
    }
    if (!docked) for (const name of ["x", "d"]) key(editor, name, { mod: true });
    await device.settle();
    // Comparing the node list by reference shows that no key, the two shortcuts included, has
    // changed the document.
    expect(device.document.nodes).toBe(nodes);

    key(editor, "i", { mod: true, ...place });
    await device.settle();
    expect(editor.now.sheet).toBeNull();

    await view.onOpenNote(topic("计划"));
    // Delete is pressed outside the panel this time: beside a docked panel it acts on the map
    // again, while under a covering one it stays refused.
    expect([key(editor, "Delete"), key(editor, "F2", place)]).toEqual([docked, docked]);
  });

  /** Presses them all at once: "{Tab}ab" is Tab, A and B. */
  async function typeBlindly({ editor }: { editor: Editor }, keys: string) {
    // A name in braces fills the group; for a plain character the group is undefined and the
    // character itself is sent. Nothing is awaited between keys, so later ones arrive while
    // earlier steps are still under way.
    for (const [character, name] of keys.matchAll(/{(\w+)}|./g)) key(editor, name ?? character);
    // Waits until the editor is neither busy nor holding keys back. The direct call to check is
    // needed when that is already so, since no change might follow to trigger the subscription.
    await new Promise<void>((resolve) => {
      const check = () => editor.now.busy || editor.now.heldKeys.length > 0 || resolve();
      editor.subscribe(check);
      check();
    });
  }

  // In the first row, Tab adds a child, "ox" loses its x and gains a k, and Enter then adds the
  // sibling "a b". While a title is typed, Enter breaks the line and Tab adds nothing. A space on
  // a selected topic opens its title and the new text replaces it, so "a" becomes "ab". In the
  // last row, Delete removes the second topic.
  test.each([
    ["{Tab}ox{Backspace}k{Escape}{Enter}a b{Escape}", ["ok", "a b"]],
    ["{Tab}one{Enter}two{Tab}!{Escape}", ["one\ntwo!"]],
    ["{Tab}a{Escape} ab{Escape}", ["ab"]],
    ["{Tab}kept{Escape}{Enter}gone{Escape}{Delete}", ["kept"]],
  ])("%s, typed faster than anything is saved, adds %j", async (keys, added) => {
    const screen = await editSeedMap();
    const titles = () => {
      const { nodes, rootId } = screen.device.document;
      return siblingsOfParent(nodes, rootId).map(({ title }) => title);
    };
    const before = titles();
    await typeBlindly(screen, keys);
    // New topics come after the root's existing children, in the order in which they were typed.
    expect(titles()).toEqual([...before, ...added]);
  });

  test("keys that were meant for a failed step, and a key that stays down, do no harm", async () => {
    const screen = await editSeedMap();
    const { editor, device, view, topic } = screen;
    await view.onSelect(topic("负责人"));
    device.page.refuse("addChild", "引擎拒绝");
    // Everything after Tab was meant for the child that was refused. If those keys ran anyway,
    // Backspace could delete 负责人 and the space could open its title.
    await typeBlindly(screen, "{Tab}a{Backspace} b{Escape}");
    expect([editor.now.notice, editor.now.selected?.title]).toEqual(["引擎拒绝", "负责人"]);

    // One press followed by two repeats, as from a key held down. A single deletion may be sent,
    // or the topics selected next would go too.
    for (const repeat of [false, true, true]) {
      handleHardwareShortcut(editor, {
        key: "Delete",
        mod: false,
        shift: false,
        alt: false,
        repeat,
      });
    }
    await typeBlindly(screen, "");
    expect(device.page.sent("deleteNode")).toHaveLength(1);
  });

  // The same three layers close in opposite orders: back starts with multi-select, Escape with the
  // overlay.
  test.each([
    ["back", closeLayerOnBack, ["multiSelectIds", "findOpen", "overlay"]],
    ["escape", closeLayerOnEscape, ["overlay", "findOpen", "multiSelectIds"]],
  ] as const)("%s closes one layer at a time", async (_, close, order) => {
    const { editor } = await editSeedMap();
    editor.set({ overlay: { kind: "theme" }, findOpen: true, multiSelectIds: new Set() });
    for (const [index] of order.entries()) {
      // At index 0 all three layers are open, at index 1 the last two, so each call must close
      // exactly the next one in order. With nothing left, close returns false and the press is
      // free for others.
      expect(order.filter((layer) => editor.now[layer])).toEqual(order.slice(index));
      expect(close(editor)).toBe(true);
    }
    expect(close(editor)).toBe(false);
  });

  test("the account sheet over a talk closes alone", async () => {
    const { editor, device } = await editSeedMap();
    const { stage } = await succeeds(device.actions.openOrCreateStage());
    const dismiss = vi.fn();
    editor.refs.stage.current = { dismiss, hasOpenSheet: () => false };
    for (const close of [closeLayerOnBack, closeLayerOnEscape]) {
      editor.set({ stage, overlay: { kind: "account" } });
      close(editor);
      expect(editor.now.overlay).toBeNull();
      expect(dismiss).not.toHaveBeenCalled();
    }
    // The account sheet is gone by now and the stage is still set, so the same key reaches the
    // talk.
    closeLayerOnEscape(editor);
    expect(dismiss).toHaveBeenCalledOnce();
  });

  test("escape closes a menu before the find bar that it covers", async () => {
    const { editor, view, topic } = await editSeedMap();
    editor.set({ findOpen: true });
    // Opens the topic's menu over the find bar, so two layers are open and a single Escape must
    // leave the lower one.
    await view.onMore(topic("计划"));
    closeLayerOnEscape(editor);
    expect(editor.now).toMatchObject({ sheet: null, findOpen: true });
  });
});

describe("menus", () => {
  test("the root offers nothing that needs a parent", async () => {
    const { view, topic, menuEntries } = await editSeedMap();
    await view.onMore(topic("项目梳理"));
    // The full list is compared, so an entry for siblings, moving, cutting or deleting would fail
    // the test if it appeared on the root.
    expect(
      menuEntries()
        .map(({ label }) => label)
        .join(" "),
    ).toBe(
      "编辑节点文本 添加子节点 AI 扩展与整理… 拍照 / 选图补子分支… 编辑备注与属性 折叠分支 多选批量操作 复制分支 从大纲文本粘贴子节点",
    );
  });

  // 开发与验证 starts between its two siblings. Indenting puts it under 调研与设计, the sibling before it,
  // and outdenting puts it right behind 计划, its former parent.
  test.each([
    ["jor-node-move-up", "计划: 开发与验证 调研与设计 发布上线"],
    ["jor-node-move-down", "计划: 调研与设计 发布上线 开发与验证"],
    ["jor-node-indent", "调研与设计: 开发与验证"],
    ["jor-node-outdent", "项目梳理: 目标 计划 开发与验证 分工 风险"],
    ["jor-node-cut-subtree", "计划: 调研与设计 发布上线"],
  ])("%s leaves %s", async (chip, expected) => {
    const { device, topic, chooseFromMenu } = await editSeedMap();
    await chooseFromMenu("开发与验证", chip);
    // The part before the colon names the parent whose children are read back, which is a
    // different topic for indent and outdent.
    const [parent = ""] = expected.split(":");
    const children = siblingsOfParent(device.document.nodes, topic(parent).id);
    expect(`${parent}: ${children.map(({ title }) => title).join(" ")}`).toBe(expected);
  });

  test("a topic that is deleted while several are chosen is no longer one of them", async () => {
    const { editor, device, view, topic, chooseFromMenu } = await editSeedMap();
    await chooseFromMenu("目标", "jor-menu-multi-select");
    for (const title of ["计划", "分工"]) view.onToggleMultiSelect(topic(title));
    // The ids are taken before the deletion. The topic whose menu started the selection counts as
    // chosen, so 目标 is kept along with 分工.
    const kept = [topic("目标").id, topic("分工").id];
    await device.actions.deleteNode(topic("计划").id);
    await device.settle();
    expect([...(editor.now.multiSelectIds ?? [])]).toEqual(kept);
  });

  test("a group is made once, opened again, and removed from anywhere inside", async () => {
    const { editor, device, view, topic, chooseFromMenu } = await editSeedMap();
    await chooseFromMenu("目标", "jor-menu-multi-select");
    view.onToggleMultiSelect(topic("分工"));
    batchActions(editor)
      .find(({ id }) => id === "jor-batch-boundary")
      ?.onPress();
    // The action's onPress returns before its work is done, so the result is read after settling.
    await device.settle();
    expect(editor.now).toMatchObject({ multiSelectIds: null, selectedGroup: { kind: "boundary" } });

    await chooseFromMenu("风险", "jor-menu-add-summary");
    // The second request for the same topic must open the existing summary, and the single summary
    // at the end proves that no other was made.
    await chooseFromMenu("风险", "jor-menu-add-summary");
    // 发布上线 was never chosen itself. It lies under 计划, between the two chosen topics, and its menu
    // can still remove the group around it.
    await chooseFromMenu("发布上线", "jor-menu-remove-boundary");
    expect(device.document.groups).toMatchObject({
      boundaries: [],
      summaries: [{ title: "概要" }],
    });
  });

  test("a topic's menu closes when a collaborator deletes the topic", async () => {
    const { editor, device, view, topic } = await editSeedMap();
    await view.onMore(topic("目标"));
    await device.actions.deleteNode(topic("目标").id);
    // The deletion bypasses the editor's menu and reaches it as a document change, which has to
    // close a menu whose topic is gone.
    await device.settle();
    expect(editor.now.sheet).toBeNull();
  });

  test("an open relation is shown as collaborators change it, and closes when they delete it", async () => {
    const { editor, device, view, topic } = await editSeedMap();
    const [from, to] = [topic("目标").id, topic("风险").id];
    await device.actions.createRelation(from, to);
    const [relation] = device.document.relations ?? [];
    if (relation) view.onRelationPress(relation);
    await device.actions.reverseRelation(relation?.id ?? "");
    // The open relation is read from the current document, so its ends are swapped without opening
    // it again.
    expect(editor.now.relation).toMatchObject({ from: to, to: from });
    await device.actions.deleteRelation(relation?.id ?? "");
    expect(openDialogsOf(editor.now)).toBe(0);
    // Undo brings the relation back, but its dialog must not reappear with it.
    await device.actions.undo();
    expect(openDialogsOf(editor.now)).toBe(0);
  });

  test("once the document is read-only, nothing that was under way can change it", async () => {
    const screen = await editSeedMap();
    const { editor, device, view, topic } = screen;
    await screen.chooseFromMenu("目标", "jor-menu-multi-select");
    view.onToggleMultiSelect(topic("计划"));
    editor.set({ connectingFromId: topic("目标").id });
    // The right to edit is lost while topics are chosen and a relation is half drawn, so both are
    // open to being finished afterwards.
    screen.loseRightToEdit();
    // Taken after the setup, so that the final count covers only what the attempts below send.
    const requests = device.page.requests.length;

    expect(batchActions(editor).filter(({ disabled }) => !disabled)).toEqual([]);
    await view.onCompleteConnect(topic("风险").id);
    await applyBatch(editor, { kind: "delete" });
    expect(await editor.actions.createSheet()).toMatchObject({ ok: false });
    for (const name of ["Tab", "Enter", "Delete"]) key(editor, name);
    await view.onMore(topic("目标"));
    // What remains is reading, folding and focusing, none of which changes the document.
    expect(screen.menuEntries().map(({ label }) => label)).toEqual([
      "查看备注与属性",
      "折叠分支",
      "聚焦此分支",
    ]);
    await device.settle();
    expect(device.page.requests).toHaveLength(requests);
  });
});

test("an open presenter follows the map's content, and collaborators the selection", async () => {
  const reportActiveNode = vi.fn();
  const { editor, device, header, view, topic, stop } = await editSeedMap({
    actions: { reportActiveNode },
  });
  await view.onSelect(topic("目标"));
  await header.onOpenStage();
  await device.settle();
  const opened = editor.now.stage;
  await device.actions.setNodeStyle(topic("目标").id, { fontWeight: "bold" });
  await device.settle();
  // A change of style is not part of the talk's content, so the stage stays the same object, while
  // the new title below must show up in it.
  expect(editor.now.stage).toBe(opened);
  await device.actions.setNodeTitle(topic("目标").id, "愿景");
  await device.settle();
  expect(JSON.stringify(editor.now.stage)).toContain("愿景");

  stop();
  // The selection is reported as the root at first, then the chosen topic, then null on stopping.
  // Styling and renaming add no report, and the topic keeps its id under its new title.
  expect(reportActiveNode.mock.calls.flat()).toEqual([
    device.document.rootId,
    topic("愿景").id,
    null,
  ]);
});

test("the clearances follow what the chrome shows", async () => {
  const { editor, view, topic, typeInto, bars } = await editSeedMap({ canDockInspector: true });
  // No sizes are passed, so each element counts with its least room and the sums can be worked out
  // by hand. With zero insets, the bottom edge is 10.
  const clearancesAt = (width: number, keyboardShown = false) => {
    const insets = { top: 0, right: 0, bottom: 0, left: 0 };
    const metrics = resolveLayoutMetrics(width, 800);
    const window = { metrics, insets, keyboardInset: 0, keyboardShown, compact: keyboardShown };
    const { topClearance, bottomClearance, rightClearance } = resolveChromeLayout(
      editor.now,
      window,
    ).clearances;
    return [topClearance, bottomClearance, rightClearance];
  };
  focusBranch(editor, topic("计划").id);
  editor.set({ findOpen: true });
  // Top: 6 + 56 for the header + 52 for the find bar + 50 for the trail = 164. Bottom: 10 + 62 for
  // the toolbar = 72.
  expect(clearancesAt(390)).toEqual([164, 72, 0]);
  await typeInto("计划", "计划");
  // Typing hides the find bar and the compact window shrinks the rest: 4 + 48 + 50 = 102 at the
  // top, and 4 + 56 for the editing bar = 60 above the keyboard.
  expect(clearancesAt(390, true)).toEqual([102, 60, 0]);
  await bars.onDone();
  await view.onOpenNote(topic("计划"));
  // On a wide window the viewport controls take 54 over the edge of 10, giving 64. The right side
  // is the docked inspector's width plus 12 and the edge of 12, together 360.
  expect(clearancesAt(960)).toEqual([164, 64, 360]);
});
