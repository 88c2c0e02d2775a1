export const FORMAT_NAME = "tessun";
export const FORMAT_VERSION = "0.1.0";
export const SUPPORTED_FORMAT_VERSIONS: readonly string[] = [FORMAT_VERSION];

export function isSupportedFormatVersion(version: unknown): boolean {
  return typeof version === "string" && SUPPORTED_FORMAT_VERSIONS.includes(version);
}

/** Namespaces under which the format keeps data outside its core fields. */
export const CANVAS_EXTENSION = "org.tessun.canvas";
export const GROUPS_EXTENSION = "org.tessun.groups";
export const LAYOUT_EXTENSION = "org.tessun.layout";
export const CURVE_EXTENSION = "org.tessun.curve";
export const IMAGE_EXTENSION = "org.tessun.image";
export const STAGE_EXTENSION = "org.tessun.stage";
export const MARKERS_EXTENSION = "org.tessun.markers";
export const AI_EXTENSION = "org.tessun.ai";

export const LINK_PATTERN = /^(?:https?:\/\/[^\s]+|mailto:[^\s]+)$/;
export const ASSET_ID_PATTERN = /^sha256:[0-9a-f]{64}$/;
export const NODE_COLOR_PATTERN = /^#(?:[0-9A-Fa-f]{3}|[0-9A-Fa-f]{6}|[0-9A-Fa-f]{8})$/;
/** Themes and groups take exactly six digits, unlike a node's own style. */
export const RGB_COLOR_PATTERN = /^#[0-9A-Fa-f]{6}$/;
