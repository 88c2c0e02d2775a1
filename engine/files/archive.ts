import { TessunError } from "@velmora/format";
import { type UnzipFileInfo, unzipSync } from "fflate";
import { checksumOf, recordedChecksums } from "./checksums";
import { unreadable } from "./refusal";

const MAX_UNPACKED_BYTES = 128 * 1024 * 1024;
// Every read walks the whole directory, so the work grows with the square of the entries.
const MAX_ENTRIES_WALKED = 4_000_000;

export interface Archive {
  names: string[];
  /** Unpacks one entry; undefined when there is none of that name. */
  read(name: string): Uint8Array | undefined;
}

export function isArchive(bytes: Uint8Array): boolean {
  return bytes[0] === 0x50 && bytes[1] === 0x4b && (bytes[2] ?? 0) < 0x09;
}

function unlessDamaged<Result>(read: () => Result): Result {
  try {
    return read();
  } catch (failure) {
    throw failure instanceof TessunError ? failure : unreadable("文件已损坏或不完整，无法解压。");
  }
}

const unzip = (bytes: Uint8Array, filter: (entry: UnzipFileInfo) => boolean) =>
  unlessDamaged(() => unzipSync(bytes, { filter }));

/**
 * A ZIP file whose entries are unpacked only when asked for, and only up to a bound. An entry is
 * unpacked into a buffer of its declared size, so lying about that size gains no memory.
 */
export function openArchive(bytes: Uint8Array): Archive {
  const names: string[] = [];
  unzip(bytes, ({ name }) => {
    names.push(name);
    return false;
  });

  let unpackedBytes = 0;
  const admit = ({ size, originalSize }: UnzipFileInfo) => {
    unpackedBytes += Math.max(size, originalSize);
    if (unpackedBytes > MAX_UNPACKED_BYTES) throw unreadable("文件解压后过大，无法导入。");
    return true;
  };
  const recorded = unlessDamaged(() => recordedChecksums(bytes, names.length));
  const checksums = new Map(names.map((name, index) => [name, recorded[index]]));
  let walked = 0;
  return {
    names,
    read(name) {
      if (!checksums.has(name)) return undefined;
      walked += names.length;
      if (walked > MAX_ENTRIES_WALKED) throw unreadable("压缩包内的文件过多，无法导入。");
      const [content] = Object.values(unzip(bytes, (entry) => entry.name === name && admit(entry)));
      if (content && checksumOf(content) !== checksums.get(name)) {
        throw unreadable(`文件已损坏：其中的「${name.slice(-80)}」未通过校验，请重新获取文件。`);
      }
      return content;
    },
  };
}
