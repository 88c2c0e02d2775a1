/** A timer that is armed at most once at a time. */
export class Timer {
  private handle: ReturnType<typeof setTimeout> | undefined;

  get armed(): boolean {
    return this.handle !== undefined;
  }

  /** Replaces whatever was armed before. */
  arm(delayMs: number, fire: () => void): void {
    this.clear();
    this.handle = setTimeout(() => {
      this.handle = undefined;
      fire();
    }, delayMs);
  }

  clear(): void {
    if (this.handle !== undefined) clearTimeout(this.handle);
    this.handle = undefined;
  }
}
