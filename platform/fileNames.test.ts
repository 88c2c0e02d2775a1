/*
 * Holds the naming and address rules of `fileNames` to tables of inputs and expected results, many
 * of them hostile or malformed.
 */
import { expect, test } from "vitest";
import { fileNameOfAddress, isForeignFileAddress, safeFileName } from "./fileNames";

// In the last row the ending takes 15 of the 200 bytes. The 185 left hold 46 emoji of 4 bytes
// each, 199 in all, and none is cut in half.
test.each([
  ["季度计划 v1.2.pdf", "季度计划 v1.2.pdf"],
  ["../../databases/store.json", "databasesstore.json"],
  [" . .\\a\u0000b\n\u202E.md", "ab.md"],
  [".tessun", "未命名.tessun"],
  ["..", "未命名"],
  [`${"😀".repeat(300)}.velmora-backup`, `${"😀".repeat(46)}.velmora-backup`],
])("a title becomes one harmless path segment: %j", (name, safe) => {
  expect(safeFileName(name)).toBe(safe);
});

// "apple" passes because identifiers are compared up to a dot, while the encoded dots and slashes
// are refused because decoding comes first. "%zz" cannot be decoded and so matches no scheme.
test.each([
  ["content://com.android.providers.downloads.documents/document/12", true],
  ["content://example.velmora.apple/a.mm", true],
  ["file:///storage/emulated/0/Download/%E8%AE%A1%E5%88%92.xmind", true],
  ["file:///data/user/0/example.velmora.app/files/SQLite/store", false],
  ["file:///proc/self/root/data/data/x", false],
  ["file:///sdcard/../data/data/x", false],
  ["file:///sdcard/%2E%2E%2Fdata/data/x", false],
  ["file:///sdcard/.\t./data/data/x", false],
  ["file:///sdcard/Android/data/example.velmora.app/files/a", false],
  ["content://example.velmora.app.SharingFileProvider/expo_files/SQLite/store", false],
  ["content://0@example%2Evelmora.app.FileSystemFileProvider/expo_files/a", false],
  ["file:///sdcard/%zz", false],
  ["https://example.com/a.mm", false],
])("a handed address %j may be read: %s", (address, allowed) => {
  expect(isForeignFileAddress(address, "example.velmora.app")).toBe(allowed);
});

test("a provider's address gives the file's own name", () => {
  expect(fileNameOfAddress("content://docs/document/primary%3ADownload%2Fa.mm?x=1")).toBe("a.mm");
  expect(fileNameOfAddress("content://downloads/document/msf%3A1042")).toBeUndefined();
});
