/*
 * Seeds a library, then replays one fixed series of edits on a device whose store fails at a
 * chosen operation n, for n = 1, 2, 3 and so on. A step that reports success earns the check that
 * belongs to it. After a restart both the seeded library and the earned checks must hold. The
 * rounds end with the first one that needed fewer than n store operations.
 */
import { expect, test } from "vitest";
import { Device, startDevice, succeeds } from "@/tests/support/device";

// Large enough to be stored in chunks.
const PHOTO = Buffer.alloc(400_000, "photo");
const PHOTO_URI = `data:image/png;base64,${PHOTO.toString("base64")}`;

/** A library worth protecting: a trashed map, and one with an image, a pin and a collection. */
async function seedLibrary() {
  const device = await startDevice();
  const { actions } = device;
  const trashedId = await device.createMap("旧稿");
  await succeeds(actions.deleteDocument(trashedId));
  const id = await device.createMap("计划", ["设计", "开发"]);
  const [design, build] = [device.topic("设计").id, device.topic("开发").id];
  device.modules.files.deviceFiles.willPick("照片.png", PHOTO);
  await succeeds(actions.attachNodeImage(design));
  const { collectionId } = await succeeds(actions.createCollection("工作"));
  await succeeds(actions.assignDocumentCollection(id, collectionId));
  await succeeds(actions.toggleDocumentPin(id));
  await device.settle();
  const { sampleId, store } = device;
  // The entries are copied, so keys added to or removed from the device's own store later do not
  // reach them. Each round refills its store from this copy.
  return { entries: new Map(store.entries), id, design, build, collectionId, trashedId, sampleId };
}

type Library = Awaited<ReturnType<typeof seedLibrary>>;

/** Edits like a user who presses "retry" after a failure. Returns the checks that this has earned. */
async function tellStory(device: Device, { id, design, build, sampleId }: Library) {
  // Returns a function, so that the file is queued for the picker just before its own step runs
  // and not while the table is built.
  const attach = (content: Buffer | string) => () => {
    device.modules.files.deviceFiles.willPick("照片.png", content);
    return device.actions.attachNodeImage(build);
  };
  const node = (nodeId: string) => device.document.nodes.find((topic) => topic.id === nodeId);
  const shownImages = () => node(build)?.assetIds?.map((id) => device.model.assetDataUris?.[id]);
  const steps: [() => Promise<{ ok: boolean }>, (() => void)?][] = [
    [() => device.actions.openDocument(id)],
    [
      () => device.actions.setNodeTitle(design, "产品设计"),
      () => expect(node(design)?.title).toBe("产品设计"),
    ],
    [attach(PHOTO), () => expect(shownImages()).toContain(PHOTO_URI)],
    [
      attach("logo"),
      () => expect(shownImages()).toContain(`data:image/png;base64,${btoa("logo")}`),
    ],
    [() => device.actions.createCollection("生活")],
    [
      () => device.actions.quickCapture("买牛奶"),
      () => expect(device.model.entries.flatMap(({ branches }) => branches)).toContain("买牛奶"),
    ],
    [() => device.actions.deleteDocument(sampleId)],
    [
      () => device.actions.purgeTrashDocument(sampleId),
      () => expect(device.model.entries.map((entry) => entry.id)).not.toContain(sampleId),
    ],
  ];

  const earned: (() => void)[] = [];
  for (const [step, check] of steps) {
    const { libraryPhase, saveState } = device.model;
    if (libraryPhase === "error" || saveState === "error") await device.actions.retry();
    await device.settle();
    // A failed step earns nothing. The check is only kept here and runs after the restart, reading
    // the device as it is by then.
    if ((await step()).ok && check) earned.push(check);
  }
  await device.settle();
  return earned;
}

async function expectIntact(device: Device, { id, design, collectionId, trashedId }: Library) {
  expect(device.model.libraryPhase).toBe("ready");
  expect(device.model.localTrash).toHaveProperty(trashedId);
  expect(device.model.libraryShelf.documents[id]).toMatchObject({
    collectionId,
    pinnedAt: expect.any(String),
  });
  expect(device.model.libraryShelf.collections.map(({ name }) => name)).toContain("工作");
  for (const entry of device.model.entries) await succeeds(device.actions.openDocument(entry.id));

  // The loop above may have ended on another map. The lines below and the earned checks read the
  // open document, so the seeded map must be opened last.
  await succeeds(device.actions.openDocument(id));
  await device.settle();
  const { assets, nodes } = device.document;
  const { assetDataUris = {} } = device.model;
  expect(assets.filter((asset) => !assetDataUris[asset.id])).toEqual([]);
  const [photoId = ""] = nodes.find((node) => node.id === design)?.assetIds ?? [];
  // Compared to a boolean, so a mismatch does not print two strings of more than 530,000
  // characters.
  expect(assetDataUris[photoId] === PHOTO_URI).toBe(true);
}

// With n = 3 the first rule is true at a count of 3 alone, the second at 3 and at every higher
// count.
test.each([
  ["once", (count: number, n: number) => count === n],
  ["for good", (count: number, n: number) => count >= n],
])(
  "whichever store operation fails %s, nothing acknowledged is lost and nothing is damaged",
  { timeout: 600_000 },
  async (_, fails) => {
    const library = await seedLibrary();
    const device = new Device();
    for (let n = 1, failed = true; failed; n++) {
      device.stop();
      const { store } = device;
      store.entries.clear();
      for (const [key, value] of library.entries) store.entries.set(key, value);
      store.failWhen = () => fails(store.operations.length, n);

      await device.start();
      const earned = await tellStory(device, library);
      // Counted before the restart, so that only the start and the story decide whether this round
      // reached operation n.
      failed = store.operations.length >= n;
      await device.restart();

      await expectIntact(device, library);
      for (const check of earned) check();
      // Without a failure all five steps that have a check must succeed. Otherwise a story whose
      // steps never work would pass with nothing checked.
      if (!failed) expect(earned).toHaveLength(5);
    }
  },
);
