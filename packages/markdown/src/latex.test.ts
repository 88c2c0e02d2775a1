/*
 * Checks that each formula becomes a standalone picture or an error result, never an exception,
 * and that no formula affects a later one. The last test bundles the package and runs it in a bare
 * context, to see that it loads without a DOM and leaves MathJax until a formula is drawn.
 */
import { runInNewContext } from "node:vm";
import { build } from "esbuild";
import { expect, test } from "vitest";
import { renderLatexToSvg } from "./latex";

test.each([
  String.raw`\frac{-b\pm\sqrt{b^2-4ac}}{2a}`,
  String.raw`\mathbb{R}\mathcal{L}\mathfrak{g}\bm{x}`,
  String.raw`\begin{cases}1&x>0\\0&\text{其他}\end{cases}`,
  String.raw`\begin{align}a&=b\\&=c\end{align}`,
  String.raw`a=b\\c=d`,
  String.raw`E=mc^2\tag{1}`,
])("%s becomes a picture that stands on its own", (tex) => {
  for (const display of [true, false]) {
    const { svg, widthEx, heightEx, error } = renderLatexToSvg(tex, display);
    expect(error).toBeUndefined();
    expect(svg).toMatch(/^<svg .*viewBox=.*currentColor.*<\/svg>$/s);
    // References, data attributes and inline styles would each rely on something outside the plain
    // shapes.
    expect(svg).not.toMatch(/<use|data-|style=/);
    expect(Math.min(widthEx, heightEx)).toBeGreaterThan(1);
  }
});

test.each([
  String.raw`\frac{1}{`,
  String.raw`\href{javascript:alert(1)}{x}`,
  String.raw`\require{html}`,
  String.raw`\style{color:red}{x}`,
  String.raw`\def\a{\a\a}\a`,
  "x+".repeat(3000),
])("a broken or hostile formula fails, and the next one works %#", (tex) => {
  expect(renderLatexToSvg(tex, true)).toMatchObject({ svg: "", error: expect.any(String) });
  // Rendering a plain formula after each failure shows that the shared typesetter still works.
  expect(renderLatexToSvg("x", true).error).toBeUndefined();
});

// A source that defines something gets a typesetter of its own; with the shared one, the last \pi
// would come out as 3.
test("one formula's definitions do not reach the next", () => {
  const before = renderLatexToSvg(String.raw`\pi`, false);
  expect(renderLatexToSvg(String.raw`\renewcommand{\pi}{3}\pi`, false).error).toBeUndefined();
  expect(renderLatexToSvg(String.raw`\pi`, false)).toEqual(before);
});

test("with React Native's globals and no DOM, MathJax loads at the first formula", async () => {
  const { outputFiles } = await build({
    entryPoints: [`${import.meta.dirname}/index.ts`],
    bundle: true,
    write: false,
    globalName: "markdown",
    conditions: ["react-native"],
  });
  // The navigator starts without "appVersion", so finding it after parsing counts as loading too
  // early. The title holds a formula, which shows that parsing one is not enough to load MathJax.
  const script = `
    var window = globalThis, navigator = { product: "ReactNative" };
    delete globalThis.WebAssembly;
    ${outputFiles[0]?.text}
    const [{ type }] = markdown.parseMarkdownBlocks("# &copy; $x$");
    const loadedEarly = "appVersion" in navigator;
    ({ type, loadedEarly, error: markdown.renderLatexToSvg("x^2", true).error })`;
  expect(runInNewContext(script)).toEqual({
    type: "heading",
    loadedEarly: false,
    error: undefined,
  });
});
