import { ownValue } from "@velmora/format";
import { useEffect, useState } from "react";
import type { ImageSources } from "./imageAddress";

/** A publication reaches its viewers before its pictures reach the service. */
const RETRY_DELAYS_MS = [500, 1000, 2000, 4000, 8000];

const NOT_TRIED = { attempt: 0, failures: 0, waiting: false };

/**
 * How the loading of one picture stands. One of a publication's own that fails is asked for again a
 * few times, and afresh with every new version. Each `attempt` needs a new picture view.
 */
export function usePictureLoad(assetId: string | null, { published, assetDataUris }: ImageSources) {
  const mayBeLate = published && ownValue(assetDataUris ?? {}, assetId ?? "") !== undefined;
  const version = mayBeLate ? assetDataUris : undefined;
  const [load, setLoad] = useState({ ...NOT_TRIED, version });
  if (load.version !== version) {
    setLoad({ ...NOT_TRIED, version, attempt: load.attempt + (load.waiting ? 1 : 0) });
  }

  const delay = mayBeLate && load.waiting ? RETRY_DELAYS_MS[load.failures - 1] : undefined;
  useEffect(() => {
    if (delay === undefined) return undefined;
    const retry = () => setLoad((now) => ({ ...now, attempt: now.attempt + 1, waiting: false }));
    const timer = setTimeout(retry, delay);
    return () => clearTimeout(timer);
  }, [delay]);

  return {
    attempt: load.attempt,
    failed: load.waiting && delay === undefined,
    onError: () =>
      setLoad((now) => (now.waiting ? now : { ...now, failures: now.failures + 1, waiting: true })),
  };
}
