import { isRecord, parseJson, readAs, type Subtree } from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { cellKeyPrefix, LocalCell, type Ownership } from "./localCell";

/** In place of a document's id, since a cut branch is in none. */
export const CLIPBOARD = "clipboard";

// The engine checks the branch when it is pasted.
const CutBranchSchema = v.nullable(
  v.custom<Subtree>((value) => isRecord(value) && Array.isArray(value.assets)),
);

/** The branch that was cut last, until it was pasted. Its writer often leaves to look something up. */
export function createCutBranch(id: string, ownership?: Ownership<Subtree | null>) {
  return new LocalCell<Subtree | null>(id, {
    ...ownership,
    kind: "cut",
    initial: null,
    schema: CutBranchSchema,
    maxRecordChars: Number.POSITIVE_INFINITY,
    mergeLoaded: (_loaded, current) => current,
    canReplaceInvalid: () => true,
    label: "剪切的分支",
    invalidAdvice: "",
    saveFailedMessage: "剪切的分支尚未暂存。",
  });
}

const StoredAssetsSchema = v.object({
  value: v.object({ assets: v.array(v.object({ id: v.string() })) }),
});

/** The images of every branch that waits to be pasted, whoever cut it. Rejects when the store fails. */
export async function listCutAssetIds(): Promise<string[]> {
  const keys = await keyValueStore.getAllKeys();
  const cuts = keys.filter((key) => key.startsWith(cellKeyPrefix("cut")));
  const texts = await Promise.all(cuts.map((key) => keyValueStore.getItem(key)));
  return texts.flatMap((text) =>
    (readAs(StoredAssetsSchema, parseJson(text))?.value.assets ?? []).map(({ id }) => id),
  );
}
