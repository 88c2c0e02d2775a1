import { isInForeground } from "./foreground";

const LONGEST_STRETCH_MS = 30;

let lastTurn = 0;

/** Between the steps of long work: now and then it lets touches and drawing through. */
export async function giveTurn(): Promise<void> {
  // Away from the foreground nobody waits for the thread, and Android runs no timers.
  if (Math.abs(Date.now() - lastTurn) < LONGEST_STRETCH_MS || !isInForeground()) return;
  await new Promise<void>((resolve) => setTimeout(resolve, 0));
  lastTurn = Date.now();
}
