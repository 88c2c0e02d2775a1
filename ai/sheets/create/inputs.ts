/*
 * Defines what the user can enter for a new map or presentation, the choices offered for it, and
 * the step from those inputs to a quote request. Texts are trimmed only when the request is made,
 * so the form can keep them exactly as typed. The mode decides which action runs and which inputs
 * are sent along.
 */
import {
  type AiDetail,
  type AiPurpose,
  type AiSourceFile,
  type AppActions,
  failure,
  type Outcome,
} from "@velmora/model";

export type CreateMode = "mindmap" | "presentation";

/** All that shapes the request, its reference file aside. */
export interface CreateInputs {
  mode: CreateMode;
  /** The topic of a map, or the goal of a presentation. */
  topic: string;
  audience: string;
  targetMinutes: number;
  purpose: AiPurpose;
  detail: AiDetail;
  instruction: string;
}

/**
 * Holds the free texts only; spread over existing inputs, it leaves mode, length, purpose and
 * detail as they are.
 */
export const BLANK_TEXTS = { topic: "", audience: "", instruction: "" };

export const MODES: readonly { id: CreateMode; label: string }[] = [
  { id: "mindmap", label: "生成新脑图" },
  { id: "presentation", label: "AI 生成演说路线" },
];

export const PURPOSES: readonly { id: AiPurpose; label: string }[] = [
  { id: "understand", label: "理解脉络" },
  { id: "plan", label: "行动计划" },
  { id: "explain", label: "结构讲解" },
];

// biome-ignore format: one line for each scenario
export const SCENARIOS = [
  { id: "proposal", label: "方案汇报", topic: "清晰讲清背景、核心方案、预期收益与落地计划", audience: "团队与决策层", targetMinutes: 8 },
  { id: "review", label: "复盘总结", topic: "提炼关键成果、问题根因与下一步行动改进", audience: "项目团队", targetMinutes: 10 },
  { id: "demo", label: "产品演示", topic: "通过典型场景痛点引出核心功能亮点与价值", audience: "客户与合作方", targetMinutes: 5 },
  { id: "explain", label: "概念讲解", topic: "从直观直觉出发层层展开原理脉络与实例", audience: "新成员或学习者", targetMinutes: 12 },
];

/**
 * A scenario may set a length outside this list, such as 12, and then no minute chip is selected.
 */
export const MINUTE_CHOICES = [3, 5, 8, 10, 15, 20];

/**
 * Counts 1.15 scenes a minute, rounded and kept within 4 to 20. So 8 minutes give 9.2 and thus 9,
 * 3 minutes give 3 and are raised to 4, and 20 minutes give 23 and are cut to 20.
 */
export function estimateSceneCount(minutes: number): number {
  return Math.max(4, Math.min(20, Math.round((minutes * 115) / 100)));
}

export async function requestQuote(
  actions: AppActions,
  inputs: CreateInputs,
  sources: AiSourceFile[] | undefined,
): Outcome {
  const { mode, purpose, detail, targetMinutes } = inputs;
  const topic = inputs.topic.trim();
  // Blank text becomes `undefined`, so an instruction of spaces counts as none.
  const extras = { instruction: inputs.instruction.trim() || undefined, sources };
  if (mode === "presentation") {
    // A presentation may go without a topic and then gets this general goal. That is why this
    // branch comes before the check for an empty topic, which applies to maps alone.
    const goal = topic || "结构化演说阐述";
    const audience = inputs.audience.trim() || undefined;
    return actions.runAiCreatePresentation({ goal, targetMinutes, audience, ...extras });
  }
  if (!topic) return failure("请输入想要梳理的主题。");
  return actions.runAiCreateMindmap({ topic, purpose, detail, ...extras });
}
