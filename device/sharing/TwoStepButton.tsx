import { type PresentationFrame, SheetButton } from "@velmora/ui";

interface TwoStepButtonProps {
  frame: PresentationFrame;
  label: string;
  testID: string;
  confirmTestID: string;
  asking: boolean;
  disabled: boolean;
  onAsk: (asking: boolean) => void;
  onConfirm: () => void;
}

/** A destructive action of a list row, which asks for a second tap in the same row. */
export function TwoStepButton(props: TwoStepButtonProps) {
  const { frame, label, asking, disabled, onAsk } = props;
  return (
    <>
      <SheetButton
        small
        frame={frame}
        variant="danger"
        testID={asking ? props.confirmTestID : props.testID}
        label={asking ? `确认${label}` : label}
        disabled={disabled}
        onPress={asking ? props.onConfirm : () => onAsk(true)}
      />
      {asking && <SheetButton small frame={frame} label="取消" onPress={() => onAsk(false)} />}
    </>
  );
}
