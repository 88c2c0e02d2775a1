import {
  FORMAT_NAME,
  isRecord,
  isSupportedFormatVersion,
  type PortableAsset,
  PortableAssetSchema,
} from "@velmora/format";
import * as v from "valibot";
import type { DocumentContent, Sheet } from "../content";
import { refuse } from "../refuse";
import { readTheme } from "../theme";
import { type Fields, gather, REMOVED, textOf } from "./fields";
import { type ItemKey, META, type Replica } from "./Replica";
import { distinctId, isSheetShown, readSheet, topicDataOf } from "./readSheet";

export function checkFormatVersion(version: unknown): void {
  if (isSupportedFormatVersion(version)) return;
  refuse("FORMAT_VERSION_UNSUPPORTED", "这份脑图的格式版本暂不支持，请更新应用后再试。");
}

export function refuseForeign(): never {
  return refuse("FORMAT_INVALID", "这不是有效的脑图数据，无法读取。");
}

/** Names the document's history. Refuses what is not a document of ours. */
export function readBootstrapId(replica: Replica): string {
  const { format, formatVersion, bootstrapId } = replica.fields(META);
  // Checked before the version, so that foreign data is refused as invalid and not as too new.
  if (format !== FORMAT_NAME || !textOf(bootstrapId)) refuseForeign();
  checkFormatVersion(formatVersion);
  return textOf(bootstrapId);
}

/** When devices have deleted every sheet between them, the one deleted last stays. */
function shownSheetKeys(replica: Replica): ItemKey[] {
  const all = replica.children(META);
  const shown = all.filter((key) => isSheetShown(replica, key));
  const removedAt = (key: ItemKey) => Number(replica.fields(key)[REMOVED] ?? 0);
  // With sheets removed at 5 and 9, the one from 9 stays. The copy keeps `sort` from reordering
  // the list that `children` returned.
  return shown.length > 0
    ? shown
    : [...all].sort((a, b) => removedAt(b) - removedAt(a)).slice(0, 1);
}

/**
 * Assets come in the order of their first use, and those that no topic names are left out.
 */
function readAssets(meta: Fields, sheets: Sheet[]): PortableAsset[] {
  const ids = new Set<string>();
  for (const { topics } of sheets) {
    for (const { data } of topics.values()) {
      if (data.assetIds) for (const id of data.assetIds) ids.add(id);
    }
  }
  return [...ids].map((id) => {
    const details = meta[`asset:${id}`];
    // The id goes last, so a stored one cannot replace the id that the topics use.
    const asset = v.safeParse(PortableAssetSchema, { ...(isRecord(details) && details), id });
    return asset.success ? asset.output : { id, mimeType: "image/png" };
  });
}

/** Has the replica go on with the objects that were read from its snapshot before. */
export function resumeContent(replica: Replica, { sheets }: DocumentContent): void {
  for (const { topics } of sheets) {
    for (const { key, data } of topics.values()) topicDataOf(replica.fields(key), data);
  }
}

export function readContent(replica: Replica): DocumentContent {
  const bootstrapId = readBootstrapId(replica);
  const ids = new Set<string>();
  const readings = shownSheetKeys(replica).flatMap((key) => {
    const id = distinctId(replica.fields(key), key, ids);
    ids.add(id);
    // A sheet that cannot be read drops out, but its id stays taken.
    return readSheet(replica, key, id) ?? [];
  });
  const sheets = readings.map(({ sheet }) => sheet);
  const meta = replica.fields(META);
  return {
    bootstrapId,
    title: textOf(meta.name),
    theme: readTheme(meta),
    extensions: gather("ext", meta),
    sheets: [sheets[0] ?? refuseForeign(), ...sheets.slice(1)],
    assets: readAssets(meta, sheets),
    revived: readings.flatMap(({ revived }) => revived),
  };
}
