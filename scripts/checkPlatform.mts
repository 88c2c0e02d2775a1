// The bundler tries the extensions one after the other, so beside name.ts it never finds
// name.web.tsx, and the browser silently runs the Android side.
import { existsSync, readdirSync } from "node:fs";

const shadowed = readdirSync("platform").filter(
  (file) => file.endsWith(".web.tsx") && existsSync(`platform/${file.replace(".web.tsx", ".ts")}`),
);
for (const file of shadowed) {
  console.error(`platform/${file} is never bundled: give its Android side the extension .tsx too.`);
  process.exitCode = 1;
}
