/*
 * Draws the branch pictures of the library as SVG: a small glyph, the artwork for an empty state
 * and a diagram of an entry's first branches. The first two are fixed drawings that take only
 * colours and sizes from outside. The diagram turns the branches into one to three labels, picks
 * connector positions for that number, and then draws curves and text pills from the same
 * positions so that both sides match.
 */
import type { LibraryEntry } from "@velmora/model";
import { type PresentationFrame, touches } from "@velmora/ui";
import { Text, View } from "react-native";
import Svg, { Circle, Path } from "react-native-svg";

/**
 * SVG fills a path by default, which would turn these open curves into solid shapes.
 */
const LINE = { fill: "none", strokeLinecap: "round" } as const;

/**
 * Coordinates belong to the 24-unit view box, so size scales the whole drawing. The root circle is
 * painted after the curves and hides their start: it reaches x = 8.1, and they begin at 7.
 */
function BranchGlyph({
  brand,
  stroke,
  size = 20,
}: {
  brand: string;
  stroke: string;
  size?: number;
}) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24">
      <Path
        {...LINE}
        d="M7 12C11 12 11 7 16 7M7 12C11 12 11 17 16 17"
        stroke={stroke}
        strokeWidth={1.7}
      />
      <Circle cx={5.5} cy={12} r={2.6} fill={brand} />
      {[7, 17].map((y) => (
        <Circle key={y} cx={17.5} cy={y} r={2.1} fill="none" stroke={stroke} strokeWidth={1.6} />
      ))}
    </Svg>
  );
}

/** The glyph on its tile, as it stands in front of every document. */
export function DocumentGlyph({ frame: { colors, styles } }: { frame: PresentationFrame }) {
  return (
    <View style={styles.documentGlyph}>
      <BranchGlyph brand={colors.brand} stroke={colors.textSecondary} />
    </View>
  );
}

/**
 * The y values also serve as React keys, so they must differ.
 */
const LEAVES = [
  { x: 88, y: 16 },
  { x: 90, y: 34 },
  { x: 88, y: 52 },
];

export function EmptyBranchArtwork({
  brand,
  border,
  surface,
}: Record<"brand" | "border" | "surface", string>) {
  // Each curve starts just outside the root ring (26 + 15 = 41) and stops 12 short of the leaf
  // centre. The first leaf gives "M42 34C58 34 58 16 76 16", which ends 3 before its circle of
  // radius 9.
  const branches = LEAVES.map(({ x, y }) => `M42 34C58 34 58 ${y} ${x - 12} ${y}`).join("");
  return (
    <Svg aria-hidden width={116} height={68} viewBox="0 0 116 68">
      <Path {...LINE} d={branches} stroke={border} strokeWidth={1.8} />
      <Circle cx={26} cy={34} r={15} fill={surface} stroke={brand} strokeWidth={1.6} />
      <Circle cx={26} cy={34} r={4} fill={brand} />
      {LEAVES.map(({ x, y }) => (
        <Circle key={y} cx={x} cy={y} r={9} fill={surface} stroke={border} strokeWidth={1.5} />
      ))}
    </Svg>
  );
}

/**
 * The ends are the heights at which the curves meet the pills, spaced evenly around the middle.
 * Any count other than 1 or 2 gets three ends, which is sound because branchLabels returns one to
 * three labels.
 */
function connectorShape(count: number) {
  if (count === 1) return { height: 32, ends: [16] };
  return count === 2 ? { height: 48, ends: [10, 38] } : { height: 66, ends: [9, 33, 57] };
}

/**
 * Never returns an empty list, so the diagram has at least one pill. Five branches A to E become
 * "A", "B" and "C  +2": the third label carries the number of branches left out.
 */
function branchLabels(branches: readonly string[]): string[] {
  if (branches.length === 0) return ["轻点打开，展开第一条分支"];
  if (branches.length <= 3) return [...branches];
  return [...branches.slice(0, 2), `${branches[2]}  +${branches.length - 3}`];
}

/** The central topic and the first branches of a map, for the featured card. */
export function MiniBranchDiagram({
  entry,
  frame: { colors, styles },
}: {
  entry: LibraryEntry;
  frame: PresentationFrame;
}) {
  const labels = branchLabels(entry.branches ?? []);
  const { height, ends } = connectorShape(labels.length);
  // Both control points share x = 15, so a curve leaves the root and reaches its pill
  // horizontally. With two labels the middle is 24 and the first path is "M2 24C15 24 15 10 28
  // 10".
  const middle = height / 2;
  const first = { stroke: colors.brand, strokeOpacity: 0.55, strokeWidth: 1.8 };
  const other = { stroke: colors.border, strokeOpacity: 0.95, strokeWidth: 1.4 };

  return (
    <View aria-hidden style={[styles.featuredDiagramBox, touches.none]}>
      <View style={styles.featuredRootPill}>
        <Text numberOfLines={1} style={styles.featuredRootPillText}>
          {entry.rootTitle || entry.title || "中心主题"}
        </Text>
      </View>
      <Svg width={30} height={height} viewBox={`0 0 30 ${height}`}>
        {ends.map((end, index) => (
          <Path
            key={end}
            {...LINE}
            {...(index === 0 ? first : other)}
            d={`M2 ${middle}C15 ${middle} 15 ${end} 28 ${end}`}
          />
        ))}
        <Circle cx={2.5} cy={middle} r={2.2} fill={colors.brand} />
      </Svg>
      <View style={styles.featuredBranchesCol}>
        {ends.map((end, index) => (
          <View key={end} style={styles.featuredBranchPill}>
            <Text numberOfLines={1} style={styles.featuredBranchText}>
              {labels[index]}
            </Text>
          </View>
        ))}
      </View>
    </View>
  );
}
