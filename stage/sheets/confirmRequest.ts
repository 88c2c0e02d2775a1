export interface StageConfirmRequest {
  title?: string;
  description?: string;
  confirmLabel?: string;
  /** True unless it says otherwise. */
  danger?: boolean;
  /** False keeps the sheet open, since the action did not take place. */
  onConfirm(): Promise<unknown>;
}
