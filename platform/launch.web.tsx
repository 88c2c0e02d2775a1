import "expo";
import type { ComponentType } from "react";
import { createRoot } from "react-dom/client";
import type { LaunchProperties } from "./launch";

function launchProperties(): LaunchProperties {
  const query = new URLSearchParams(location.search);
  const flag = (name: string) => !["", "0", "false"].includes(query.get(name) ?? "");
  return { qaFailNextWrite: flag("qaFailNextWrite"), qaGestureProbe: flag("qaGestureProbe") };
}

function Notice({ title, children }: { title: string; children: string }) {
  return (
    <main className="launch-notice" data-testid="jor-launch-notice">
      <h1>{title}</h1>
      <p>{children}</p>
    </main>
  );
}

// A reloading page lets go of its lock a moment after its successor has started.
const NOTICE_DELAY_MS = 400;

/**
 * Android runs one instance of the application, and the stores rely on that. Here a lock does the
 * same: a second tab waits, touching nothing, until the first is closed.
 */
export function registerRoot(name: string, Root: ComponentType<LaunchProperties>): void {
  const root = createRoot(document.getElementById("root") ?? document.body);
  if (!isSecureContext) {
    root.render(<Notice title="无法在此地址运行">请通过 HTTPS 或 localhost 打开澜栖脑图。</Notice>);
    return;
  }

  const notice = setTimeout(() => {
    root.render(
      <Notice title="澜栖脑图已在另一个标签页中打开">关闭那个标签页后，这里会自动继续。</Notice>,
    );
  }, NOTICE_DELAY_MS);

  void navigator.locks.request(name, () => {
    clearTimeout(notice);
    root.render(<Root {...launchProperties()} />);
    return new Promise<never>(() => {});
  });
}
