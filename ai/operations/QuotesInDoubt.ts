import type { AiQuote } from "../service/answers";
import { type PendingAiQuote, updateMobileAiSession } from "../session";

const REASSURANCE = "再次确认会继续同一个任务，不会重复扣除点数。";

export interface ConfirmedQuote {
  quote: AiQuote;
  /** Names the account and all that the price was given for. */
  requestKey: string;
  /** As an AI sheet showed it. The photo screen has none. */
  pending?: PendingAiQuote;
  /** A sheet has offered its finished draft, so to ask for a new price is a choice. */
  isKnownPaid?: boolean;
}

export function withReassurance(quote: AiQuote): AiQuote {
  return { ...quote, warnings: [...new Set([...quote.warnings, REASSURANCE])] };
}

/**
 * Confirmed quotes whose task may run, or be done, without the user having seen its draft.
 * Confirming one again finds its task, where a new quote would be paid for a second time.
 */
export class QuotesInDoubt {
  private entries: ConfirmedQuote[] = [];

  has(quoteId: string): boolean {
    return this.entries.some(({ quote }) => quote.id === quoteId);
  }

  /** The quote to offer in place of a new one. */
  offerFor(requestKey: string): AiQuote | undefined {
    const entry = this.entries.find((one) => one.requestKey === requestKey && !one.isKnownPaid);
    return entry && withReassurance(entry.quote);
  }

  markKnownPaid(quoteId: string): void {
    for (const entry of this.entries) if (entry.quote.id === quoteId) entry.isKnownPaid = true;
  }

  add(entry: ConfirmedQuote): void {
    this.entries = [entry, ...this.entries.filter(({ quote }) => quote.id !== entry.quote.id)];
    this.publish();
  }

  /** Its task has ended without a usable draft, or that draft is on screen. */
  settle(quoteId: string): void {
    this.entries = this.entries.filter(({ quote }) => quote.id !== quoteId);
    this.publish();
    updateMobileAiSession((session) =>
      session.pendingQuote?.quote.id === quoteId ? { ...session, pendingQuote: null } : session,
    );
  }

  clear(): void {
    this.entries = [];
  }

  publish(): void {
    updateMobileAiSession({ quotesInDoubt: this.entries.flatMap(({ pending }) => pending ?? []) });
  }
}
