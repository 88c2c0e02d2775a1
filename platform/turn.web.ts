/** A browser compiles the loops that need this, and slows the timers of a hidden tab to one a second. */
export async function giveTurn(): Promise<void> {}
