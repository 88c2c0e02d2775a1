/*
 * Small read-only pieces of the inspector: a line about AI content, the imported markers and a
 * notice for documents that cannot be edited. The first two draw nothing when the node has nothing
 * to show.
 */
import { Card, ChipRow, Description, NoticeLine, Tag } from "@velmora/ui";
import { type Inspection, Section } from "./Section";

export function AiProvenance({ frame, node, testId }: Inspection) {
  if (!node.hasAiData) return null;
  return (
    <NoticeLine
      frame={frame}
      testID={testId("jor-node-ai-provenance")}
      text="AI 来源说明：此节点包含 AI 辅助生成内容，可自由编辑或修订。"
    />
  );
}

/**
 * Repeated markers are shown once, in order of first appearance, which also keeps the keys unique.
 */
export function ImportMarkers({ frame, node: { markers = [] } }: Inspection) {
  if (markers.length === 0) return null;
  return (
    <Section frame={frame} title="导入标记">
      <ChipRow>
        {[...new Set(markers)].map((marker) => (
          <Tag key={marker} frame={frame}>
            {marker}
          </Tag>
        ))}
      </ChipRow>
    </Section>
  );
}

export function ReadOnlyNotice({ frame }: Inspection) {
  return (
    <Card frame={frame}>
      <Description frame={frame}>只读文档暂不支持调整节点样式与结构。</Description>
    </Card>
  );
}
