// The library's published types do not cover these entries yet.
declare module "pdfkit/output" {
  export function toBytes(pdf: PDFKit.PDFDocument): Promise<Uint8Array<ArrayBuffer>>;
}

declare module "pdfkit/standard-fonts/Courier" {
  const metrics: unknown;
  export default metrics;
}

declare namespace PDFKit {
  /** The published types describe the module itself as a document. */
  interface PDFDocument {
    registerStdFonts(...metrics: unknown[]): void;
  }
}
