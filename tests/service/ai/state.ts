/*
 * Defines the records of the AI service and keeps them in memory, apart for each account. A quote
 * holds the request it was priced for, and a run holds that quote with its task, so the work can
 * be done later from the run alone plus the account's sources. AiState hands out the accounts and
 * carries the switches that apply to all of them.
 */
import { AI_TASK_TYPES, AiContextSchema, type AiReceipt } from "@velmora/format";
import * as v from "valibot";
import type { Image } from "../state";

/**
 * A plain record of fields rather than a finished schema; QuoteRequest wraps it for the type
 * alone.
 */
export const quoteRequestEntries = {
  taskType: v.picklist(AI_TASK_TYPES),
  deviceId: v.string(),
  topic: v.string(),
  source: v.nullable(
    v.object({
      sourceVersionId: v.string(),
      blockIds: v.array(v.string()),
      acknowledgePartial: v.boolean(),
    }),
  ),
  context: v.nullable(AiContextSchema),
  parameters: v.object({
    purpose: v.picklist(["understand", "plan", "explain"]),
    detail: v.picklist(["concise", "standard", "detailed"]),
    allowSuggestions: v.boolean(),
    instruction: v.string(),
    branchAction: v.picklist(["expand", "compress", "split", "reorganize", "custom"]),
    audience: v.string(),
    targetMinutes: v.number(),
    goal: v.string(),
  }),
};

export type QuoteRequest = v.InferOutput<v.ObjectSchema<typeof quoteRequestEntries, undefined>>;

/**
 * The smallest piece of a source that a request can select, by its id.
 */
export interface Block {
  id: string;
  type: "text" | "image";
  text: string;
  /**
   * Counts from 1, and is null for text that has no pages.
   */
  page: number | null;
  paragraph: number;
  width?: number;
  height?: number;
}

export interface Source {
  id: string;
  name: string;
  kind: string;
  blocks: Block[];
  report: {
    status: "ready" | "partial" | "unreadable";
    totalPages: number | null;
    /**
     * With unreadablePages this covers 1 to totalPages without overlap. Both are empty when the
     * total is null.
     */
    readablePages: number[];
    unreadablePages: number[];
    characters: number;
    warnings: string[];
  };
  deletedAt: string | null;
}

export interface Quote {
  id: string;
  taskType: QuoteRequest["taskType"];
  pricePoints: number;
  warnings: string[];
  expiresAt: string;
  request: QuoteRequest;
}

export interface Task {
  id: string;
  quoteId: string;
  taskType: QuoteRequest["taskType"];
  status: "QUEUED" | "RUNNING" | "DELIVERED" | "FAILED" | "CANCELED";
  title: string;
  stage: string;
  pricePoints: number;
  /**
   * Stays null unless the task is delivered.
   */
  draftId: string | null;
  errorMessage: string | null;
  updatedAt: string;
}

export interface Run {
  task: Task;
  quote: Quote;
  idempotencyKey: string;
  /**
   * Counts the reads made before the task ended; readTask compares it with readsUntilDelivery.
   */
  reads: number;
}

export interface Permit {
  id: string;
  draftId: string;
  deviceId: string;
  targetDocumentId: string;
  planHash: string;
  expiresAt: string;
}

const STARTING_CREDITS = 100;

/** One account's side of the AI service. */
export class AiAccount {
  /** Points move from `available` to `held` when a task starts, and leave on delivery. */
  readonly credits = { available: STARTING_CREDITS, held: 0 };
  readonly operations = new Map<string, { digest: string; source: Source }>();
  readonly sources = new Map<string, { source: Source; images: Map<string, Image> }>();
  readonly quotes = new Map<string, Quote>();
  /**
   * Keyed by task id, so a search by quote or idempotency key has to go through the values.
   */
  readonly runs = new Map<string, Run>();
  readonly drafts = new Map<string, object>();
  readonly permits = new Map<string, Permit>();
  readonly receipts = new Map<string, AiReceipt>();
}

export class AiState {
  visionEnabled = true;
  /** A task advances as it is read, not by the clock. With 0 its start already delivers. */
  readsUntilDelivery = 2;
  /** While set, tasks end with this error. */
  failure: string | undefined;
  private readonly accounts = new Map<string, AiAccount>();

  /**
   * Creates the account on first use and stores it at once, so later calls get the same object and
   * see its changes.
   */
  of(accountId: string): AiAccount {
    const account = this.accounts.get(accountId) ?? new AiAccount();
    this.accounts.set(accountId, account);
    return account;
  }

  /**
   * The next `of` with this id starts over with empty maps and the full starting credits.
   */
  forget(accountId: string): void {
    this.accounts.delete(accountId);
  }
}
