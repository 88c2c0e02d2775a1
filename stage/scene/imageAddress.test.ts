/*
 * Checks which picture addresses are let through, resolving the same asset id for one's own scene
 * and for a published one.
 */
import { expect, test } from "vitest";
import { resolveBlockImageUri } from "./imageAddress";

const assetDataUris = { "sha256:1": "data:image/png;base64,AA", "sha256:2": "file:///cache/2.png" };

// A row that leaves out own or published expects undefined there. The "constructor" row makes sure
// that a name inherited by plain objects does not pass for a stored asset.
test.each([
  { assetId: " sha256:1 ", own: "data:image/png;base64,AA", published: "data:image/png;base64,AA" },
  {
    assetId: "https://a.test/1.png",
    own: "https://a.test/1.png",
    published: "https://a.test/1.png",
  },
  { assetId: "file:///data/secret.png", own: "file:///data/secret.png" },
  { assetId: "sha256:2", own: "file:///cache/2.png" },
  { assetId: "content://media/1" },
  { assetId: "constructor" },
  { assetId: null },
])(
  "the picture $assetId, in one's own scene and in a published one",
  ({ assetId, own, published }) => {
    expect(resolveBlockImageUri({ assetId }, { assetDataUris, published: false })).toBe(own);
    expect(resolveBlockImageUri({ assetId }, { assetDataUris, published: true })).toBe(published);
  },
);
