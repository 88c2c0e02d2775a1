/*
 * Shows one page and joins it to its host: scripts go in through the handle on `ref`, and texts
 * come out through `onMessage`. Navigation is held to the page's own address and the blank page.
 */
import { type Ref, useImperativeHandle, useMemo, useRef } from "react";
import { WebView } from "react-native-webview";

export interface EngineWebViewHandle {
  injectJavaScript(script: string): void;
}

export interface EngineWebViewProps {
  ref: Ref<EngineWebViewHandle>;
  html: string;
  /**
   * Must be absolute, since `new URL` throws otherwise, and spelled as the web view reports it,
   * final slash included, because requests are compared with it exactly.
   */
  baseUrl: string;
  onMessage(text: string): void;
  /**
   * On native platforms this follows a failed load too, so it does not prove that the page runs.
   */
  onLoadEnd(): void;
  /** The page failed to load, or its process ended; the latter comes without a description. */
  onFailure(description?: string): void;
}

/** A web view that runs one page given as text, and can reach nothing else. */
export function EngineWebView({
  ref,
  html,
  baseUrl,
  onMessage,
  onLoadEnd,
  onFailure,
}: EngineWebViewProps) {
  const webView = useRef<WebView<object>>(null);
  const source = useMemo(() => ({ html, baseUrl }), [html, baseUrl]);
  // The handle is made once but looks up the web view at each call; with none mounted, the script
  // is dropped.
  useImperativeHandle(
    ref,
    () => ({ injectJavaScript: (script) => webView.current?.injectJavaScript(script) }),
    [],
  );

  return (
    <WebView<object>
      ref={webView}
      source={source}
      originWhitelist={[new URL(baseUrl).origin, "about:blank"]}
      onShouldStartLoadWithRequest={({ url }) => url === "about:blank" || url === baseUrl}
      javaScriptEnabled
      domStorageEnabled={false}
      allowFileAccess={false}
      allowFileAccessFromFileURLs={false}
      allowUniversalAccessFromFileURLs={false}
      mediaPlaybackRequiresUserAction
      mixedContentMode="never"
      setSupportMultipleWindows={false}
      onMessage={({ nativeEvent }) => onMessage(nativeEvent.data)}
      onLoadEnd={onLoadEnd}
      onError={({ nativeEvent }) => onFailure(nativeEvent.description || undefined)}
      onRenderProcessGone={() => onFailure()}
      onContentProcessDidTerminate={() => onFailure()}
    />
  );
}
