import type { StageScene } from "@velmora/format";
import type { StageSheetProps } from "../controls/StageSheetFrame";

/** What the sheets that jump to a scene take. */
export interface SceneChoiceProps extends StageSheetProps {
  visible: boolean;
  activeScenes: StageScene[];
  detourScenes: StageScene[];
  currentSceneId?: string;
  onSelectMainScene(index: number): void;
  onEnterDetourScene(sceneId: string): void;
}

/** Choosing a scene also closes the sheet. */
export function sceneChoices({ onSelectMainScene, onEnterDetourScene, onClose }: SceneChoiceProps) {
  const thenClose =
    <Choice>(choose: (choice: Choice) => void) =>
    (choice: Choice) =>
    () => {
      choose(choice);
      onClose();
    };
  return { main: thenClose(onSelectMainScene), detour: thenClose(onEnterDetourScene) };
}
