/*
 * Declares the calls through which a host gets the context of a branch, previews a draft, and
 * applies or reverts it. Each pairs a payload schema with a handler that passes the checked fields
 * on. The draft itself is let through as unknown, and its shape is checked only where the plan is
 * made.
 */
import { NonEmptyText } from "@velmora/format";
import * as v from "valibot";
import { flag, id, optionalText } from "../documents/actions/payloads";
import { findTopic } from "../documents/content";
import { changing, reading } from "../handler";
import { applyDraft, previewDraft, revertApplication } from "./applications";
import { buildContext } from "./context";

const ReferencePhotoSchema = v.object({
  asset: v.object({
    id,
    kind: v.literal("image"),
    mimeType: v.string(),
    fileName: v.string(),
    byteLength: v.number(),
    sha256: v.pipe(v.string(), v.regex(/^[0-9a-f]{64}$/)),
  }),
  label: v.string(),
});

/**
 * Shared by preview and application. Choices such as `selectedGroupIds` decide which operations
 * are planned, so both calls must send the same ones for the plan hash to match.
 */
const planRequest = {
  draft: v.optional(v.unknown()),
  deviceId: NonEmptyText,
  targetDocumentId: v.optional(NonEmptyText),
  targetSheetId: v.optional(NonEmptyText),
  targetRootNodeId: optionalText,
  selectedGroupIds: v.optional(v.array(id)),
  confirmRemovals: flag,
  fieldOverrides: v.optional(v.record(v.string(), v.string())),
  appendTarget: v.optional(v.object({ sheetId: id, parentNodeId: id })),
  referencePhotos: v.optional(v.array(ReferencePhotoSchema)),
};

/**
 * For `applyAiDraft`, a missing `mode` means applying. With "revert" the draft is ignored, and the
 * application is found by its id.
 */
export const aiActions = {
  buildAiContext: reading(
    { nodeId: optionalText, cloudDocument: v.boolean() },
    (library, { nodeId, cloudDocument }) => {
      const { id: documentId, sheet } = library.open();
      const root = nodeId === undefined ? sheet.root : findTopic(sheet, nodeId);
      const aiContext = buildContext(root, { documentId, sheetId: sheet.id, cloudDocument });
      return { extras: { aiContext } };
    },
  ),

  previewAiDraft: reading(planRequest, (library, { draft, ...choices }) => ({
    extras: { aiPreview: previewDraft(library, draft, choices) },
  })),

  applyAiDraft: changing(
    {
      ...planRequest,
      mode: v.optional(v.literal("revert")),
      applicationId: NonEmptyText,
      expectedPlanHash: optionalText,
      serialized: optionalText,
    },
    (library, { mode, draft, ...request }) =>
      mode ? revertApplication(library, request) : applyDraft(library, draft, request),
  ),
};
