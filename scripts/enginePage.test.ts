import { gunzipSync } from "node:zlib";
import { expect, test } from "vitest";
import { LATER_BUILT_INS } from "@/tests/support/oldWebView";
import { buildEnginePage } from "./enginePage.mts";

const GZIPPED = /H4sI[\w+/=]{500,}/g;

/** The page's own scripts, and those that it unpacks later. */
function scriptsOf(html: string): string[] {
  const packed = (html.match(GZIPPED) ?? []).map((text) => gunzipSync(Buffer.from(text, "base64")));
  const scripts = packed.map(String).filter((text) => !text.startsWith("\0asm"));
  return [html.replace(GZIPPED, ""), ...scripts];
}

/** An iterator's helpers have the names of an array's, so only the browser tests can tell those. */
const LATER_CALLS = Object.entries(LATER_BUILT_INS).flatMap(([owner, names]) => {
  if (owner === "Iterator.prototype") return [];
  if (owner === "globalThis") return names.flatMap((name) => [`new ${name}(`, `${name}.from(`]);
  return names.map((name) => `${owner.includes(".prototype") ? "" : owner}.${name}(`);
});

function unguardedCallsIn(script: string): string[] {
  return LATER_CALLS.filter((call) => {
    const isAskedFor = script.includes(`${call.slice(call.indexOf("."), -1)}=="function"`);
    return script.includes(call) && !isAskedFor;
  });
}

// The type checker sees only our own code, and the bundler rewrites only syntax.
test("nothing in the engine page, libraries included, calls what Chrome 100 lacks", async () => {
  expect(unguardedCallsIn("a.toSorted(b)")).toContain(".toSorted(");
  expect(scriptsOf(await buildEnginePage()).flatMap(unguardedCallsIn)).toEqual([]);
});
