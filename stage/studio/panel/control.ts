import type { StageCommand } from "@velmora/format";
import type { UiIconName } from "@velmora/ui";
import type { StageConfirmRequest } from "../../sheets/confirmRequest";

/** One button of the studio. Most send a command; the others say what to `run`. */
export type Control = {
  label: string;
  testID?: string;
  accessibilityLabel?: string;
  icon?: UiIconName;
  dot?: string;
  look?: "primary" | "destructive";
  selected?: boolean;
  maxLabelWidth?: number;
  /** False leaves it out. */
  shown?: boolean;
  /** On top of the panel's lock, which holds while it is busy or read-only. */
  disabled?: boolean;
  /** It changes nothing, so the lock does not hold for it. */
  unlocked?: boolean;
  /** Asked before it acts. */
  confirm?: Omit<StageConfirmRequest, "onConfirm">;
} & ({ command: StageCommand } | { run(): unknown });
