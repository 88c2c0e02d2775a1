// Small files in the shape that other mind-mapping programs write, quirks included.
import { strToU8, zipSync } from "fflate";

/**
 * Both XMind archives and the slide deck carry these bytes as their picture, so a change here
 * reaches all three.
 */
export const ONE_PIXEL_PNG = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==",
  "base64",
);

/**
 * Each key is a full path inside the archive, such as "resources/logo". Strings are stored as
 * UTF-8, and byte arrays go in as they are.
 */
export function zipOf(files: Record<string, string | Uint8Array>): Uint8Array {
  const entries = Object.entries(files).map(([name, content]) => [
    name,
    typeof content === "string" ? strToU8(content) : content,
  ]);
  return zipSync(Object.fromEntries(entries));
}

/**
 * The parts refer to each other by id: the summary's `topicId` "sum" is found under
 * `children.summary`, and the link "xmind:#a" leads to the first attached topic. The range "(0,1)"
 * counts attached topics from 0 and so spans both of them. The second relationship ends at "gone",
 * an id that no topic has. The root's title holds a line break, and the web link holds a bare
 * space.
 */
const XMIND_SHEET = {
  title: "总览",
  rootTopic: {
    id: "root",
    title: "发布\r\n计划",
    structureClass: "org.xmind.ui.org-chart.up",
    boundaries: [{ range: "(0,1)", title: "第一期" }],
    summaries: [{ range: "(0,1)", topicId: "sum" }],
    children: {
      attached: [
        {
          id: "a",
          title: "设计",
          notes: { plain: { content: "先画草图" } },
          labels: ["紧急"],
          markers: [{ markerId: "priority-1" }],
          image: { src: "xap:resources/logo" },
          href: "https://example.com/a b",
        },
        { id: "b", title: "开发", href: "xmind:#a", children: { callout: [{ title: "注意" }] } },
      ],
      summary: [{ id: "sum", title: "小结", children: { attached: [{ title: "复盘" }] } }],
      detached: [{ id: "free", title: "想法", href: "file:notes.txt" }],
    },
  },
  relationships: [
    { end1Id: "a", end2Id: "free", title: "启发" },
    { end1Id: "b", end2Id: "gone", title: "依赖" },
  ],
};

/**
 * The map is in content.json, while content.xml holds only a notice that asks the user to upgrade,
 * so a reader that prefers the XML gets the wrong map. The second sheet has neither a sheet title
 * nor a topic title.
 */
export const XMIND_JSON = zipOf({
  "content.json": JSON.stringify([XMIND_SHEET, { rootTopic: { id: "untitled" } }]),
  "content.xml": "<xmap-content><sheet><topic><title>请升级</title></topic></sheet></xmap-content>",
  "resources/logo": ONE_PIXEL_PNG,
});

/**
 * Holds the same map as `XMIND_SHEET` in the XML form. The entry under Revisions comes first and
 * also ends in content.xml, so a search by the end of the name finds an empty topic. The reference
 * &#13; and the line break after it give the root the same "\r\n" as in the JSON. The note exists
 * only as HTML here, and the picture lies under attachments.
 */
export const XMIND_XML = zipOf({
  "Revisions/1/content.xml": "<xmap-content><sheet><topic/></sheet></xmap-content>",
  "content.xml": `<?xml version="1.0"?><xmap-content><sheet><title>总览</title>
    <topic id="root" structure-class="org.xmind.ui.org-chart.up"><title>发布&#13;
计划</title><children>
      <topics type="attached">
        <topic id="a" xlink:href="https://example.com/a b"><title>设计</title>
          <notes><html><xhtml:p>先画草图</xhtml:p></html></notes><labels><label>紧急</label></labels>
          <marker-refs><marker-ref marker-id="priority-1"/></marker-refs>
          <xhtml:img xhtml:src="xap:attachments/logo.png"/></topic>
        <topic id="b" xlink:href="xmind:#a"><title>开发</title>
          <children><topics type="callout"><topic><title>注意</title></topic></topics></children></topic>
      </topics>
      <topics type="summary"><topic id="sum"><title>小结</title>
        <children><topics type="attached"><topic><title>复盘</title></topic></topics></children></topic></topics>
      <topics type="detached"><topic id="free" xlink:href="file:notes.txt"><title>想法</title></topic></topics>
    </children>
    <boundaries><boundary range="(0,1)"><title>第一期</title></boundary></boundaries>
    <summaries><summary range="(0,1)" topic-id="sum"/></summaries></topic>
    <relationships><relationship end1="a" end2="free"><title>启发</title></relationship>
      <relationship end1="b" end2="gone"><title>依赖</title></relationship></relationships>
    </sheet><sheet><topic id="untitled"/></sheet></xmap-content>`,
  "attachments/logo.png": ONE_PIXEL_PNG,
});

/**
 * A strict XML parser rejects this text: it has a bare "&" and a null character reference in an
 * attribute, an undeclared &nbsp; and an unclosed br. A byte order mark and a line break precede
 * the map element. Titles come from TEXT, LOCALIZED_TEXT or rich content, and node "c" has none of
 * these, only a TREE_ID that points to "b". The two nodes with empty TEXT carry the hooks that
 * mark the start of a group and its summary.
 */
export const FREEMIND = `\ufeff
<map version="freeplane 1.9"><!-- Q&A -->
<node TEXT="研发 & 测试&#x0;" ID="root">
  <hook NAME="MapStyle"><map_styles><stylenode LOCALIZED_TEXT="样式"/></map_styles></hook>
  <node LOCALIZED_TEXT="背景" ID="a" COLOR="#000000"><cloud/><icon BUILTIN="idea"/><icon BUILTIN="emoji-26D4"/><icon BUILTIN="plugin"/>
    <arrowlink DESTINATION="b" MIDDLE_LABEL="导致"/><attribute NAME="负责人" VALUE="小林"/></node>
  <node TEXT=""><hook NAME="FirstGroupNode"/></node>
  <node ID="b" BACKGROUND_COLOR="#203040">
    <richcontent TYPE="NODE"><html><head><style>p {}</style></head><body>
      <p>方案&nbsp;<b>A</b></p></body></html></richcontent>
    <richcontent TYPE="NOTE"><html><body><p>一<br>二</p><ul><li>三</li></ul></body></html></richcontent>
  </node>
  <node ID="c" TREE_ID="b"/>
  <node TEXT=""><hook NAME="SummaryNode"/><node TEXT="二选一"/></node>
</node></map>`;

/**
 * The feed address has a bare "&", which is not well-formed XML. One outline has a `title` but no
 * `text`, notes appear as both `_note` and `note`, and &#10; puts a line break into the first of
 * them.
 */
export const OPML = `<?xml version="1.0"?><opml><head><title>订阅</title></head><body>
  <outline text="技术"><outline title="博客" xmlUrl="https://example.com/feed?a=1&b=2"/></outline>
  <outline text="生活" _note="第一行&#10;第二行" _complete="true"/>
  <outline text="采购" note="找老李" 费用="300 元" isOpen="1"/></body></opml>`;
