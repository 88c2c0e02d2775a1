import { useEffectEvent, useImperativeHandle, useLayoutEffect, useMemo, useRef } from "react";
import type { EngineWebViewProps } from "./EngineWebView";

// Stands in for the two things a web view gives its page: the message channel, and running the
// host's scripts. The page's policy allows inline script elements but no eval.
const WEB_VIEW_SHIM = `<script>
window.ReactNativeWebView = { postMessage: (text) => parent.postMessage(text, "*") };
addEventListener("message", ({ source, data }) => {
  if (source !== parent) return;
  const script = document.createElement("script");
  script.textContent = data;
  document.head.appendChild(script).remove();
});
</script>`;

export function EngineWebView({ ref, html, onMessage, onLoadEnd }: EngineWebViewProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const page = useMemo(() => html.replace("</head>", `${WEB_VIEW_SHIM}</head>`), [html]);

  // A sandboxed frame has an opaque origin, which only "*" addresses; each side checks the sender.
  useImperativeHandle(
    ref,
    () => ({
      injectJavaScript: (script) => frame.current?.contentWindow?.postMessage(script, "*"),
    }),
    [],
  );

  const receive = useEffectEvent(({ source, data }: MessageEvent<unknown>) => {
    if (source === frame.current?.contentWindow && typeof data === "string") onMessage(data);
  });
  useLayoutEffect(() => {
    const listener = (event: MessageEvent<unknown>) => receive(event);
    addEventListener("message", listener);
    return () => removeEventListener("message", listener);
  }, []);

  return (
    <iframe
      ref={frame}
      title="文档引擎"
      sandbox="allow-scripts"
      srcDoc={page}
      onLoad={onLoadEnd}
      tabIndex={-1}
      width={1}
      height={1}
    />
  );
}
