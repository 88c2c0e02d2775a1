/*
 * Describes the answers of the AI service as schemas and derives the types that the rest of the
 * code works with. Fields that identify or price something are strict, so an answer without them
 * is refused, while lists, reports and descriptive fields fall back to empty or default values.
 * Wording meant for users is put into the app's own terms during parsing. The source schema also
 * fills in values that the service may leave out, so that readers need not handle their absence.
 */
import { AI_TASK_TYPES, AiName, isRecord, orAbsent, orNull, readEach } from "@velmora/format";
import type { AiJobSummary } from "@velmora/model";
import * as v from "valibot";
import { normalizeAiTerminology } from "./errors";

const Wording = v.pipe(v.string(), v.transform(normalizeAiTerminology));
/**
 * An id of blanks fails the check after trimming, so it is not taken for a real one.
 */
const Id = orAbsent(v.pipe(v.string(), v.trim(), v.nonEmpty()));

/** The entries that fit; none when there is no list. */
function listOf<T>(entry: v.GenericSchema<unknown, T>) {
  // A missing key becomes null first, so that an object with no such list still parses.
  return v.pipe(
    v.optional(v.unknown(), null),
    v.transform((list) => readEach(entry, list)),
  );
}

/**
 * The task type is strict here: a job of an unknown type does not parse, and readers of job lists
 * drop it.
 */
export const JobSchema = v.object({
  id: v.string(),
  quoteId: v.string(),
  taskType: v.picklist(AI_TASK_TYPES),
  status: v.string(),
  title: AiName,
  stage: v.string(),
  pricePoints: v.number(),
  draftId: orNull(v.string()),
  errorMessage: orNull(Wording),
  updatedAt: v.string(),
});

export type AiJob = v.InferOutput<typeof JobSchema>;

/**
 * The quote id serves to match a job to its quote and is left out of the summary.
 */
export function toJobSummary({ quoteId: _, ...summary }: AiJob): AiJobSummary {
  return summary;
}

/**
 * Unlike a job, a quote of an unknown type is kept and read as a mindmap, so its id, price and
 * expiry stay usable.
 */
export const QuoteSchema = v.object({
  id: v.string(),
  taskType: v.fallback(v.picklist(AI_TASK_TYPES), "mindmap"),
  pricePoints: v.number(),
  warnings: listOf(Wording),
  expiresAt: v.string(),
});

export type AiQuote = v.InferOutput<typeof QuoteSchema>;

const AI_SOURCE_KINDS = ["text", "markdown", "docx", "pdf", "images"] as const;

const BlockSchema = v.object({
  id: v.string(),
  text: v.string(),
  page: orNull(v.number()),
  paragraph: orAbsent(v.number()),
  type: orAbsent(v.picklist(["image", "text"])),
  width: orAbsent(v.number()),
  height: orAbsent(v.number()),
  mimeType: orAbsent(v.string()),
  sha256: orAbsent(v.string()),
});

/**
 * A missing report, or one that is no record, is read as an empty one. It then gets status
 * "ready", no page total and empty page lists.
 */
const ReportSchema = v.pipe(
  v.optional(v.unknown(), null),
  v.transform((report) => (isRecord(report) ? report : {})),
  v.object({
    status: v.fallback(v.picklist(["ready", "partial", "unreadable"]), "ready"),
    totalPages: orNull(v.number()),
    readablePages: listOf(v.number()),
    unreadablePages: listOf(v.number()),
    characters: orAbsent(v.number()),
    warnings: listOf(Wording),
  }),
);

/**
 * Blocks that do not fit are dropped before numbering, so a missing paragraph number is the place
 * among the blocks that remain, from 1. A missing character count is the sum of the text lengths:
 * blocks of 3 and 4 characters give 7.
 */
export const SourceSchema = v.pipe(
  v.object({
    id: v.string(),
    name: v.string(),
    kind: v.picklist(AI_SOURCE_KINDS),
    blocks: listOf(BlockSchema),
    report: v.optional(ReportSchema, null),
    deletedAt: orNull(v.string()),
  }),
  v.transform(({ blocks, report, ...source }) => ({
    ...source,
    blocks: blocks.map((block, index) => ({ ...block, paragraph: block.paragraph ?? index + 1 })),
    report: {
      ...report,
      characters: report.characters ?? blocks.reduce((sum, { text }) => sum + text.length, 0),
    },
  })),
);

export type AiSource = v.InferOutput<typeof SourceSchema>;

/**
 * The status selects the shape. A completed operation must carry a readable source, or the whole
 * answer is refused, and so is a status that is not listed.
 */
export const SourceOperationSchema = v.variant("status", [
  v.object({ status: v.literal("completed"), source: SourceSchema }),
  v.object({
    status: v.picklist(["processing", "failed"]),
    errorCode: orAbsent(v.string()),
    errorMessage: orAbsent(Wording),
  }),
]);

export type SourceOperationResult = v.InferOutput<typeof SourceOperationSchema>;

/** A draft goes to the engine as it came. This is the little that the host reads of it. */
export const DraftOutlineSchema = v.object({
  id: v.string(),
  taskType: orAbsent(v.string()),
  quote: orAbsent(
    v.object({
      request: v.object({
        context: orAbsent(
          v.object({
            documentId: Id,
            sheetId: Id,
            rootNodeId: Id,
            privateExcludedCount: v.fallback(v.number(), 0),
          }),
        ),
        source: orAbsent(v.object({ sourceVersionId: Id })),
      }),
    }),
  ),
  payload: orAbsent(
    v.object({
      groups: listOf(
        v.object({
          id: v.string(),
          dependsOn: listOf(v.string()),
          operations: listOf(v.object({ type: v.string() })),
        }),
      ),
    }),
  ),
});

/**
 * The outline lacks the fields that its schema does not name, so the untouched answer travels
 * along in "whole".
 */
export type AiDraft = v.InferOutput<typeof DraftOutlineSchema> & { whole: unknown };
