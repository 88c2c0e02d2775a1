import { LazyOverlayMount, useLatched } from "@velmora/ui";
import { StageAudienceViewerModal } from "@/stage/live/audience/StageAudienceViewerModal";
import { StageJoinModal } from "@/stage/live/join/StageJoinModal";
import { StageRemoteControlModal } from "@/stage/live/remote/StageRemoteControlModal";
import type { HostedProps } from "./useShell";

/** The ways into someone else's live presentation. */
export function StageGuestScreens({ shell, state, model, frame, reducedMotion }: HostedProps) {
  const visible = state.stageLink !== null;
  // The screen fades away with its content.
  const link = useLatched(state.stageLink);

  function screen() {
    if (!link) return null;
    const props = {
      visible,
      reducedMotion,
      publicationId: link.publicationId,
      apiBase: link.apiBase ?? model.cloudApiBase,
      onClose: () => shell.set({ stageLink: null }),
    };
    // Another link starts afresh.
    const key = JSON.stringify(link);
    return link.kind === "stage-remote" ? (
      <StageRemoteControlModal key={key} {...props} remoteToken={link.remoteToken} />
    ) : (
      <StageAudienceViewerModal key={key} {...props} />
    );
  }

  return (
    <>
      <StageJoinModal
        visible={state.stageJoinVisible}
        frame={frame}
        reducedMotion={reducedMotion}
        defaultApiBase={model.cloudApiBase}
        onClose={() => shell.set({ stageJoinVisible: false })}
        onJoin={(stageLink) => shell.set({ stageJoinVisible: false, stageLink })}
      />
      <LazyOverlayMount visible={visible}>{screen}</LazyOverlayMount>
    </>
  );
}
