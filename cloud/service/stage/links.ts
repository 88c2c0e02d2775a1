import {
  canonicalizeHostedApiBase,
  DEFAULT_CLOUD_API_BASE,
  tryNormalizeApiBase,
  webAppOriginFromApiBase,
} from "@velmora/storage";
import { path } from "../transport";

export function safeNormalizeStageApiBase(apiBase: string): string {
  return tryNormalizeApiBase(apiBase) ?? DEFAULT_CLOUD_API_BASE;
}

function stageLink(view: string, publicationId: string, apiBase: string): string {
  const origin = webAppOriginFromApiBase(safeNormalizeStageApiBase(apiBase));
  return `${origin}/?stage=${view}&publication=${encodeURIComponent(publicationId)}`;
}

/** It names the service only if its own address does not already imply it. */
export function buildStageAudienceUrl(publicationId: string, apiBase: string): string {
  const link = stageLink("audience", publicationId, apiBase);
  const base = safeNormalizeStageApiBase(apiBase);
  const implied = canonicalizeHostedApiBase(`${webAppOriginFromApiBase(base)}/api`);
  return base === implied ? link : `${link}&api=${encodeURIComponent(base)}`;
}

/** The remote token travels in the fragment, which a browser never sends to a server. */
export function buildStageRemoteUrl(publicationId: string, remoteToken: string, apiBase: string) {
  const api = encodeURIComponent(safeNormalizeStageApiBase(apiBase));
  const token = encodeURIComponent(remoteToken);
  return `${stageLink("remote", publicationId, apiBase)}&api=${api}#token=${token}`;
}

/** Where the audience reaches a publication. */
export function stagePublicationUrl(apiBase: string, publicationId: string): string {
  return safeNormalizeStageApiBase(apiBase) + path`/v0/stage/publications/${publicationId}`;
}

export function stagePublicationAssetUrl(apiBase: string, publicationId: string, assetId: string) {
  return stagePublicationUrl(apiBase, publicationId) + path`/assets/${assetId}`;
}
