const { mkdirSync, writeFileSync } = require("node:fs");
const { dirname, join } = require("node:path");
const { AndroidConfig, withAndroidManifest, withDangerousMod } = require("expo/config-plugins");

/** Maps, images and settings lie in one database, so they arrive together or not at all. */
const DATABASE = 'domain="file" path="SQLite"';

const NOTHING = ["root", "file", "database", "sharedpref", "external"]
  .map((domain) => `<exclude domain="${domain}" path="."/>`)
  .join("\n    ");

const FILES = {
  "xml/data_extraction_rules.xml": `<data-extraction-rules>
  <cloud-backup>
    ${NOTHING}
  </cloud-backup>
  <device-transfer>
    <include ${DATABASE}/>
  </device-transfer>
</data-extraction-rules>`,
  "xml-v28/full_backup_content.xml": `<full-backup-content>
    <include ${DATABASE} requireFlags="deviceToDeviceTransfer"/>
</full-backup-content>`,
  // These versions cannot tell a transfer from a cloud backup.
  "xml/full_backup_content.xml": `<full-backup-content>
    ${NOTHING}
</full-backup-content>`,
};

const ATTRIBUTES = {
  "android:allowBackup": "true",
  "android:dataExtractionRules": "@xml/data_extraction_rules",
  "android:fullBackupContent": "@xml/full_backup_content",
};

function writeRules(config) {
  return withDangerousMod(config, [
    "android",
    (mod) => {
      const resources = join(mod.modRequest.platformProjectRoot, "app/src/main/res");
      for (const [name, rules] of Object.entries(FILES)) {
        mkdirSync(dirname(join(resources, name)), { recursive: true });
        writeFileSync(join(resources, name), `<?xml version="1.0" encoding="utf-8"?>\n${rules}\n`);
      }
      return mod;
    },
  ]);
}

/**
 * A new phone that is set up from the old one gets the database, and no credentials. Android's cloud
 * backup gets nothing: it takes 25 MB, after that it keeps an old library, and the user has promised
 * some maps to this device alone.
 */
module.exports = (config) =>
  withAndroidManifest(writeRules(config), (mod) => {
    Object.assign(AndroidConfig.Manifest.getMainApplicationOrThrow(mod.modResults).$, ATTRIBUTES);
    return mod;
  });
