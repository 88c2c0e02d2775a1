/** How Markdown spells the tree: by heading levels, or by nested lists. */
export type MarkdownMode = "headings" | "list";

export interface ImportReport {
  /** The source format that was recognised. */
  format: string;
  sheetCount: number;
  nodeCount: number;
  warnings: string[];
}

export const EXPORT_FORMATS = ["tessun", "pdf", "png", "markdown", "opml", "svg", "json"] as const;
export type ExportFormat = (typeof EXPORT_FORMATS)[number];
export type ExportScope = "document" | "sheet" | "subtree";

export interface ExportRequest {
  /** The open document when absent. */
  id?: string;
  format: ExportFormat;
  scope: ExportScope;
  sheetId?: string;
  nodeId?: string;
  markdownMode?: MarkdownMode;
  includeNotes?: boolean;
}

/** A file made by the engine, from a map or a presentation. It carries `text` or `bytesBase64`. */
export interface ExportPayload {
  format: string;
  fileName: string;
  mimeType: string;
  text?: string;
  bytesBase64?: string;
  /** What the format cannot carry, as sentences for the user. */
  omissions?: string[];
}
