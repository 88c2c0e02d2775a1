import { createObservable } from "@velmora/format";
import type { AppActions } from "@velmora/model";
import type { StageLink } from "@/device/inbound/links";
import type { LiveModel } from "../document/state/Editor";
import { RouteClosing } from "./routeClosing";

interface ShellState {
  /** A line above the library; empty for none. */
  libraryNotice: string;
  /** What there is to say of something from outside, for the editor that is on screen or opens next. */
  editorNotice: string;
  /** The topic that the next opened document selects first. */
  initialSelectNodeId: string | null;
  /** An encrypted backup that was handed to the application, and waits for its password. */
  pendingEncryptedBackupJson: string | null;
  /** How many maps from outside have opened, each over whatever the library was showing. */
  mapsFromOutside: number;
  stageJoinVisible: boolean;
  stageLink: StageLink | null;
  /** The map that was left is being closed. What is asked for meanwhile only waits its turn. */
  closingLeftMap: boolean;
}

/** What lies between the library and the editor. It knows no views. */
export class Shell {
  readonly state = createObservable<ShellState>({
    libraryNotice: "",
    editorNotice: "",
    initialSelectNodeId: null,
    pendingEncryptedBackupJson: null,
    mapsFromOutside: 0,
    stageJoinVisible: false,
    stageLink: null,
    closingLeftMap: false,
  });
  readonly routes = new RouteClosing((documentId) => void this.closeLeftDocument(documentId));

  constructor(
    readonly liveModel: LiveModel,
    /** The root's latest table. */
    public actions: AppActions,
    readonly navigateToDocument: () => void,
  ) {}

  set(patch: Partial<ShellState>): void {
    this.state.set({ ...this.state.get(), ...patch });
  }

  readonly notify = (libraryNotice: string): void => this.set({ libraryNotice });

  /** Tells a failure where the user is. */
  complain(message: string): void {
    this.set(
      this.routes.editorPresent.get() ? { editorNotice: message } : { libraryNotice: message },
    );
  }

  readonly consumeEditorNotice = (): void => this.set({ editorNotice: "" });

  readonly consumeInitialSelect = (): void => this.set({ initialSelectNodeId: null });

  readonly openStageJoin = (): void => this.set({ stageJoinVisible: true });

  async closeLeftDocument(documentId: string): Promise<void> {
    const { document, busy, saveState } = this.liveModel.get();
    if (document?.id !== documentId || busy || saveState !== "saved") return;
    this.set({ closingLeftMap: true });
    try {
      const result = await this.actions.closeDocument();
      if (!result.ok) this.notify(result.message);
    } catch {
      this.notify("文档已保留，返回后状态尚未确认，请重试。");
    } finally {
      this.set({ closingLeftMap: false });
    }
  }
}
