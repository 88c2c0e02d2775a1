// Builds what the application imports but the repository does not hold.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { buildEnginePage } from "./enginePage.mts";

const FONT_SOURCE = import.meta.resolve(
  "@expo-google-fonts/noto-sans-sc/400Regular/NotoSansSC_400Regular.ttf",
);
const FONT_MODULE = "generated/export-font.json";

/**
 * Built before anything is written, so a build that throws leaves the earlier files as they were.
 */
const html = await buildEnginePage();
for (const folder of ["generated", "dist"]) mkdirSync(folder, { recursive: true });
writeFileSync("generated/engine-page.json", JSON.stringify({ html }));
writeFileSync("dist/engine.html", html);
console.log(`Engine page: ${(Buffer.byteLength(html) / 1e6).toFixed(1)} MB`);

// The font is packed only while its module is absent. After a change of FONT_SOURCE, the old
// module has to be deleted to be packed anew.
if (!existsSync(FONT_MODULE)) {
  const packed = gzipSync(readFileSync(new URL(FONT_SOURCE)));
  writeFileSync(
    FONT_MODULE,
    JSON.stringify({ EXPORT_CJK_FONT_GZ_BASE64: packed.toString("base64") }),
  );
}
