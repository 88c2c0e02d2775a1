/*
 * Encrypts a backup with a password into a self-describing JSON envelope, and opens such an
 * envelope again. Both directions derive an AES key through `deriveKey`, one with a fresh salt and
 * the current cost, the other with those the envelope names. The schema checks an envelope before
 * any key is derived from it.
 */
import {
  base64ToBytes,
  bytesToBase64,
  ENCRYPTED_BACKUP_FORMAT,
  parseJson,
  TessunError,
} from "@velmora/format";
import * as v from "valibot";

/**
 * Also the least that `EnvelopeSchema` accepts. Raising it alone would lock out backups already
 * written at 600,000.
 */
const ITERATIONS = 600_000;
// An envelope names its own cost, so a forged one could otherwise keep the page busy for hours.
const MAX_ITERATIONS = 5_000_000;
const SALT_BYTES = 16;
const NONCE_BYTES = 12;

/** Only the canonical text passes, so that no character of an envelope can change unnoticed. */
const bytes = (least: number, most = Infinity) =>
  v.pipe(
    v.string(),
    v.check((text) => bytesToBase64(base64ToBytes(text)) === text),
    v.transform(base64ToBytes),
    v.check(({ length }) => length >= least && length <= most),
  );

/**
 * The 16 bytes required of `ciphertext` are the GCM tag alone, which is what an empty plaintext
 * encrypts to.
 */
const EnvelopeSchema = v.object({
  format: v.literal(ENCRYPTED_BACKUP_FORMAT),
  version: v.literal(1),
  kdf: v.literal("PBKDF2-SHA256"),
  iterations: v.pipe(v.number(), v.integer(), v.minValue(ITERATIONS), v.maxValue(MAX_ITERATIONS)),
  salt: bytes(SALT_BYTES, 64),
  cipher: v.literal("AES-256-GCM"),
  nonce: bytes(NONCE_BYTES, NONCE_BYTES),
  ciphertext: bytes(16),
});

async function deriveKey(password: string, salt: BufferSource, iterations: number) {
  // Keyboards differ in how they compose the same letters.
  const secret = new TextEncoder().encode(password.normalize("NFC"));
  return crypto.subtle.deriveKey(
    { name: "PBKDF2", hash: "SHA-256", salt, iterations },
    await crypto.subtle.importKey("raw", secret, "PBKDF2", false, ["deriveKey"]),
    { name: "AES-GCM", length: 256 },
    false,
    ["encrypt", "decrypt"],
  );
}

/** Answers the envelope's JSON text: see docs/format.md. */
export async function encryptBackup(plaintext: string, password: string): Promise<string> {
  // Drawn anew for each backup, since GCM breaks down when a nonce is used twice under one key.
  const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES));
  const nonce = crypto.getRandomValues(new Uint8Array(NONCE_BYTES));
  const ciphertext = await crypto.subtle.encrypt(
    { name: "AES-GCM", iv: nonce },
    await deriveKey(password, salt, ITERATIONS),
    new TextEncoder().encode(plaintext),
  );
  // `satisfies` ties the written fields to the schema that reads them, so a mismatch in name or
  // type fails to compile.
  return JSON.stringify({
    format: ENCRYPTED_BACKUP_FORMAT,
    version: 1,
    kdf: "PBKDF2-SHA256",
    iterations: ITERATIONS,
    salt: bytesToBase64(salt),
    cipher: "AES-256-GCM",
    nonce: bytesToBase64(nonce),
    ciphertext: bytesToBase64(new Uint8Array(ciphertext)),
  } satisfies v.InferInput<typeof EnvelopeSchema>);
}

export async function decryptBackup(envelopeJson: string, password: string): Promise<string> {
  // The awaits have to stay inside the `try`: bad JSON, a schema mismatch and a failed tag then
  // all end in the one error below.
  try {
    const { iterations, salt, nonce, ciphertext } = v.parse(
      EnvelopeSchema,
      parseJson(envelopeJson),
    );
    const key = await deriveKey(password, salt, iterations);
    const plaintext = await crypto.subtle.decrypt({ name: "AES-GCM", iv: nonce }, key, ciphertext);
    return new TextDecoder().decode(plaintext);
  } catch {
    throw new TessunError("FORMAT_INVALID", "口令不正确或备份文件已损坏。");
  }
}
