import { useEffectEvent, useImperativeHandle, useLayoutEffect, useMemo, useRef } from "react";
import type { EngineWebViewProps } from "./EngineWebView";

// Stands in for the two things a web view gives its page: the message channel, and running the
// host's scripts. The page's policy allows inline script elements but no eval. Megabytes cross to
// another process several times faster through a port than from window to window.
const WEB_VIEW_SHIM = `<script>{
  const { port1: host, port2: page } = new MessageChannel();
  window.ReactNativeWebView = { postMessage: (text) => host.postMessage(text) };
  host.onmessage = ({ data }) => {
    const script = document.createElement("script");
    script.textContent = data;
    document.head.appendChild(script).remove();
  };
  addEventListener("load", () => parent.postMessage("loaded", "*", [page]));
}</script>`;

export function EngineWebView({ ref, html, onMessage, onLoadEnd }: EngineWebViewProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const port = useRef<MessagePort>(undefined);
  const page = useMemo(() => html.replace("</head>", `${WEB_VIEW_SHIM}</head>`), [html]);

  useImperativeHandle(
    ref,
    () => ({ injectJavaScript: (script) => port.current?.postMessage(script) }),
    [],
  );

  const receive = useEffectEvent(onMessage);
  const connect = useEffectEvent(({ source, ports }: MessageEvent<unknown>) => {
    if (source !== frame.current?.contentWindow || !ports[0]) return;
    port.current = ports[0];
    port.current.onmessage = ({ data }: MessageEvent<string>) => receive(data);
    onLoadEnd();
  });
  useLayoutEffect(() => {
    const listener = (event: MessageEvent<unknown>) => connect(event);
    addEventListener("message", listener);
    return () => removeEventListener("message", listener);
  }, []);

  return (
    <iframe
      ref={frame}
      title="文档引擎"
      sandbox="allow-scripts"
      srcDoc={page}
      tabIndex={-1}
      width={1}
      height={1}
    />
  );
}
