/**
 * Loads the deck library only when first called, and returns a separate deck each time.
 */
export async function createDeck() {
  const { default: Deck } = await import("pptxgenjs");
  return new Deck();
}
