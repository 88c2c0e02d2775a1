/*
 * Loads the engine page in a Playwright page and turns the messages it posts into promises.
 * Requests go in as evaluated script, and replies come back through the exposed `postToHost`,
 * which records them and resolves whoever waits under that event name or id. The hooks, scripts
 * and route are set up before `goto`, because the page needs them while it loads. The caller gets
 * the page only after it has posted "ready".
 */
import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import {
  ENGINE_PROTOCOL_VERSION,
  type EngineAction,
  type EnginePayload,
  type EngineReply,
} from "@velmora/format";
import { AGE_WEB_VIEW } from "./oldWebView";

export interface EnginePage {
  /** Every message that the page has posted, parsed. */
  messages: Record<string, unknown>[];
  /** Addresses that the page tried to load, and what it complained about. */
  disturbances: string[];
  request<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
  ): Promise<EngineReply<Action>>;
  /** Sends what the contract would not allow. */
  requestUnchecked(action: unknown, payload: unknown): Promise<EngineReply>;
}

const PAGE_ADDRESS = "https://engine.invalid/";

/** Loads the built engine page, under its own content policy, the way the oldest web view does. */
export async function openEnginePage(page: Page): Promise<EnginePage> {
  const messages: EnginePage["messages"] = [];
  const disturbances: string[] = [];
  const waiting = new Map<unknown, (reply: never) => void>();
  // The executor runs at once, so the waiter is registered before the script that causes the
  // answer is evaluated. Registered later, a quick answer would find nobody and the promise would
  // stay pending.
  const answerTo = <Reply>(key: string) =>
    new Promise<Reply>((resolve) => waiting.set(key, resolve));

  await page.exposeFunction("postToHost", (text: string) => {
    const message = JSON.parse(text);
    messages.push(message);
    // The event name wins over the id. A message that nobody waits for is only recorded in
    // `messages`.
    waiting.get(message.event ?? message.id)?.(message as never);
  });
  await page.addInitScript("window.ReactNativeWebView = { postMessage: (t) => postToHost(t) }");
  await page.addInitScript(AGE_WEB_VIEW);
  await page.route(PAGE_ADDRESS, (route) =>
    route.fulfill({ contentType: "text/html", body: readFileSync("dist/engine.html") }),
  );
  // The page's own address is the one request that is expected; whatever else it asks for counts
  // as a disturbance.
  page.on("request", (request) => {
    if (request.url() !== PAGE_ADDRESS) disturbances.push(request.url());
  });
  page.on("console", (message) => disturbances.push(message.text()));
  page.on("pageerror", (error) => disturbances.push(error.message));

  await page.goto(PAGE_ADDRESS);
  const ready = answerTo("ready");
  await page.evaluate("window.nativeEngineAnnounceReady()");
  await ready;

  let sequence = 0;
  async function send<Reply>(action: unknown, payload: unknown): Promise<Reply> {
    sequence += 1;
    // The number rises with each request, so replies that arrive out of order still reach their
    // own caller: "0:1", then "0:2".
    const request = { version: ENGINE_PROTOCOL_VERSION, id: `0:${sequence}`, action, payload };
    const reply = answerTo<Reply>(request.id);
    await page.evaluate(`window.nativeEngineRequest(${JSON.stringify(request)})`);
    return reply;
  }

  return { messages, disturbances, request: send, requestUnchecked: send };
}
