import type { AppActions, AppModel } from "@velmora/model";
import { usePresentationFrame, useReducedMotionPreference } from "@velmora/ui";
import { SafeAreaView } from "react-native-safe-area-context";
import { LibraryScreen } from "@/screens/library/LibraryScreen";

export interface MobilePresentationProps {
  model: AppModel;
  actions: AppActions;
  qaGestureProbe: boolean;
}

export function MobilePresentation({ model, actions }: MobilePresentationProps) {
  const { frame } = usePresentationFrame();
  const reducedMotion = useReducedMotionPreference();
  return (
    <SafeAreaView edges={["top", "left", "right"]} style={frame.styles.screen}>
      <LibraryScreen model={model} actions={actions} frame={frame} reducedMotion={reducedMotion} />
    </SafeAreaView>
  );
}
