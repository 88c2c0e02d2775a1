// Serves a folder, by default the browser build, on loopback. The port comes from PORT.
import { createReadStream, statSync } from "node:fs";
import { createServer } from "node:http";
import { extname, join, normalize } from "node:path";

const folder = process.argv[2] ?? "dist/web";
const port = Number(process.env.PORT ?? 8080);

const CONTENT_TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".png": "image/png",
  ".svg": "image/svg+xml",
};

createServer((request, response) => {
  // The request names only a path, so a base is needed to parse it. The query falls away:
  // "/app.js?v=1" looks up app.js.
  const { pathname } = new URL(request.url ?? "/", "http://localhost");
  const file = join(folder, pathname === "/" ? "index.html" : normalize(pathname));
  // A missing path gives undefined instead of throwing, so it gets a 404 just as a folder does.
  // Only "/" is answered with index.html.
  if (!statSync(file, { throwIfNoEntry: false })?.isFile()) {
    response.writeHead(404).end();
    return;
  }
  response.writeHead(200, {
    "content-type": CONTENT_TYPES[extname(file)] ?? "application/octet-stream",
  });
  createReadStream(file).pipe(response);
}).listen(port, "127.0.0.1", () => console.log(`澜栖脑图: http://localhost:${port}/`));
