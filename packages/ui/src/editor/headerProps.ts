/*
 * Declares the one props type that the editor's header and its parts share. It includes the frame
 * and the sync state, so `HeaderDocument` can hand its props directly to
 * `resolveSyncStatusVisual`.
 */
import type { SyncState } from "../controls/syncStatus";
import type { ViewSwitchProps } from "./ViewSegmentedControl";

export interface EditorHeaderProps extends ViewSwitchProps, SyncState {
  title: string;
  /** The save state as a sentence. */
  saveLabel: string;
  saveError?: boolean;
  editing?: boolean;
  readonly?: boolean;
  canUndo?: boolean;
  canRedo?: boolean;
  canAddSibling?: boolean;
  inspectorOpen?: boolean;
  findOpen?: boolean;
  onBack: () => void;
  onMore: () => void;
  onFit: () => void;
  onLocate: () => void;
  onUndo: () => void;
  onRedo: () => void;
  onEditNode: () => void;
  onAddChild: () => void;
  /**
   * Optional: without it the wide header leaves the sibling button out.
   */
  onAddSibling?: () => void;
  onNodeMore: () => void;
  onToggleInspector: () => void;
  onOpenSheets: () => void;
  onOpenTheme: () => void;
  onOpenFind: () => void;
  onOpenStage: () => void;
  onOpenExport: () => void;
  onOpenAi: () => void;
}
