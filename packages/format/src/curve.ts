import { isFiniteNumber, isOneOf, isRecord } from "./guards";

export const CURVE_SIDES = ["top", "right", "bottom", "left"] as const;
export type CurveSide = (typeof CURVE_SIDES)[number];

const MAX_CURVE_COORDINATE = 10000;

/** A relation's manual curve. The control points are offsets from the anchors on the two sides. */
export interface RelationCurve {
  fromSide?: CurveSide;
  toSide?: CurveSide;
  c1?: { x: number; y: number };
  c2?: { x: number; y: number };
}

const CONTROL_POINTS = [
  ["c1", "起点控制点"],
  ["c2", "终点控制点"],
] as const;
const SIDES = [
  ["fromSide", "起点附着边无效"],
  ["toSide", "终点附着边无效"],
] as const;

function parseControlPoint(value: unknown): { x: number; y: number } | { fault: string } {
  if (!isRecord(value)) return { fault: "必须是包含 x 和 y 坐标的对象" };
  const { x, y } = value;
  if (!isFiniteNumber(x) || !isFiniteNumber(y)) return { fault: "坐标必须是有限数字" };
  if (Math.max(Math.abs(x), Math.abs(y)) > MAX_CURVE_COORDINATE) {
    return { fault: "坐标超出画布允许范围" };
  }
  // Adding zero turns a rounded -0 into 0.
  return { x: Math.round(x) + 0, y: Math.round(y) + 0 };
}

/** Keeps the sound fields of a stored curve; with none left there is no curve. */
export function readRelationCurve(value: unknown): RelationCurve | undefined {
  if (!isRecord(value)) return undefined;
  const curve: RelationCurve = {};
  for (const [key] of CONTROL_POINTS) {
    const point = parseControlPoint(value[key]);
    if (!("fault" in point)) curve[key] = point;
  }
  for (const [key] of SIDES) {
    const side = value[key];
    if (isOneOf(CURVE_SIDES, side)) curve[key] = side;
  }
  return Object.keys(curve).length > 0 ? curve : undefined;
}

/** The first fault of a curve, or undefined when it is sound. */
export function checkRelationCurve(value: unknown): string | undefined {
  if (!isRecord(value)) return "关系曲线数据无效";
  for (const [key, label] of CONTROL_POINTS) {
    if (value[key] === undefined) continue;
    const point = parseControlPoint(value[key]);
    if ("fault" in point) return label + point.fault;
  }
  for (const [key, fault] of SIDES) {
    if (value[key] !== undefined && !isOneOf(CURVE_SIDES, value[key])) return fault;
  }
  return readRelationCurve(value) ? undefined : "关系曲线至少需要包含一个控制点或附着边";
}

/** The same curve for a relation whose ends are swapped. */
export function reverseRelationCurve({ c1, c2, fromSide, toSide }: RelationCurve) {
  return readRelationCurve({ c1: c2, c2: c1, fromSide: toSide, toSide: fromSide });
}
