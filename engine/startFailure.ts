import type { EngineEvent } from "@velmora/format";

/** The page is built for this version of Chrome: see scripts/enginePage.mts. */
const LEAST_VERSION = 100;

function describeCause(): string {
  const version = Number(/Chrome\/(\d+)/.exec(navigator.userAgent)?.[1]);
  if (version < LEAST_VERSION) {
    return `系统 WebView 版本过低，请更新到 ${LEAST_VERSION} 或更高版本后重试。`;
  }
  // Some systems switch it off for safety, and then no retry helps.
  return typeof WebAssembly === "undefined"
    ? "系统已停用 WebView 的 WebAssembly，脑图无法打开。请在系统安全设置中允许后，重新启动应用。"
    : "文档引擎无法启动，请重试。";
}

/** Also runs in web views that are too old for the rest of the page. */
export function reportStartFailure(): void {
  const event: EngineEvent = { event: "error", message: `${describeCause()}本机原数据已保留。` };
  window.ReactNativeWebView.postMessage(JSON.stringify(event));
}
