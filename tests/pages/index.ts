// Pages that host parts of the interface on their own, for the browser tests. The path names the page.
import { registerRoot } from "@velmora/platform/launch";
import { DocumentViewsPage } from "./DocumentViewsPage";
import { LibraryPage } from "./LibraryPage";
import { OverlaysPage } from "./OverlaysPage";
import { RichTextPage } from "./RichTextPage";

const PAGES = {
  library: LibraryPage,
  documentViews: DocumentViewsPage,
  overlays: OverlaysPage,
  richText: RichTextPage,
};

export type TestPageName = keyof typeof PAGES;

for (const [name, Page] of Object.entries(PAGES)) {
  if (location.pathname === `/pages/${name}`) registerRoot(name, Page);
}
