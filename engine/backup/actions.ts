/*
 * Offers the backup actions: building a portable backup as JSON text, and encrypting or decrypting
 * such text with a password. They hand their results back in `extras` and do not write to the
 * library. Encryption turns away an empty password at the input check, whereas decryption leaves
 * any mismatch to the cipher.
 */
import { WEB_BACKUP_FORMAT } from "@velmora/format";
import * as v from "valibot";
import { reading } from "../handler";
import { decryptBackup, encryptBackup } from "./cipher";

export const backupActions = {
  buildPortableDeviceBackup: reading(
    {
      documentIds: v.array(v.string()),
      assets: v.array(v.object({ id: v.string(), mimeType: v.string(), bytes: v.string() })),
      records: v.record(v.string(), v.string()),
    },
    (library, { documentIds, assets, records }) => {
      // A record that cannot be read has no portable form, and only the device's own form keeps it.
      if (!documentIds.every((id) => library.find(id))) {
        // One missing or unreadable document is enough to give up the whole portable backup. The
        // flag tells the caller so, without an error.
        return { extras: { portableBackupWebCompatible: false } };
      }
      // Holds each document twice, as portable data and as its stored snapshot. `assets` and
      // `records` go in as the caller gave them.
      const portableBackupJson = JSON.stringify({
        format: WEB_BACKUP_FORMAT,
        version: 1,
        exportedAt: new Date().toISOString(),
        documents: documentIds.map((id) => ({
          document: library.portable(id),
          snapshot: library.get(id).record.snapshot,
          updatedAt: library.get(id).record.updatedAt,
        })),
        assets,
        records,
      });
      return { extras: { portableBackupWebCompatible: true, portableBackupJson } };
    },
  ),

  encryptDeviceBackup: reading(
    { plaintext: v.string(), password: v.pipe(v.string(), v.nonEmpty()) },
    async (_, { plaintext, password }) => ({
      extras: { encryptedBackupJson: await encryptBackup(plaintext, password) },
    }),
  ),

  decryptDeviceBackup: reading(
    { encryptedJson: v.string(), password: v.string() },
    async (_, { encryptedJson, password }) => ({
      extras: { decryptedBackupJson: await decryptBackup(encryptedJson, password) },
    }),
  ),
};
