/*
 * Asks the user to confirm a request, runs its action and closes unless that action resolves to
 * false. Visibility follows the live request, while the texts come from a held copy of it.
 * Progress and failure text belong to the caller, who passes them in as busy and errorText.
 */
import { font } from "@velmora/ui";
import { useState } from "react";
import { Text, View } from "react-native";
import { StageButton } from "../controls/StageButton";
import { StageSheetFrame, type StageSheetProps } from "../controls/StageSheetFrame";
import { stageStyles } from "../controls/themeStyles";
import type { StageConfirmRequest } from "./confirmRequest";

interface StageConfirmSheetProps extends StageSheetProps {
  request: StageConfirmRequest | null;
  busy: boolean;
  errorText: string;
}

export function StageConfirmSheet({ request, busy, errorText, ...sheet }: StageConfirmSheetProps) {
  // The texts stay while the sheet slides away.
  const [shown, setShown] = useState(request);
  // Setting state during render makes React render again before it draws the children, so a new
  // request does not appear with the previous texts. The inequality ends this after one extra
  // pass, and a null request leaves the held copy alone.
  if (request && request !== shown) setShown(request);
  const { title = "确认操作", description, confirmLabel = "确认", danger = true } = shown ?? {};
  const { theme, onClose } = sheet;
  const { row, fill } = stageStyles(theme);

  // Uses the live request rather than the held copy, so a press while the sheet slides away does
  // nothing. Only the exact value false keeps the sheet open; an action that resolves to undefined
  // closes it.
  async function confirm() {
    if (request && !busy && (await request.onConfirm()) !== false) onClose();
  }

  return (
    <StageSheetFrame
      {...sheet}
      visible={request !== null}
      title={title}
      closeLabel="取消并关闭"
      testID="jor-stage-confirm-sheet"
    >
      {description ? (
        <Text style={[font(14, 21), { color: theme.muted }]}>{description}</Text>
      ) : null}
      {errorText ? (
        <Text role="alert" style={[font(13, 19), { color: theme.danger }]}>
          {errorText}
        </Text>
      ) : null}
      <View style={row}>
        <StageButton
          theme={theme}
          label="取消"
          testID="jor-stage-confirm-cancel"
          disabled={busy}
          onPress={onClose}
          style={fill}
        />
        <StageButton
          theme={theme}
          label={busy ? undefined : confirmLabel}
          accessibilityLabel={confirmLabel}
          testID="jor-stage-confirm-ok"
          look={danger ? "danger" : "primary"}
          spinning={busy}
          disabled={busy}
          onPress={confirm}
          style={fill}
        />
      </View>
    </StageSheetFrame>
  );
}
