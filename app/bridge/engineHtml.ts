// Written by `npm run generate`. As JSON, the page's megabytes pass the bundler without being compiled.
import page from "@/generated/engine-page.json";

export const ENGINE_HTML: string = page.html;
