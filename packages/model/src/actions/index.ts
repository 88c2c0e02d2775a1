import type { AiActions, PhotoActions } from "./aiActions";
import type {
  AccountActions,
  CloudDocumentActions,
  PresenceActions,
  SharingActions,
} from "./cloudActions";
import type { BackupActions, TransferActions } from "./deviceActions";
import type { DocumentActions, SheetActions, TopicActions } from "./documentActions";
import type { LibraryActions, ShelfActions, TrashActions } from "./libraryActions";
import type { CastingActions, StageActions } from "./stageActions";

export type * from "./aiActions";
export type * from "./cloudActions";
export type * from "./deviceActions";
export type * from "./documentActions";
export type * from "./libraryActions";
export type * from "./stageActions";

/** Everything that a screen can do. */
export interface AppActions
  extends DocumentActions,
    TopicActions,
    SheetActions,
    LibraryActions,
    ShelfActions,
    TrashActions,
    TransferActions,
    BackupActions,
    AccountActions,
    CloudDocumentActions,
    SharingActions,
    PresenceActions,
    StageActions,
    CastingActions,
    AiActions,
    PhotoActions {}
