/*
 * Shows one picture on a nearly opaque dark stage, with a button under it. It keeps no state: the
 * button and the stage's own close request both call onClose, and the owner has to answer by
 * passing visible as false.
 */
import { Picture } from "@velmora/platform/Picture";
import {
  AnimatedFullscreenStage,
  CENTERED,
  font,
  PILL,
  padding,
  useReducedMotionPreference,
} from "@velmora/ui";
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { TestId } from "./testIds";

interface ImageLightboxProps {
  visible: boolean;
  /**
   * Drawn whatever visible says, so an owner that keeps the last value while closing leaves the
   * picture unchanged on the stage.
   */
  uri: string;
  testId: TestId;
  onClose: () => void;
}

export function ImageLightbox({ visible, uri, testId, onClose }: ImageLightboxProps) {
  return (
    <AnimatedFullscreenStage
      visible={visible}
      backgroundColor="rgba(8, 10, 9, 0.9)"
      reducedMotion={useReducedMotionPreference()}
      label="大图预览"
      testID={testId("jor-image-lightbox")}
      onRequestClose={onClose}
    >
      <View style={styles.layer}>
        <Picture uri={uri} fit="contain" style={styles.image} />
        <Pressable
          role="button"
          aria-label="关闭大图预览"
          testID={testId("jor-image-lightbox-close")}
          onPress={onClose}
          style={styles.close}
        >
          <Text style={styles.closeText}>关闭预览</Text>
        </Pressable>
      </View>
    </AnimatedFullscreenStage>
  );
}

/**
 * On a layer 800 high the picture takes 640, which leaves 160 for the gap and the button.
 */
const styles = StyleSheet.create({
  layer: { ...CENTERED, flex: 1, gap: 16 },
  image: { width: "100%", height: "80%" },
  close: { ...PILL, ...padding(22, 12), backgroundColor: "rgba(255, 255, 255, 0.18)" },
  closeText: { ...font(14, 20, "600"), color: "#FFFFFF" },
});
