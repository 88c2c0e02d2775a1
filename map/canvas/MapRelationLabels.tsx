/*
 * Places a pressable pill at the label position of each relation and hands the whole relation to
 * the caller when it is pressed. Position and text come ready from the rendered relations, colours
 * and borders from the theme paint, and one look is shared by all pills.
 */
import type { DocumentRelation } from "@velmora/format";
import {
  type MapThemePaint,
  RELATION_LABEL_FONT_SIZE,
  RELATION_LABEL_MAX_WIDTH,
  type RelationLabelPaint,
  type RenderedRelation,
  rectCenter,
} from "@velmora/geometry";
import { Pressable } from "@velmora/platform/Pressable";
import { CENTERED, font, padding, touches } from "@velmora/ui";
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";

/**
 * The least width and height of the touch area, in layout units, however small the pill inside is.
 */
const TOUCH_SIZE = 44;

interface MapRelationLabelsProps {
  renderedRelations: readonly RenderedRelation[];
  paint: MapThemePaint;
  onRelationPress: ((relation: DocumentRelation) => void) | undefined;
}

function pillLook({ surface, border, radius, borderWidth, underline }: RelationLabelPaint) {
  // An underlined label has a bottom line alone, with neither radius nor other borders; the border
  // colour serves both forms.
  const outline = underline ? { borderBottomWidth: 1.5 } : { borderRadius: radius, borderWidth };
  return { ...outline, backgroundColor: surface, borderColor: border };
}

/** A pill on every relation. Its touch area is no wider than it must be, to spare the topics near it. */
export const MapRelationLabels = memo(function MapRelationLabels(props: MapRelationLabelsProps) {
  const { renderedRelations, paint, onRelationPress } = props;
  const look = pillLook(paint.relationLabel);
  return renderedRelations.map(({ rel, labelText, labelFrame, labelX, labelY }) => {
    // The middle of the label's frame wins; the bare label point stands in when there is no frame.
    const { x, y } = labelFrame ? rectCenter(labelFrame) : { x: labelX, y: labelY };
    // The anchor is as wide as the widest label, so the pill can be centred before its text is
    // measured. With a middle at y 100 it starts at 78, and the 44 units of touch area end at 122.
    // The anchor itself lets touches through, so its empty sides do not block topics.
    const place = { left: x - RELATION_LABEL_MAX_WIDTH / 2, top: y - TOUCH_SIZE / 2 };
    return (
      <View key={rel.id} style={[styles.anchor, touches["box-none"], place]}>
        <Pressable
          testID={`jor-rel-pill-${rel.id}`}
          role="button"
          aria-label={labelText ? `关系线：${labelText}` : "未命名关系线，点击编辑或跳转"}
          disabled={!onRelationPress}
          onPress={() => onRelationPress?.(rel)}
          style={({ pressed }) => [styles.touchArea, pressed && styles.pressed]}
        >
          <View style={[styles.pill, padding(labelText ? 6 : 7, 1), look]}>
            <Text numberOfLines={1} style={[styles.text, { color: paint.relationLabel.text }]}>
              {labelText || "↔"}
            </Text>
          </View>
        </Pressable>
      </View>
    );
  });
});

const styles = StyleSheet.create({
  anchor: { position: "absolute", width: RELATION_LABEL_MAX_WIDTH, alignItems: "center" },
  touchArea: { ...CENTERED, minWidth: TOUCH_SIZE, minHeight: TOUCH_SIZE },
  pressed: { opacity: 0.72 },
  pill: { maxWidth: RELATION_LABEL_MAX_WIDTH },
  text: { ...font(RELATION_LABEL_FONT_SIZE, 16, "600"), textAlign: "center" },
});
