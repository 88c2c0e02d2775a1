/** What the language and the platform gained after Chrome 100, the oldest web view that we support. */
export const LATER_BUILT_INS = {
  "Array.prototype": ["toReversed", "toSorted", "toSpliced", "with"],
  "Uint8Array.prototype.__proto__": ["toReversed", "toSorted", "with"],
  "Uint8Array.prototype": ["toBase64", "toHex", "setFromBase64", "setFromHex"],
  "String.prototype": ["isWellFormed", "toWellFormed"],
  "ArrayBuffer.prototype": ["resize", "transfer", "transferToFixedLength"],
  "DataView.prototype": ["getFloat16", "setFloat16"],
  "Map.prototype": ["getOrInsert", "getOrInsertComputed"],
  "WeakMap.prototype": ["getOrInsert", "getOrInsertComputed"],
  // biome-ignore format: one row
  "Set.prototype": ["union", "intersection", "difference", "symmetricDifference", "isSubsetOf", "isSupersetOf", "isDisjointFrom"],
  // biome-ignore format: one row
  "Iterator.prototype": ["map", "filter", "take", "drop", "flatMap", "reduce", "toArray", "forEach", "some", "every", "find"],
  "Response.prototype": ["bytes"],
  "Blob.prototype": ["bytes"],
  AbortSignal: ["any", "timeout"],
  Array: ["fromAsync"],
  Error: ["isError"],
  JSON: ["rawJSON", "isRawJSON"],
  Map: ["groupBy"],
  Math: ["f16round", "sumPrecise"],
  Object: ["groupBy"],
  Promise: ["try", "withResolvers"],
  RegExp: ["escape"],
  Response: ["json"],
  Uint8Array: ["fromBase64", "fromHex"],
  URL: ["canParse", "parse"],
  globalThis: ["DisposableStack", "Float16Array", "Iterator", "Temporal"],
};

/** A script that takes them from a page. */
export const AGE_WEB_VIEW = Object.entries(LATER_BUILT_INS)
  .flatMap(([owner, names]) => names.map((name) => `delete ${owner}.${name};`))
  .join("");
