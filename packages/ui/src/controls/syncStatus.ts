/*
 * Turns the sync state of a document into what the user sees: an icon, a colour, a tone and
 * Chinese wording. Both exported resolvers go through `lookOf`, which picks one row of `LOOKS`, so
 * the header and the library agree on which state applies. The header resolver then looks up a
 * real colour in the frame's palette, while the library resolver returns a tone and adds the
 * badges.
 */
import type { DocumentSyncStatus, LibraryEntry } from "@velmora/model";
import type { PaletteColors } from "@velmora/tokens";
import type { Tone } from "../forms/tones";
import type { UiIconName } from "../icons/glyphs";

export interface SyncState {
  syncStatus?: DocumentSyncStatus;
  signedIn?: boolean;
  /** Only false counts as offline. */
  cloudOnline?: boolean;
}

export interface SyncStatusVisual {
  icon: UiIconName;
  color: string;
  accessibilityLabel: string;
}

export interface LibraryEntryStatusInfo {
  statusLabel: string;
  statusTone: Tone;
  roleBadge?: string;
  inboxBadge?: string;
}

interface Look {
  icon: UiIconName;
  ink: keyof PaletteColors;
  tone: Tone;
  label: string;
  /** The library's wording, where it differs. */
  rowLabel?: string;
}

const WAITING = "已保存到本机，等待同步";

/**
 * The `Record` type makes a new `DocumentSyncStatus` fail to compile until it has a row here. The
 * two extra keys are derived in `lookOf` and are not statuses of a document.
 */
const LOOKS: Record<DocumentSyncStatus | "signed-out" | "offline", Look> = {
  "signed-out": { icon: "check", ink: "brand", tone: "muted", label: "已保存到本机" },
  synced: { icon: "cloud-check", ink: "brand", tone: "muted", label: "已同步" },
  syncing: { icon: "cloud-sync", ink: "brand", tone: "accent", label: WAITING },
  pending: { icon: "cloud-upload", ink: "textSecondary", tone: "muted", label: WAITING },
  offline: {
    icon: "cloud-off",
    ink: "warning",
    tone: "warning",
    label: "已保存到本机，联网后同步",
  },
  error: { icon: "cloud-error", ink: "danger", tone: "danger", label: "已保存到本机，同步失败" },
  "cloud-only": {
    icon: "cloud-download",
    ink: "brand",
    tone: "accent",
    label: "云端脑图，轻点拉取",
    rowLabel: "仅在云端 · 点按下载",
  },
  "local-only": {
    icon: "local-device",
    ink: "textSecondary",
    tone: "muted",
    label: "仅保存在本机",
    rowLabel: "仅本机",
  },
};

const ROLE_BADGES = { owner: undefined, editor: "与我共享", viewer: "共享 · 只读" };

function lookOf({ syncStatus = "local-only", signedIn, cloudOnline }: SyncState): Look {
  // Being signed out outranks the status, so even `error` shows the plain check until there is an
  // account.
  if (!signedIn) return LOOKS["signed-out"];
  // Offline replaces only `pending`: `synced` with `cloudOnline: false` still reads "已同步". An
  // undefined `cloudOnline` leaves `pending` as it is.
  return LOOKS[syncStatus === "pending" && cloudOnline === false ? "offline" : syncStatus];
}

export function resolveSyncStatusVisual(
  state: SyncState & { frame: { colors: PaletteColors } },
): SyncStatusVisual {
  const { icon, ink, label } = lookOf(state);
  return { icon, color: state.frame.colors[ink], accessibilityLabel: label };
}

/**
 * `syncStatus` is omitted here so that the entry is its one source.
 */
interface LibraryEntryState extends Omit<SyncState, "syncStatus"> {
  entry: Pick<LibraryEntry, "syncStatus" | "cloudRole">;
  isInbox?: boolean;
}

export function resolveLibraryEntryStatusInfo({
  entry,
  signedIn,
  cloudOnline,
  isInbox,
}: LibraryEntryState): LibraryEntryStatusInfo {
  const { label, rowLabel, tone } = lookOf({ syncStatus: entry.syncStatus, signedIn, cloudOnline });
  return {
    statusLabel: rowLabel ?? label,
    statusTone: tone,
    roleBadge: signedIn && entry.cloudRole ? ROLE_BADGES[entry.cloudRole] : undefined,
    inboxBadge: isInbox ? "收件箱" : undefined,
  };
}
