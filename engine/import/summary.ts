import { plainTitleOf, type SourceGroup, type SourceTopic } from "./source";
import type { Warnings } from "./warnings";

function holdsMoreThanTitle(topic: SourceTopic): boolean {
  const lists = [topic.children, topic.note, topic.links, topic.assetIds, topic.markers];
  return topic.linkedRef !== undefined || lists.some((list) => list.length > 0);
}

/**
 * Elsewhere a summary is a topic; ours is only a title. One that holds more is also kept whole, as
 * the next child of the parent.
 */
export function addSummary(
  parent: SourceTopic,
  run: Pick<SourceGroup, "first" | "last">,
  content: SourceTopic,
  into: { groups: SourceGroup[]; warnings: Warnings },
): void {
  into.groups.push({ kind: "summary", ...run, title: plainTitleOf(content) });
  if (!holdsMoreThanTitle(content)) return;
  content.title ||= "概要";
  parent.children.push(content);
  into.warnings.add("summaryContent");
}
