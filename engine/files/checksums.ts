// fflate neither checks the CRC-32 that a ZIP file records for each entry, nor tells it.
import { ZipPassThrough } from "fflate";

const DIRECTORY_RECORD = 0x02014b50;
const END_RECORD = 0x06054b50;
const END_RECORD_BYTES = 22;
const ZIP64_LOCATOR = 0x07064b50;
const ZIP64_LOCATOR_BYTES = 20;
/** Stands for a number that only a ZIP64 field can hold. */
const ELSEWHERE = 0xffffffff;

export function checksumOf(content: Uint8Array): number {
  const entry = new ZipPassThrough("");
  entry.ondata = () => {};
  entry.push(content, true);
  return entry.crc >>> 0;
}

/**
 * The checksums in the archive's directory, in its order. Raises on a damaged directory, in which an
 * entry would otherwise pass as missing.
 */
export function recordedChecksums(archive: Uint8Array, entryCount: number): number[] {
  const view = new DataView(archive.buffer, archive.byteOffset, archive.byteLength);
  const short = (at: number) => view.getUint16(at, true);
  const long = (at: number) => view.getUint32(at, true);

  let end = archive.length - END_RECORD_BYTES;
  while (long(end) !== END_RECORD) end -= 1;
  const locator = end - ZIP64_LOCATOR_BYTES;
  const isZip64 = locator >= 0 && long(locator) === ZIP64_LOCATOR;
  let at = isZip64 ? long(long(locator + 8) + 48) : long(end + 16);

  const checksums = Array.from({ length: entryCount }, () => {
    const [checksum, nameBytes, header] = [long(at + 16), short(at + 28), long(at + 42)];
    const name = archive.subarray(at + 46, at + 46 + nameBytes);
    const isNamedAlike =
      header === ELSEWHERE ||
      (short(header + 26) === nameBytes &&
        name.every((byte, index) => byte === archive[header + 30 + index]));
    if (!isNamedAlike) throw new Error("An entry has two names.");
    at += 46 + nameBytes + short(at + 30) + short(at + 32);
    return checksum;
  });
  if (long(at) === DIRECTORY_RECORD) throw new Error("The directory has uncounted entries.");
  return checksums;
}
