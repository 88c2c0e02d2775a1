import type { EngineEvent } from "@velmora/format";

/** The page is built for this version of Chrome: see scripts/enginePage.mts. */
const LEAST_VERSION = 100;

/** Also runs in web views that are too old for the rest of the page. */
export function reportStartFailure(): void {
  const version = Number(/Chrome\/(\d+)/.exec(navigator.userAgent)?.[1]);
  const message =
    version < LEAST_VERSION
      ? `系统 WebView 版本过低，请更新到 ${LEAST_VERSION} 或更高版本后重试。本机原数据已保留。`
      : "文档引擎无法启动，请重试。本机原数据已保留。";
  const event: EngineEvent = { event: "error", message };
  window.ReactNativeWebView.postMessage(JSON.stringify(event));
}
