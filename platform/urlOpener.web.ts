/**
 * Opens a new tab that gets neither opener nor referrer.
 */
export async function openUrl(url: string): Promise<void> {
  open(url, "_blank", "noopener,noreferrer");
}
