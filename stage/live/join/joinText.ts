import { linksIn } from "@/cloud/service/shareAddress";
import { classifyInboundUrl, PUBLICATION_ID, type StageLink } from "@/device/inbound/links";

/** The link that a pasted text holds or stands for, or what is wrong with it. */
export function readJoinText(
  pasted: string,
  defaultApiBase: string,
): StageLink | { error: string } {
  const text = pasted.trim();
  if (!text) return { error: "请粘贴演说观众链接、遥控链接或场次 ID。" };
  for (const link of linksIn(text).map(classifyInboundUrl)) {
    if (link.kind === "stage-audience" || link.kind === "stage-remote") return link;
  }
  if (PUBLICATION_ID.test(text))
    return { kind: "stage-audience", publicationId: text, apiBase: defaultApiBase };
  return { error: "未能识别有效的演说链接或场次 ID，请检查后重试。" };
}
