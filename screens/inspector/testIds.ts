export type TestId = (id: string) => string | undefined;

const keep: TestId = (id) => id;
const drop: TestId = () => undefined;

/** A panel that slides out behind another sheet gives up its identifiers, so that they stay unique. */
export function testIds(suppressed = false): TestId {
  return suppressed ? drop : keep;
}
