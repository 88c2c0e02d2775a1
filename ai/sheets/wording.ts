/*
 * Supplies the texts and test identifiers with which two AI sheets fill their shared parts, so
 * those parts need not know which sheet they are in.
 */
import type { AiDetail } from "@velmora/model";

/** Where the two AI sheets differ in the parts that they share. */
export interface SheetWording {
  /** What the test identifiers of those parts begin with. */
  idPrefix: string;
  signInTitle: string;
  signInText: string;
  expiredText: string;
  working: string;
  consent: string;
  acknowledgePartial: string;
  /**
   * A function because one sheet names the price on its button: for 12 points the create sheet
   * shows "确认消耗 12 点并开始".
   */
  confirmQuote: (price: number) => string;
}

export const CREATE_WORDING: SheetWording = {
  idPrefix: "jor-ai",
  signInTitle: "登录云端账户后开启 AI 起草",
  signInText:
    "AI 起草会通过云端接口计算点数与草稿许可，生成后仍会先展示节点预览，由你确认是否采纳。",
  expiredText: "当前云端会话已过期，本机脑图仍完整保留。重新登录后即可继续使用 AI 起草。",
  working: "正在处理 AI 请求…",
  consent: "授权将整份资料上传到云端解析服务（仅提取可读正文，分享脑图不会开放原资料）",
  acknowledgePartial: "我已核对缺失内容与警告，确认仅按已读取范围继续",
  confirmQuote: (price) => `确认消耗 ${price} 点并开始`,
};

export const BRANCH_WORDING: SheetWording = {
  idPrefix: "jor-ai-branch",
  signInTitle: "登录云端账户后使用 AI 分支助手",
  signInText: "AI 改动会先生成结构化变更组，确认后作为单步可撤销记录写入本机脑图。",
  expiredText: "当前云端会话已过期，本机脑图仍完整保留。重新登录后即可继续推演分支建议。",
  working: "正在生成分支草稿…",
  consent: "授权将整份资料上传到云端解析服务（仅提取可读正文）",
  acknowledgePartial: "确认仅按已读取范围继续（跳过未读取内容）",
  // Ignores the price, which the quote card already shows in its title.
  confirmQuote: () => "确认报价并生成",
};

/**
 * The order here is the order in which the segmented control is given its options.
 */
export const DETAIL_CHOICES: readonly { id: AiDetail; label: string }[] = [
  { id: "concise", label: "精炼" },
  { id: "standard", label: "标准" },
  { id: "detailed", label: "详尽" },
];
