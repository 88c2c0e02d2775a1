/*
 * Lists further ways to begin a document as cards and reports the chosen target through onSelect.
 * The cards are computed from the model on each render, so the method count and the AI status
 * follow it without local state. Acting on a target and closing the sheet are left to the caller.
 */
import type { AiState } from "@velmora/model";
import { SheetShell } from "@velmora/ui";
import { StartCard, type StartOption } from "../body/StartCard";
import { resolveAiActivity } from "../state/facts";
import type { StartTarget } from "../state/LibraryStore";
import type { LibrarySheetProps } from "./sheetProps";

/**
 * A draft that is ready outranks running jobs: with one draft and two jobs, the card speaks of the
 * draft. With neither, no badge is returned.
 */
function aiStatus(aiState: AiState): Pick<StartOption, "desc" | "badge"> {
  const { activeMindmapDraft, runningAiJobCount } = resolveAiActivity(aiState);
  if (activeMindmapDraft) return { desc: "有一份已生成的脑图草稿等待审阅确认", badge: "草稿就绪" };
  if (runningAiJobCount > 0) {
    return { desc: `有 ${runningAiJobCount} 个云端起草任务正在运行`, badge: "进行中" };
  }
  return { desc: "查看进行中的 AI 任务、恢复草稿或按资料生成" };
}

/**
 * Carries a target in place of the id, which is derived from it at render time.
 */
type Way = Omit<StartOption, "id"> & { target: StartTarget };

/**
 * Official and personal methods are counted together, so 8 and 2 give a badge of 10, and a total
 * of zero gives no badge.
 */
function waysToStart(model: LibrarySheetProps["model"]): Way[] {
  const methodCount = model.officialMethods.length + model.personalMethods.length;
  return [
    {
      target: "import",
      icon: "import",
      title: "导入外部文档",
      desc: "选择本机 .tessun / .xmind / Markdown / OPML 文件，或打开分享链接",
    },
    {
      target: "methods",
      icon: "method",
      title: "从思考方法开始",
      desc: "第一性原理、利弊权衡、项目复盘等结构骨架与个人收藏",
      badge: methodCount > 0 ? `${methodCount} 套` : undefined,
    },
    {
      target: "example",
      icon: "map",
      title: "打开示例文档",
      desc: "体验多分支画布、大纲视图与演说预览",
    },
    {
      target: "stage-join",
      icon: "stage",
      title: "加入演说 / 遥控",
      desc: "粘贴演说观众链接、遥控链接或场次 ID 实时同步观看或翻页",
    },
    {
      target: "ai",
      icon: "ai",
      title: "AI 任务与草稿",
      ...aiStatus(model.aiState),
    },
  ];
}

/**
 * Takes actions out under an unused name so that it is not spread into SheetShell with the rest.
 */
export function StartMoreModal({
  model,
  actions: _,
  onSelect,
  ...shell
}: LibrarySheetProps & { onSelect: (target: StartTarget) => void }) {
  // The target serves as the React key and forms the card id, as in jor-quick-import, so targets
  // must be unique in the list.
  return (
    <SheetShell
      {...shell}
      title="更多创建方式"
      subtitle="按结构骨架展开、AI 起草或导入已有文件"
      testID="jor-start-more-modal"
    >
      {waysToStart(model).map((way) => (
        <StartCard
          key={way.target}
          frame={shell.frame}
          option={{ ...way, id: `jor-quick-${way.target}` }}
          onPress={() => onSelect(way.target)}
        />
      ))}
    </SheetShell>
  );
}
