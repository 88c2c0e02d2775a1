import type { AiTaskType } from "@velmora/format";
import { type AppActions, type AppModel, isDraftFor, type Outcome } from "@velmora/model";
import { type PresentationFrame, useOperationRunner } from "@velmora/ui";
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import {
  getMobileAiSessionSnapshot,
  type PendingAiQuote,
  subscribeMobileAiSession,
} from "../session";

export interface AiSheetProps {
  visible: boolean;
  model: AppModel;
  actions: AppActions;
  frame: PresentationFrame;
  reducedMotion?: boolean;
  onClose: () => void;
}

function dismissQuote(): void {
  const { pendingQuote, handlers } = getMobileAiSessionSnapshot();
  if (pendingQuote) handlers.dismissPendingQuote?.();
}

/** A draft for a map shows only with that map, where it opens by itself. */
export function draftShownIn({ aiState: { activeDraft }, document }: AppModel) {
  if (!activeDraft) return null;
  const isHere = activeDraft.taskType === "mindmap" || isDraftFor(document, activeDraft);
  return isHere ? activeDraft : null;
}

/** The confirmed request of this kind, for the open sheet of a map, whose draft is still owed. */
export function useResumedRequest({ document }: AppModel, taskType: AiTaskType, nodeId?: string) {
  const isHere = ({ context }: PendingAiQuote) =>
    !context || (context.documentId === document?.id && context.sheetId === document.activeSheetId);
  const [resumed] = useState(() =>
    getMobileAiSessionSnapshot().quotesInDoubt.find(
      (quote) => quote.taskType === taskType && quote.nodeId === nodeId && isHere(quote),
    ),
  );
  return resumed;
}

/** After an edit of the map, only asking again tells whether the request is still the same. */
function isCurrent({ entries }: AppModel, { context, mapModifiedAt }: PendingAiQuote): boolean {
  return entries.find(({ id }) => id === context?.documentId)?.modifiedAt === mapModifiedAt;
}

/** The way from a form to a draft, as both AI sheets go it: quote, confirmation, wait. */
export function useAiRequest({ visible, frame, model }: AiSheetProps, resumed?: PendingAiQuote) {
  const { aiState } = model;
  const session = useSyncExternalStore(subscribeMobileAiSession, getMobileAiSessionSnapshot);
  const { error, setError, report, runOp } = useOperationRunner();
  const inputChanges = useRef(0);
  const { busy, statusMessage = "" } = aiState;
  // The task may have been started for another map or topic.
  const running = aiState.recentJobs.find(({ id }) => id === session.activeJobId);
  // A quote outlives the sheet that asked for it, and holds in the next only if that resumes its inputs.
  const [askedQuoteId, setAskedQuoteId] = useState(() =>
    resumed && isCurrent(model, resumed) ? resumed.quote.id : undefined,
  );
  const quote = session.pendingQuote?.quote.id === askedQuoteId ? session.pendingQuote : null;

  useEffect(() => {
    if (!visible) return;
    setError("");
    return () => getMobileAiSessionSnapshot().handlers.acknowledgeTrouble?.();
  }, [visible, setError]);

  /** Runs beside whatever else does, since a task is cancelled while its start is still awaited. */
  async function run(operation: () => Outcome | undefined): Promise<boolean> {
    setError("");
    const outcome = operation();
    return outcome ? report(outcome) : false;
  }

  return {
    frame,
    session,
    quote,
    busy,
    statusMessage: running?.title ? `「${running.title}」${statusMessage}` : statusMessage,
    /** No new request can be made, and its file cannot be changed. */
    occupied: busy || session.confirmingQuote || session.uploadingSource,
    alertText: error || aiState.errorMessage || "",
    setAlert: setError,
    run,
    runOnce: runOp,

    /** For every change of an input: a price holds only for what it was asked for. */
    invalidatePendingQuote(): void {
      inputChanges.current += 1;
      // A confirmed quote comes back when the connection fails under its task.
      setAskedQuoteId(undefined);
      dismissQuote();
    },

    async askForQuote(operation: () => Outcome): Promise<void> {
      const changesBefore = inputChanges.current;
      if (!quote) dismissQuote();
      await run(operation);
      if (inputChanges.current !== changesBefore) dismissQuote();
      setAskedQuoteId(getMobileAiSessionSnapshot().pendingQuote?.quote.id);
    },
  };
}

export type AiRequest = ReturnType<typeof useAiRequest>;
