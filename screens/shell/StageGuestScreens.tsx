/*
 * Shows the form for joining a presentation and, once the shell holds a stage link, the audience
 * viewer or the remote control. The link comes from the form or from InboundQueue, and both write
 * the same field. Closing sets that field to null, which hides the screen.
 */
import { LazyOverlayMount, useLatched } from "@velmora/ui";
import { StageAudienceViewerModal } from "@/stage/live/audience/StageAudienceViewerModal";
import { StageJoinModal } from "@/stage/live/join/StageJoinModal";
import { StageRemoteControlModal } from "@/stage/live/remote/StageRemoteControlModal";
import type { HostedProps } from "./useShell";

/** The ways into someone else's live presentation. */
export function StageGuestScreens(props: HostedProps & { cloudApiBase: string }) {
  const { shell, state, cloudApiBase, frame, reducedMotion } = props;
  const visible = state.stageLink !== null;
  // The screen fades away with its content.
  const link = useLatched(state.stageLink);

  function screen() {
    if (!link) return null;
    // visible follows the current link while the ids come from the latched one, so a closing
    // screen keeps its publication to the end. A link without its own apiBase uses the cloud's.
    const guest = {
      visible,
      reducedMotion,
      publicationId: link.publicationId,
      apiBase: link.apiBase ?? cloudApiBase,
      onClose: () => shell.set({ stageLink: null }),
    };
    // Another link starts afresh.
    const key = JSON.stringify(link);
    return link.kind === "stage-remote" ? (
      <StageRemoteControlModal key={key} {...guest} remoteToken={link.remoteToken} />
    ) : (
      <StageAudienceViewerModal key={key} {...guest} />
    );
  }

  return (
    <>
      <StageJoinModal
        visible={state.stageJoinVisible}
        frame={frame}
        reducedMotion={reducedMotion}
        defaultApiBase={cloudApiBase}
        onClose={() => shell.set({ stageJoinVisible: false })}
        onJoin={(stageLink) => shell.set({ stageJoinVisible: false, stageLink })}
      />
      <LazyOverlayMount visible={visible}>{screen}</LazyOverlayMount>
    </>
  );
}
