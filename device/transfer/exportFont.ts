/** The font for PDF and PNG exports. It is megabytes long, so nothing reads it before it is needed. */
export async function loadExportFont(): Promise<string> {
  const { default: font } = await import("@/generated/export-font.json").catch(() => {
    throw new Error("导出所需的字体未能加载，请检查网络后重试。");
  });
  return font.EXPORT_CJK_FONT_GZ_BASE64;
}
