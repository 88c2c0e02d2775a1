/**
 * Answers undefined on every call, so here no mark is compared.
 */
export function deviceMark(): string | undefined {
  return undefined;
}
