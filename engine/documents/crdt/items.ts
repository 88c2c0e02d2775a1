// How each kind of item is spread over fields, in both directions.
import {
  type DocumentGroup,
  FORMAT_NAME,
  FORMAT_VERSION,
  type FormatNode,
  FormatNodeSchema,
  NodeStyleSchema,
  type PortableAsset,
  type PortableDocument,
  type PortableRelation,
  type PortableSheet,
  STAGE_EXTENSION,
} from "@velmora/format";
import * as v from "valibot";
import { themeFields } from "../theme";
import { type Fields, gather, spread, textOf } from "./fields";
import { readLinks } from "./links";
import { readPrivacy } from "./privacy";

export type GroupKind = "boundary" | "summary";
export const GROUP_LISTS = { boundary: "boundaries", summary: "summaries" } as const;
export const GROUP_KINDS: readonly GroupKind[] = ["boundary", "summary"];

/** What a topic holds, apart from its id and its place in the tree. */
export type TopicData = Omit<FormatNode, "id" | "children">;

export function topicFields(id: string, topic: TopicData): Fields {
  return {
    id,
    title: topic.title,
    note: topic.note?.text,
    noteFormat: topic.note?.format,
    links: topic.links?.length ? topic.links : undefined,
    ...spread("image", Object.fromEntries((topic.assetIds ?? []).map((id, rank) => [id, rank]))),
    ...spread("style", topic.style),
    ...spread("ext", topic.extensions),
  };
}

function readTopicExtensions(fields: Fields): Record<string, unknown> | undefined {
  const [stored, privacy] = [gather("ext", fields), readPrivacy(fields)];
  if (privacy === stored?.[STAGE_EXTENSION]) return stored;
  const { [STAGE_EXTENSION]: _, ...others } = stored ?? {};
  if (privacy) return { ...others, [STAGE_EXTENSION]: privacy };
  return Object.keys(others).length > 0 ? others : undefined;
}

function readAssetIds(fields: Fields): string[] | undefined {
  const ranks = gather("image", fields);
  const ids = ranks && Object.keys(ranks).sort((a, b) => Number(ranks[a]) - Number(ranks[b]));
  return v.is(FormatNodeSchema.entries.assetIds, ids) ? ids : undefined;
}

/** A field that breaks its rule counts as absent: another device may have written anything. */
export function readTopicData(fields: Fields): TopicData {
  const topic: TopicData = { title: textOf(fields.title) };
  // Most topics have a title and nothing else.
  if (Object.keys(fields).every((name) => name === "id" || name === "title")) return topic;
  if (fields.note !== undefined || fields.noteFormat !== undefined) {
    const format = fields.noteFormat === "markdown" ? "markdown" : "plain";
    topic.note = { format, text: textOf(fields.note) };
  }
  const links = readLinks(fields);
  if (links.length > 0) topic.links = links;
  const assetIds = readAssetIds(fields);
  if (assetIds) topic.assetIds = assetIds;
  const style = gather("style", fields);
  if (style && v.is(NodeStyleSchema, style)) topic.style = style;
  const extensions = readTopicExtensions(fields);
  if (extensions) topic.extensions = extensions;
  return topic;
}

export function sheetFields(
  sheet: Pick<PortableSheet, "id" | "title" | "layout" | "extensions">,
): Fields {
  return {
    id: sheet.id,
    name: sheet.title,
    layout: sheet.layout,
    ...spread("ext", sheet.extensions),
  };
}

// Both ends are one field: half of one device's change and half of another's would be nobody's.
export function relationFields({ id, from, to, label, extensions }: PortableRelation): Fields {
  return {
    kind: "relation",
    id,
    ends: [from, to],
    label: label || undefined,
    ...spread("ext", extensions),
  };
}

interface Run extends Pick<DocumentGroup, "startNodeId" | "endNodeId"> {
  memberIds?: readonly string[];
}

export function groupFields(kind: GroupKind, group: Omit<DocumentGroup, "parentId"> & Run): Fields {
  const { id, title, color, shape } = group;
  return { kind, id, ...runFields(group), label: title || undefined, color, shape };
}

/** The two topic ids that a relation or a group names. */
export function endsOf({ ends }: Fields): [string, string] {
  return Array.isArray(ends) ? [textOf(ends[0]), textOf(ends[1])] : ["", ""];
}

/** Marks a topic that was moved out of a group. When two people do that, one list of ends is lost, but no mark. */
export const leftField = (topicId: string) => `left:${topicId}`;

/**
 * The ends of a group, and behind them all its members: somebody may be moving an end away. A
 * portable document names only the ends.
 */
export function runFields({ startNodeId, endNodeId, memberIds = [] }: Run): Fields {
  return {
    ends: [startNodeId, endNodeId, ...memberIds],
    ...Object.fromEntries(memberIds.map((id) => [leftField(id), undefined])),
  };
}

/** Who still belongs to a group that lists its members. */
export function listedMembers(group: Fields): string[] | undefined {
  const listed = Array.isArray(group.ends) ? group.ends.slice(2).map(textOf) : [];
  return listed.length > 0 ? listed.filter((id) => !(leftField(id) in group)) : undefined;
}

export function assetFields(assets: readonly PortableAsset[]): Fields {
  return spread("asset", Object.fromEntries(assets.map(({ id, ...details }) => [id, details])));
}

export function documentFields(document: PortableDocument, bootstrapId: string): Fields {
  return {
    format: FORMAT_NAME,
    formatVersion: FORMAT_VERSION,
    bootstrapId,
    name: document.title,
    ...themeFields(document.theme),
    ...assetFields(document.assets),
    ...spread("ext", document.extensions),
  };
}
