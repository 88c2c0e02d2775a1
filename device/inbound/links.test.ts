import { expect, test } from "vitest";
import { classifyInboundUrl, type InboundLink } from "./links";

const TOKEN = "a".repeat(16);
const audience = { kind: "stage-audience", publicationId: "talk" } as const;
const ownService = { apiBase: "https://h.example/api" };

test.each<[string, InboundLink]>([
  [
    " CONTENT://x/Doc%20A.json?v=1",
    { kind: "file", uri: "CONTENT://x/Doc%20A.json?v=1", fileNameHint: "Doc A.json" },
  ],
  ["file:///x/%E4%B8", { kind: "file", uri: "file:///x/%E4%B8", fileNameHint: "%E4%B8" }],
  ["https://h.example/stage/audience?publication=talk", { ...audience, ...ownService }],
  ["tessun://stage/audience#publication=talk", audience],
  ["https://h.example/?stage=audience&publication=talk&api=https://a.example?x", audience],
  [
    "https://h.example/?stage=audience&publication=talk&api=&server=https://a.example",
    { ...audience, ...ownService },
  ],
  [
    "https://h.example/any?stage=remote&publication=talk&token=old#token=new&server=https%3A%2F%2Fa.example%2Fapi",
    {
      kind: "stage-remote",
      publicationId: "talk",
      remoteToken: "new",
      apiBase: "https://a.example/api",
    },
  ],
])("%s is understood", (text, link) => {
  expect(classifyInboundUrl(text)).toEqual(link);
});

test.each([
  `https://h.example/any#share=${TOKEN}`,
  `TESSUN://share#token=${TOKEN}`,
  `https://h.example/stage/remote?publication=talk&share=${TOKEN}`,
])("%s is a shared document", (url) => {
  expect(classifyInboundUrl(url)).toEqual({ kind: "share", url });
});

test.each([
  7,
  `ftp://h.example/#share=${TOKEN}`,
  `https://h.example/a b#share=${TOKEN}`,
  `https://h.example/?share=${TOKEN}#share=`,
  `tessun://share#token=${TOKEN.slice(1)}`,
  "https://h.example/stage/audience?publication=abc",
  "https://h.example/stage/audience?publication=talk&stage=",
  "https://h.example/stage/remote?publication=talk",
])("%s is ignored", (value) => {
  expect(classifyInboundUrl(value)).toEqual({ kind: "ignored" });
});
