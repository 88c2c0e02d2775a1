/**
 * One sentence for each kind of loss, with a counter that the readers share during an import. A
 * reader calls add once for each thing that it moved or dropped, and sentences turns the counts
 * into text at the end. The kinds are the keys of the table, so a new kind needs only a new entry.
 */
const WARNINGS = {
  floating: (n) => `${n} 个自由主题已移到中心主题之下。`,
  callout: (n) => `${n} 个标注已转为子主题。`,
  summaryContent: (n) => `${n} 个概要带有子主题或附加内容，已另存为同级主题。`,
  label: (n) => `${n} 个主题的标签已写入备注。`,
  comment: (n) => `${n} 个主题的批注已写入备注。`,
  details: (n) => `${n} 个主题的详情或属性已写入备注。`,
  richText: (n) => `${n} 处富文本已保留文字，字体与排版未保留。`,
  topicLink: (n) => `${n} 个指向其他主题的链接已写入备注。`,
  otherLink: (n) => `${n} 个附件或本地文件链接无法打开，名称已写入备注。`,
  outsideImage: (n) => `${n} 张图片不在文件之内，其地址已写入备注。`,
  lostImage: (n) => `${n} 张图片缺失或格式不受支持，未能导入。`,
  lostRelation: (n) => `${n} 条关系线的端点不存在，未能导入。`,
  loop: (n) => `${n} 条关系线指向主题自身，未能导入。`,
  lostGroup: (n) => `${n} 个外框或概要的范围无效，未能导入。`,
  encrypted: (n) => `${n} 个主题的下级内容已加密，未能导入；请先在原应用中解除加密。`,
  clone: (n) => `${n} 个克隆主题已转为独立主题。`,
  frontMatter: (n) => `文件开头的 ${n} 项元数据（如日期）未导入。`,
  structure: (n) => `${n} 处结构暂不支持，已改用相近的结构。`,
} satisfies Record<string, (count: number) => string>;

type WarningKind = keyof typeof WARNINGS;

/** Counts what an import moved or lost, and tells it in one sentence for each kind. */
export class Warnings {
  private readonly counts = new Map<WarningKind, number>();

  add(kind: WarningKind): void {
    this.counts.set(kind, (this.counts.get(kind) ?? 0) + 1);
  }

  sentences(): string[] {
    // A Map keeps insertion order, so the sentences follow the order in which the kinds first
    // occurred.
    return [...this.counts].map(([kind, count]) => WARNINGS[kind](count));
  }
}
