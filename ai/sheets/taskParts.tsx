// The steps of a paid task, as both AI sheets show them.
import { BusyRow, ButtonRow, Card, Description, ROW, SheetButton } from "@velmora/ui";
import { StyleSheet, View } from "react-native";
import type { PendingAiQuote } from "../session";
import type { AiRequest } from "./useAiRequest";
import { Warnings } from "./Warnings";
import type { SheetWording } from "./wording";

/**
 * `request` brings the state and the operations, `wording` the texts and test identifiers in which
 * the sheets differ.
 */
export interface TaskPartProps {
  request: AiRequest;
  wording: SheetWording;
}

/**
 * Shows the price of a pending quote and asks for a decision. Confirming passes the quote's id to
 * the session's handler through `request.run`. Cancelling uses `invalidatePendingQuote`, which
 * makes the request forget which quote it asked for as well as dismissing it in the session.
 */
export function QuoteCard({
  request,
  wording,
  pending,
}: TaskPartProps & { pending: PendingAiQuote }) {
  const { frame, session } = request;
  const { idPrefix } = wording;
  const { quote, privateExcludedCount } = pending;
  // May be absent; the confirm button is then disabled, while the quote can still be cancelled.
  const confirm = session.handlers.confirmPendingQuote;
  // Covers the confirmation itself as well as a running request, so a quote can be neither
  // confirmed twice nor cancelled halfway.
  const locked = request.busy || session.confirmingQuote;
  // When private nodes were left out, the card states their number itself and drops quote warnings
  // that mention them, so the user does not read it twice. With a count of 0 such warnings stay.
  const excludesPrivate = privateExcludedCount > 0;
  return (
    <Card
      frame={frame}
      tone="accent"
      title={`报价确认 · 预计消耗 ${quote.pricePoints} 点`}
      testID={`${idPrefix}-quote-card`}
    >
      <Description frame={frame}>范围：{pending.sourceName ?? pending.topicSummary}</Description>
      {excludesPrivate && (
        <Description frame={frame} tone="accent" testID={`${idPrefix}-private-excluded-notice`}>
          · 已自动排除 {privateExcludedCount} 个私密节点，不会发送给模型
        </Description>
      )}
      <Warnings
        frame={frame}
        texts={quote.warnings.filter((text) => !(excludesPrivate && text.includes("私密节点")))}
      />
      <Description frame={frame}>
        合格草稿交付后扣除；交付前取消或技术失败释放预占。采纳、编辑预览和撤销免费。
      </Description>
      <ButtonRow>
        <SheetButton
          grow
          frame={frame}
          label="取消报价"
          testID={`${idPrefix}-quote-cancel`}
          disabled={locked}
          onPress={request.invalidatePendingQuote}
        />
        <SheetButton
          grow
          frame={frame}
          variant="primary"
          icon="ai"
          label={wording.confirmQuote(quote.pricePoints)}
          testID={`${idPrefix}-quote-confirm`}
          disabled={locked || !confirm}
          onPress={() => request.run(() => confirm?.(quote.id))}
        />
      </ButtonRow>
    </Card>
  );
}

/**
 * Appears only while the request is busy, with the current status message or, if that is empty,
 * the sheet's general working text.
 */
export function RunningRow({ request, wording }: TaskPartProps) {
  const { frame, busy, statusMessage } = request;
  // Without this handler the row shows progress but no cancel button. Cancelling goes through
  // `run`, which does not wait for the operation already under way.
  const cancel = request.session.handlers.cancelRunningPoll;
  if (!busy) return null;
  return (
    <View style={own.running}>
      <View style={frame.styles.flex}>
        <BusyRow frame={frame} text={statusMessage || wording.working} />
      </View>
      {cancel && (
        <SheetButton
          small
          frame={frame}
          variant="danger"
          label="取消任务"
          testID={`${wording.idPrefix}-cancel-running`}
          onPress={() => request.run(cancel)}
        />
      )}
    </View>
  );
}

const own = StyleSheet.create({ running: { ...ROW, gap: 10 } });
