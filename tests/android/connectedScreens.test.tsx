// The screens and sheets that need a service or another application, through the real root.
import { afterEach, beforeEach, expect, test } from "@jest/globals";
import { cleanup, fireEvent, screen, waitFor } from "@testing-library/react-native";
import { BUILD_SETTINGS } from "@velmora/platform/buildSettings";
import { File } from "expo-file-system";
import type { CloudService } from "../service/service";
import { RELEASE } from "../support/updateManifest";
import { loadOutsideSandbox, node, requireOutsideSandbox } from "./support/outsideSandbox";
import { phone } from "./support/phone";
import {
  emit,
  fill,
  find,
  gone,
  openSeed,
  press,
  startApp,
  visit,
  willChoosePhoto,
} from "./support/user";

/**
 * The service runs on Node's own modules, so it is loaded outside the Jest sandbox; the import
 * type only gives it its types.
 */
const { startCloudService, TEST_PASSWORD } = loadOutsideSandbox<
  typeof import("../service/service")
>("tests/service/service.ts");
// It takes headers in a third argument, as React Native's does.
const { WebSocket }: typeof import("ws") = requireOutsideSandbox("ws");

let service: CloudService;

beforeEach(async () => {
  service = await startCloudService();
  service.state.ai.readsUntilDelivery = 0;
  // Just the update manifest is answered from a fixture. Other addresses go to Node's real fetch,
  // which is how the application reaches the service started for this test.
  const fetch: typeof node.fetch = async (url, request) =>
    url === BUILD_SETTINGS.updateManifestUrl
      ? node.Response.json(RELEASE)
      : node.fetch(url, request);
  // The globals are replaced before a test starts the application, so its first requests already
  // go through them.
  Object.assign(globalThis, { fetch, WebSocket });
});

afterEach(async () => {
  // The screens are unmounted while the service is still up, so that they do not lose their
  // connection in the middle of a test's end.
  await cleanup();
  await service.close();
});

/**
 * The service address has to be saved before the login, because each test has a service of its own
 * and the credentials are known to that one. Returns the account, whose token lets a test act as a
 * second device, once the dialog has closed.
 */
async function startSignedIn() {
  const account = service.signIn("lin@example.com");
  await startApp();
  await press("library-account-btn", "cloud-tab-server");
  await fill({ "cloud-api-base-input": service.base });
  await press("cloud-save-api-base");
  await screen.findByText("服务地址已保存。");
  await press("cloud-tab-login");
  await fill({ "cloud-email-input": account.email, "cloud-password-input": TEST_PASSWORD });
  await press("cloud-submit");
  await gone("cloud-account-modal");
  return account;
}

/** Another device of the account opens the map that this one has open. */
async function joinAsCollaborator(token: string) {
  const [lastHello, presence] = await waitFor(() => {
    // Takes the latest HELLO and PRESENCE that the service received from the application. at(-1)
    // gives undefined for a frame not sent yet, which fails the expectation and makes waitFor try
    // again.
    const frames = ["IN HELLO", "IN PRESENCE"].map((line) => service.traffic.sent(line).at(-1));
    expect(frames).not.toContain(undefined);
    return frames;
  });
  const socket = new WebSocket(`${service.base.replace("http", "ws")}/v0/sync`, {
    headers: { authorization: `Bearer ${token}` },
  });
  // Replays a frame of the application under another session id. Without the change both
  // connections would carry the same session, and nobody else would be present.
  const repeat = (frame: unknown) =>
    socket.send(JSON.stringify({ ...Object(frame), sessionId: "other-device" }));
  socket.once("open", () => repeat(lastHello?.body));
  // The presence waits for the service's first message, so it is not sent before the hello has
  // been answered.
  socket.once("message", () => repeat(presence?.body));
}

test("the account, the update, sharing and those present", async () => {
  const { token } = await startSignedIn();
  // Nothing in the key-value database may hold a token with a value. The pattern wants a character
  // other than a quote after the opening quote, so "token":"" passes and "token":"x" fails.
  expect([...phone.database.entries.values()].join()).not.toMatch(/"token":"[^"]/);
  await press("home-update-open");
  await visit("update-modal");
  await press("library-account-btn");
  await find(/cloud-session-item/);
  await visit("cloud-account-modal", "cloud-toggle-pwd", "cloud-toggle-closure", "cloud-logout");

  await press("new");
  // This has to follow the opening of a map, since it repeats frames that the application sends
  // for one.
  await joinAsCollaborator(token);
  await press("collab-presence-bar");
  await visit("collab-presence-sheet");
  await press("more", "doc-export", "export-mode-share", "create-share-link");
  await find("member-invite-email-input");
  await visit("export-share-modal", /share-revoke/);
});

test("the AI sheets and the photo screen", async () => {
  await startSignedIn();
  await press("ai-new");
  await fill({ "ai-topic-input": "发布计划" });
  await press("ai-start-mindmap", "ai-quote-confirm");
  await visit("ai-create-modal", "ai-dismiss-draft", "ai-tab-jobs");

  await openSeed();
  await press("more", "doc-ai", "ai-start-branch", "ai-branch-quote-confirm");
  await visit("ai-branch-modal", /ai-branch-group/);
  await press("more", "doc-ai-stage");
  await visit("ai-create-modal");

  await willChoosePhoto();
  await press("node-more", "menu-ai-photo-branch", /photo-stage-capture-btn/);
  await find(/photo-staged-card/);
  await press(/photo-stage-options-toggle/, /photo-stage-generate-btn/);
  // This button is found by its text rather than by a test id, so a change of the wording breaks
  // the step.
  await fireEvent.press(await screen.findByText(/点并开始生成/));
  await press(/photo-review-mode-map/, /photo-review-mode-outline/, /photo-review-toggle-edit/);
  await press(/photo-review-apply-btn/);
  await gone("photo-mindmap-modal");
});

test("a cast, its audience and its remote", async () => {
  await startSignedIn();
  await openSeed();
  await press("more", "doc-stage", "stage-live-btn", "stage-live-start", "stage-live-arm-remote");
  // The link is the text of the element; its children are joined because a text may be made of
  // several pieces.
  const linkTo = async (role: string) => (await find(`stage-live-${role}-link`)).children.join("");
  // Both links are read while the live sheet shows them, as the test leaves it before using
  // either.
  const [audience, remote] = [await linkTo("audience"), await linkTo("remote")];
  await press("stage-live-new-vote-toggle");
  await fill({ "stage-vote-prompt-input": "先做哪个？", "stage-vote-options-input": "甲\n乙" });
  await visit("stage-live-sheet", "stage-vote-submit");

  // The same device now plays the audience, and later the remote, by receiving each link as if
  // another application had opened it.
  await emit("url", { url: audience });
  await press("stage-audience-interact");
  await visit("stage-audience-interact-sheet", /stage-audience-vote/);
  await visit("stage-audience-follow-toggle");
  await emit("url", { url: remote });
  await visit("stage-remote-current", "stage-remote-blackout");
  await visit("stage-modal", "stage-presenter-unblackout");
});

test("what other applications hand over", async () => {
  await startApp();
  await press("library-settings-btn", "settings-tab-storage", "settings-backup-encrypted-toggle");
  const password = "一句很长的备份口令 123456";
  await fill({
    "settings-backup-export-password": password,
    "settings-backup-export-confirm": password,
  });
  await press("settings-backup-export-encrypted");
  // The press returns before the encrypted file has reached the share sheet, so the test waits for
  // exactly one shared file.
  await waitFor(() => expect(phone.sharedOut).toHaveLength(1));
  await visit("settings-modal");

  const address = "content://downloads/document/7";
  // The backup is copied to a content address, as another application would offer it. The address
  // of the shared file itself would not do: the file bridge refuses to read back what it wrote for
  // sharing.
  const handed = new File(address);
  handed.create({ intermediates: true });
  await handed.write(await new File(phone.sharedOut[0] ?? "").text());
  // The queue is filled before the event, because the URL only says that something was shared and
  // does not carry the address.
  phone.sharedIn.push({ value: address });
  await emit("url", { url: "tessun://expo-sharing" });
  // The decrypt panel shows that the file was recognised as an encrypted backup; the test does not
  // go on to restore it.
  await visit("settings-backup-decrypt-panel");
});
