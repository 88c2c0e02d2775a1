import { createObservable, type StageCommand, type StagePayload } from "@velmora/format";
import type { ActionResult, AppActions } from "@velmora/model";
import {
  type BusyAction,
  openingState,
  type StageSheet,
  type StageState,
  stageKeyOf,
  withStage,
} from "./stageState";

/** What the screen's owner provides. It is read at each use, so it may change at any time. */
export interface StageHost {
  actions: AppActions;
  readonly?: boolean;
  onStageChange?(stage: StagePayload): void;
  onClose(): void;
  dismissKeyboard(): void;
}

interface Task {
  busyAction: BusyAction;
  /** Said when the task throws something without a message. */
  fallback: string;
  reportsTo?: "notice" | "sheetError";
}

export const COMMAND_TASK: Task = { busyAction: "command", fallback: "演说操作未生效。" };

/** The fields of a successful result. A failure ends the task around it with its message. */
export function required<Fields>(result: ActionResult<Fields>) {
  if (!result.ok) throw new Error(result.message);
  return result;
}

/** The stage screen's state, and the few ways in which its routines change it. */
export function createStageStore(initial: StagePayload, host: () => StageHost) {
  const { get, set, subscribe } = createObservable(openingState(initial));
  const update = (patch: Partial<StageState>) => set({ ...get(), ...patch });

  /** Shows what an operation returned. An answer that comes too late must not reopen the screen. */
  function showStage(stage: StagePayload) {
    const state = get();
    if (!state.isOpen || stageKeyOf(stage) !== stageKeyOf(state.stage)) return;
    set(withStage(state, stage));
    host().onStageChange?.(stage);
  }

  /** Keeps the screen busy for the length of a task, and reports its failure. True if it ran through. */
  async function run(
    { busyAction, fallback, reportsTo = "notice" }: Task,
    task: () => Promise<unknown>,
  ): Promise<boolean> {
    update({ running: [...get().running, busyAction], notice: "", sheetError: "" });
    try {
      await task();
      return true;
    } catch (error) {
      // A sheet that was closed in the meantime can no longer say it.
      const line = get().sheet ? reportsTo : "notice";
      update({ [line]: (error instanceof Error && error.message) || fallback });
      return false;
    } finally {
      const { running } = get();
      const own = running.indexOf(busyAction);
      update({ running: running.filter((_, index) => index !== own) });
    }
  }

  /** The operations that change something: none while the document is read-only. */
  const editing = (): Partial<AppActions> => (host().readonly ? {} : host().actions);

  /** Sends a command from inside a task, and shows the result. */
  async function apply(command: StageCommand): Promise<StagePayload> {
    const { applyStageCommand } = editing();
    if (!applyStageCommand) throw new Error(COMMAND_TASK.fallback);
    const { stage } = required(await applyStageCommand(command));
    showStage(stage);
    return stage;
  }

  return {
    get,
    set,
    subscribe,
    update,
    host,
    editing,
    showStage,
    run,
    apply,
    /** Tells of a success, unless the task has already brought news about the cloud draft. */
    announce: (notice: string) => update({ notice: get().notice || notice }),
    showSheet: (sheet: StageSheet | null) => update({ sheet, sheetError: "" }),
  };
}

export type StageStore = ReturnType<typeof createStageStore>;
