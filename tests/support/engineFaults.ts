// Makes the engine page of the running application misbehave.
import type { Page } from "@playwright/test";

function engineFrame(page: Page) {
  const frame = page.frames()[1];
  if (!frame) throw new Error("The engine page is not loaded");
  return frame;
}

export async function failEngine(page: Page): Promise<void> {
  await engineFrame(page).evaluate(`ReactNativeWebView.postMessage('{"event":"error"}')`);
}

/** Holds back every request to this page, as a paused activity does. Returns what lets them through. */
export async function stallEngine(page: Page) {
  const frame = engineFrame(page);
  await frame.evaluate(`{
    const answer = nativeEngineRequest, held = [];
    nativeEngineRequest = (request) => held.push(request);
    window.held = held;
    window.resume = () => { nativeEngineRequest = answer; held.forEach(answer); };
  }`);
  return () => frame.evaluate("resume()");
}

/** What a stalled engine has been asked. */
export const heldActions = (page: Page) =>
  engineFrame(page).evaluate<string[]>("held.map(({ action }) => action)");

/** Every later page of the engine refuses to open a map. */
export async function refuseToOpen(page: Page, message: string): Promise<void> {
  await page.addInitScript(`{
    let answer;
    Object.defineProperty(window, "nativeEngineRequest", {
      set: (handler) => { answer = handler; },
      get: () => (request) => {
        if (request.action !== "open") return answer(request);
        const refusal = { id: request.id, ok: false, message: ${JSON.stringify(message)}, records: [] };
        ReactNativeWebView.postMessage(JSON.stringify({ ...refusal, document: null }));
      },
    });
  }`);
}
