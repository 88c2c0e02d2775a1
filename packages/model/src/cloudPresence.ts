export const PRESENCE_HEARTBEAT_MS = 5000;
const PRESENCE_TTL_MS = 45_000;
export const PRESENCE_THROTTLE_MS = 300;

const ANONYMOUS_COLLABORATOR = "协作者";

// biome-ignore format: the two palettes line up by colour index
const COLLAB_PALETTE_LIGHT = ["#536d32", "#1f5fbf", "#9a6700", "#8b3a62", "#3d6b8a", "#6b4f9a", "#b3261e", "#2e7d4f"] as const;
// biome-ignore format: the two palettes line up by colour index
const COLLAB_PALETTE_DARK  = ["#a8bf64", "#8ab4f8", "#efc078", "#f29bc0", "#7fc4e8", "#c4a7f5", "#ff9c94", "#88d49e"] as const;
const COLOR_COUNT = COLLAB_PALETTE_LIGHT.length;

/** Who a session is, and which topic it is on. */
export interface Presence {
  displayName: string;
  nodeId: string | null;
}

/** Another session on the open document. */
export interface PresenceRecord extends Presence {
  sessionId: string;
  colorIndex: number;
  lastSeen: number;
}

export type PresenceMap = Map<string, PresenceRecord>;

export function normalizePresence(displayName: unknown, nodeId: unknown): Presence {
  const trimmed = (value: unknown) => (typeof value === "string" ? value.trim() : "");
  return {
    displayName: trimmed(displayName) || ANONYMOUS_COLLABORATOR,
    nodeId: trimmed(nodeId) || null,
  };
}

/** The name under which the others see this account. */
export function presenceNameOf(email: string): string {
  return email.split("@")[0]?.trim() || email || ANONYMOUS_COLLABORATOR;
}

/** A hash of the id, so that a session has the same colour on every device. */
export function colorIndexFor(sessionId: string): number {
  let hash = 0;
  for (let i = 0; i < sessionId.length; i++) {
    hash = (Math.imul(hash, 31) + sessionId.charCodeAt(i)) | 0;
  }
  return Math.abs(hash) % COLOR_COUNT;
}

export function applyRemotePresence(
  map: PresenceMap,
  { sessionId, displayName, nodeId, now }: Presence & { sessionId: string; now?: number },
): PresenceRecord {
  const record = {
    sessionId,
    ...normalizePresence(displayName, nodeId),
    colorIndex: colorIndexFor(sessionId),
    lastSeen: now ?? Date.now(),
  };
  map.set(sessionId, record);
  return record;
}

/** Drops the sessions that have gone quiet, and tells whether there were any. */
export function expireRemotePresence(map: PresenceMap, now = Date.now(), ttl = PRESENCE_TTL_MS) {
  const stale = [...map.values()].filter(({ lastSeen }) => now - lastSeen > ttl);
  for (const { sessionId } of stale) map.delete(sessionId);
  return stale.length > 0;
}

export function listOnlineCollaborators(map: PresenceMap): PresenceRecord[] {
  return [...map.values()].sort(
    (a, b) => b.lastSeen - a.lastSeen || a.sessionId.localeCompare(b.sessionId),
  );
}

export function collaboratorColor(colorIndex: number, dark: boolean): string {
  const palette = dark ? COLLAB_PALETTE_DARK : COLLAB_PALETTE_LIGHT;
  const position = ((Math.trunc(colorIndex) % COLOR_COUNT) + COLOR_COUNT) % COLOR_COUNT;
  return palette[position] ?? palette[0];
}

/** The one or two characters of an avatar. */
export function collaboratorInitials(displayName: string): string {
  const name = displayName.trim();
  const [first, second] = name;
  if (first === undefined) return "协";
  if (second === undefined || /[\u4e00-\u9fff]/.test(first)) return first;

  const words = name.split(/[\s._@-]+/).filter(Boolean);
  const letters = words.length >= 2 ? words.slice(0, 2).map(([letter]) => letter) : [first, second];
  return letters.join("").toUpperCase();
}

export function groupCollaboratorsByNode(
  collaborators: readonly PresenceRecord[] = [],
): Map<string, PresenceRecord[]> {
  const byNode = new Map<string, PresenceRecord[]>();
  for (const record of collaborators) {
    if (record.nodeId) byNode.set(record.nodeId, [...(byNode.get(record.nodeId) ?? []), record]);
  }
  return byNode;
}
