import { LINK_PATTERN } from "@velmora/format";
import { openUrl } from "@velmora/platform/urlOpener";

/** Links also come from other people's documents, so only web and mail addresses open. */
function isOpenableLink(href: string): boolean {
  return LINK_PATTERN.test(href);
}

/** The application's one way to open a link. Tells whether it opened, and never rejects. */
export async function openLink(href: string): Promise<boolean> {
  if (!isOpenableLink(href)) return false;
  return openUrl(href).then(
    () => true,
    () => false,
  );
}
