/*
 * Draws a wrapping row of round swatches, rings the one whose value equals the current value and
 * passes a pressed swatch's value to onChange. A swatch without a value is marked 默 and passes
 * that missing value on.
 */
import { font, type PresentationFrame, Tappable } from "@velmora/ui";
import { Text, View } from "react-native";
import { dialogStyles } from "./dialogStyles";
import type { Swatch } from "./tables";

interface SwatchRowProps {
  frame: PresentationFrame;
  swatches: readonly Swatch[];
  value: string | undefined;
  onChange: (value: string | undefined) => void;
  /** Both are followed by the swatch's label. */
  labelPrefix: string;
  testIDPrefix?: string;
  waiting?: boolean;
}

export function SwatchRow({ frame, swatches, value, onChange, ...row }: SwatchRowProps) {
  const { colors } = frame;
  return (
    <View style={dialogStyles.swatchRow}>
      {swatches.map((swatch) => {
        // An undefined value selects the swatch that has none itself. A value that is not in the
        // list leaves the row without a ring.
        const selected = swatch.value === value;
        const face = [
          dialogStyles.swatchCircle,
          { backgroundColor: swatch.shown ?? swatch.value ?? colors.canvas },
          // The gap between ring and colour keeps the choice visible on a swatch as green as the ring.
          selected
            ? { ...RINGED, borderColor: colors.surface }
            : { borderWidth: 1, borderColor: colors.border },
        ];
        // The label is the key and also ends the testID, so labels must be unique within a row.
        return (
          <Tappable
            key={swatch.label}
            frame={frame}
            label={row.labelPrefix + swatch.label}
            testID={row.testIDPrefix && row.testIDPrefix + swatch.label}
            aria-selected={selected}
            waiting={row.waiting}
            hitSlop={3}
            onPress={() => onChange(swatch.value)}
            style={[
              dialogStyles.swatchCircle,
              selected && { borderWidth: 2.5, borderColor: colors.brand },
            ]}
          >
            <View style={face}>
              {!swatch.value && <Text style={[GLYPH, { color: colors.textSecondary }]}>默</Text>}
            </View>
          </Tappable>
        );
      })}
    </View>
  );
}

/**
 * Fits inside the selection ring: a circle of 32 less a border of 2.5 on both sides leaves 27. The
 * face's own border of 2 then leaves 23 for the colour.
 */
const RINGED = { width: 27, height: 27, borderWidth: 2 };
const GLYPH = font(10, 14, "600");
