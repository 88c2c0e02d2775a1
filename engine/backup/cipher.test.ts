/*
 * Checks the backup cipher from outside, by opening an envelope with Node's own crypto, and then
 * checks that damaged input and wrong passwords end in the same refusal.
 */
import { createDecipheriv, pbkdf2Sync } from "node:crypto";
import { expect, test } from "vitest";
import { decryptBackup, encryptBackup } from "./cipher";

/**
 * Has to be in NFC form: `pbkdf2Sync` below gets it as it stands, while `encryptBackup` normalizes
 * first.
 */
const PASSWORD = "澜栖脑图的备份口令 café";
const PLAINTEXT = '{"title":"周计划 🌊"}';

test("an envelope opens with node:crypto alone, and no two share a salt or a nonce", async () => {
  const envelope = JSON.parse(await encryptBackup(PLAINTEXT, PASSWORD));
  const other = JSON.parse(await encryptBackup(PLAINTEXT, PASSWORD));
  const bytes = (name: string) => Buffer.from(envelope[name], "base64");

  const key = pbkdf2Sync(PASSWORD, bytes("salt"), envelope.iterations, 32, "sha256");
  const decipher = createDecipheriv("aes-256-gcm", key, bytes("nonce"));
  // Web Crypto appends the 16-byte tag to the ciphertext, but Node wants it separately, and before
  // `final`, which throws if it does not match.
  decipher.setAuthTag(bytes("ciphertext").subarray(-16));
  const opened = [decipher.update(bytes("ciphertext").subarray(0, -16)), decipher.final()];

  expect(Buffer.concat(opened).toString()).toBe(PLAINTEXT);
  expect(envelope.iterations).toBeGreaterThanOrEqual(600_000);
  expect(other.salt).not.toBe(envelope.salt);
  expect(other.nonce).not.toBe(envelope.nonce);
});

test("a wrong password, a changed or cut-off envelope and a forged cost are refused", async () => {
  const text = await encryptBackup(PLAINTEXT, PASSWORD);
  const envelope = JSON.parse(text);
  // Still canonical base64, so it passes the envelope's schema and has to be caught by the GCM
  // tag.
  const flipped = (envelope.ciphertext[0] === "A" ? "B" : "A") + envelope.ciphertext.slice(1);
  expect(await decryptBackup(text, PASSWORD.normalize("NFD"))).toBe(PLAINTEXT);

  for (const [damaged, password] of [
    [text, `${PASSWORD} `],
    [text.slice(0, -9), PASSWORD],
    [JSON.stringify({ ...envelope, ciphertext: flipped }), PASSWORD],
    [JSON.stringify({ ...envelope, iterations: 2 ** 31 }), PASSWORD],
    [JSON.stringify({ ...envelope, nonce: "不是 base64" }), PASSWORD],
  ] as const) {
    await expect(decryptBackup(damaged, password)).rejects.toThrow("口令不正确或备份文件已损坏。");
  }
});
