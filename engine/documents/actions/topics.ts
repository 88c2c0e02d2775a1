// What a single topic holds.
import {
  ASSET_ID_PATTERN,
  CANVAS_EXTENSION,
  IMAGE_EXTENSION,
  LAYOUT_EXTENSION,
  NodeLinkSchema,
  type NodeStyle,
  NodeStyleSchema,
} from "@velmora/format";
import * as v from "valibot";
import { editing } from "../../handler";
import { findTopic } from "../content";
import { gather, spread } from "../crdt/fields";
import { linksUpdate } from "../crdt/links";
import { privacyUpdate } from "../crdt/privacy";
import type { SheetEditor } from "../editing/SheetEditor";
import { refuse } from "../refuse";
import { ImageLayoutSchema } from "../views";
import { id, optionalText, requireLayoutSpec, ruled } from "./payloads";

const nodeId = id;
const base = v.optional(v.string());
/**
 * v.number() refuses NaN but lets Infinity through, so v.finite() is needed on top.
 */
const coordinate = v.pipe(v.number(), v.finite());

export const styleOrNull = ruled(v.nullable(NodeStyleSchema), "主题样式无效，请重新选择。");

/** Sets the whole style: what the record does not name is cleared. */
export function replaceStyle(editor: SheetEditor, topicId: string, style: NodeStyle | null): void {
  // All four keys are passed on even when undefined, and undefined clears a field: a style of only
  // { color } removes the other three, and null removes all four. A property added to
  // NodeStyleSchema has to be named here too, or it is dropped without notice.
  const { color, backgroundColor, fontWeight, shape } = style ?? {};
  editor.update(topicId, spread("style", { color, backgroundColor, fontWeight, shape }));
}

// The link rule wants a lower-case scheme, and keyboards like to start with a capital.
const LinkSchema = v.pipe(
  v.object({
    href: v.pipe(
      v.string(),
      v.transform((href) => href.replace(/^[a-z]+:/i, (scheme) => scheme.toLowerCase())),
    ),
    label: optionalText,
  }),
  NodeLinkSchema,
);

export const topicActions = {
  setTitle: editing({ nodeId, title: v.string(), base }, (editor, { nodeId, title, base }) => {
    editor.update(nodeId, { title: editor.typed(nodeId, "title", title, base) });
    return { nodeId };
  }),

  setNote: editing(
    { nodeId, note: v.string(), format: v.optional(v.picklist(["plain", "markdown"])), base },
    (editor, { nodeId, note: text, format, base }) => {
      const note = editor.typed(nodeId, "note", text, base);
      const kept = findTopic(editor.sheet, nodeId).data.note?.format ?? "plain";
      // A given format wins; otherwise a note with text keeps the one it had, and emptying the
      // note drops it. So editing a markdown note without naming a format leaves it markdown.
      editor.update(nodeId, { note, noteFormat: format ?? (note ? kept : undefined) });
      return { nodeId };
    },
  ),

  setLinks: editing(
    {
      nodeId,
      links: ruled(
        v.array(LinkSchema),
        "链接需以 http://、https:// 或 mailto: 开头，且不能含空格。",
      ),
    },
    (editor, { nodeId, links }) => editor.update(nodeId, linksUpdate(editor.fields(nodeId), links)),
  ),

  setStyle: editing({ nodeId, style: styleOrNull }, (editor, { nodeId, style }) =>
    replaceStyle(editor, nodeId, style),
  ),

  setNodeStagePrivacy: editing(
    {
      nodeId,
      visibility: v.optional(v.picklist(["public", "private"])),
      privateNote: v.nullish(v.string()),
      base,
    },
    (editor, { nodeId, visibility, privateNote, base }) => {
      // An absent or null note is treated as empty text.
      const note = editor.typed(nodeId, "speakerNote", privateNote ?? "", base);
      editor.update(nodeId, privacyUpdate(editor.fields(nodeId), visibility, note));
    },
  ),

  attachNodeImage: editing(
    {
      nodeId,
      sha256: v.string(),
      mimeType: v.string(),
      sizeBytes: v.number(),
      originalName: v.string(),
      alt: optionalText,
    },
    (editor, { nodeId, sha256, ...details }) => {
      // The id is made from the hash, so the same hash gives the same id on whatever topic it is
      // attached to. The pattern check comes before anything is registered, so a malformed hash
      // changes nothing.
      const assetId = `sha256:${sha256}`;
      if (!ASSET_ID_PATTERN.test(assetId)) refuse("COMMAND_REJECTED", "图片数据无效，请重新选择。");
      const ranks = gather("image", editor.fields(nodeId)) ?? {};
      // An image that is already attached keeps its rank. A new one goes after the highest: with
      // ranks 0 and 3 it gets 4, and the -1 makes the first image 0. Counting the images instead
      // could give a rank that is still taken once an earlier one has been detached.
      const rank = ranks[assetId] ?? Math.max(-1, ...Object.values(ranks).map(Number)) + 1;
      editor.registerAssets([{ id: assetId, ...details }]);
      // Just this image's field is written, so the topic's other images stay as they are;
      // detachNodeImage clears one the same way with undefined.
      editor.update(nodeId, spread("image", { [assetId]: rank }));
      return { nodeId };
    },
  ),

  detachNodeImage: editing({ nodeId, assetId: id }, (editor, { nodeId, assetId }) =>
    editor.update(nodeId, spread("image", { [assetId]: undefined })),
  ),

  setNodeImageLayout: editing(
    { nodeId, layout: ruled(v.nullable(ImageLayoutSchema), "图片的位置或大小无效。") },
    (editor, { nodeId, layout }) => editor.setExtension(nodeId, IMAGE_EXTENSION, layout),
  ),

  setNodeCanvasOffset: editing(
    {
      nodeId,
      offset: ruled(v.nullable(v.object({ x: coordinate, y: coordinate })), "主题的位置无效。"),
    },
    (editor, { nodeId, offset }) => editor.setExtension(nodeId, CANVAS_EXTENSION, offset),
  ),

  setNodeLayoutOverride: editing({ nodeId, spec: v.unknown() }, (editor, { nodeId, spec }) =>
    editor.setExtension(nodeId, LAYOUT_EXTENSION, spec === null ? null : requireLayoutSpec(spec)),
  ),
};
