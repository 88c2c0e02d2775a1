/**
 * Imports the PDF modules when called, not at start-up, and registers Courier before handing out
 * the document class.
 */
export async function loadPdfLibrary() {
  const [pdfkit, { toBytes }, { default: courier }, fontkit] = await Promise.all([
    import("pdfkit"),
    import("pdfkit/output"),
    import("pdfkit/standard-fonts/Courier"),
    import("fontkit"),
  ]);
  pdfkit.registerStdFonts(courier);
  return { PDFDocument: pdfkit.default, toBytes, openFont: fontkit.create };
}
