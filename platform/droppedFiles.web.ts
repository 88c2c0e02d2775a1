// The browser's way to hand a file to an application is to drop it on the window. Such a file gets
// an address like the ones that Android hands over.
const files = new Map<string, File>();
let count = 0;
let pending: string | null = null;

export function holdDroppedFile(file: File): void {
  pending = `content://dropped/${++count}/${encodeURIComponent(file.name)}`;
  files.set(pending, file);
}

export function takePendingAddress(): string | null {
  const address = pending;
  pending = null;
  return address;
}

export function takeDroppedFile(address: string): File | undefined {
  const file = files.get(address);
  files.delete(address);
  return file;
}
