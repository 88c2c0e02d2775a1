// The library's published types do not cover this entry yet.
declare module "pdfkit/output" {
  export function toBytes(pdf: PDFKit.PDFDocument): Promise<Uint8Array<ArrayBuffer>>;
}
