/** A browser names itself. */
export function requestAgent(): Record<string, string> {
  return {};
}
