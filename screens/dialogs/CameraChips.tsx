/*
 * Draws a row of chips that move and scale the map. Zooming out, zooming in and resetting leave
 * the surrounding dialog open for another press, while fitting, locating and switching the minimap
 * run their command and then ask the owner to close. Scale and minimap state arrive as props, so
 * the labels change only when the owner passes new ones.
 */
import { Chip, ChipRow, type PresentationFrame, SectionLabel } from "@velmora/ui";

export interface ZoomControls {
  scale: number;
  minimapOpen: boolean;
  onZoomOut: () => void;
  onZoomReset: () => void;
  onZoomIn: () => void;
  onFit: () => void;
  onLocate: () => void;
  /**
   * Gets the wanted state, not the present one. Without this handler the minimap chip is not
   * drawn.
   */
  onToggleMinimap?: (open: boolean) => void;
}

interface CameraChipsProps extends ZoomControls {
  frame: PresentationFrame;
  onClose: () => void;
}

export function CameraChips({ frame, scale, minimapOpen, onClose, ...camera }: CameraChipsProps) {
  // The check below narrows this constant inside the press handler too, which it would not do for
  // a property of camera.
  const { onToggleMinimap } = camera;
  // A scale of 0.756 shows as 76%; NaN or an infinite scale shows as 100%.
  const percent = Math.round((Number.isFinite(scale) ? scale : 1) * 100);
  const thenClose = (command: () => void) => () => {
    command();
    onClose();
  };
  // Spread first into each chip, so the percentage chip's own style replaces TIGHT whole instead
  // of merging with it.
  const chip = { frame, style: TIGHT };
  return (
    <>
      <SectionLabel frame={frame}>画布缩放与定位</SectionLabel>
      <ChipRow>
        <Chip
          {...chip}
          label="−"
          accessibilityLabel="缩小画布"
          testID="jor-phone-zoom-out"
          onPress={camera.onZoomOut}
        />
        <Chip
          {...chip}
          label={`${percent}%`}
          accessibilityLabel="重置为 100%"
          testID="jor-phone-zoom-reset"
          onPress={camera.onZoomReset}
          style={STEADY}
          textStyle={{ fontVariant: ["tabular-nums"] }}
        />
        <Chip
          {...chip}
          label="+"
          accessibilityLabel="放大画布"
          testID="jor-phone-zoom-in"
          onPress={camera.onZoomIn}
        />
        <Chip
          {...chip}
          label="适应"
          testID="jor-phone-zoom-fit"
          onPress={thenClose(camera.onFit)}
        />
        <Chip
          {...chip}
          label="定位"
          testID="jor-phone-zoom-locate"
          onPress={thenClose(camera.onLocate)}
        />
        {onToggleMinimap && (
          <Chip
            {...chip}
            label={minimapOpen ? "隐藏小地图" : "小地图"}
            testID="jor-phone-minimap-toggle"
            selected={minimapOpen}
            onPress={thenClose(() => onToggleMinimap(!minimapOpen))}
          />
        )}
      </ChipRow>
    </>
  );
}

const TIGHT = { flexGrow: 1, minWidth: 36, paddingHorizontal: 6 };
/** Wide enough for every percentage, so that "+" stays under the finger. */
const STEADY = { flexGrow: 1, width: 58, paddingHorizontal: 0 };
