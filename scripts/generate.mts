// Builds what the application imports but the repository does not hold.
import { mkdirSync, writeFileSync } from "node:fs";
import { buildEnginePage } from "./enginePage.mts";

const html = await buildEnginePage();
for (const folder of ["generated", "dist"]) mkdirSync(folder, { recursive: true });
writeFileSync("generated/engine-page.json", JSON.stringify({ html }));
writeFileSync("dist/engine.html", html);
console.log(`Engine page: ${(Buffer.byteLength(html) / 1e6).toFixed(1)} MB`);
