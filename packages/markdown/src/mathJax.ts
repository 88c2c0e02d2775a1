import type { LiteElement } from "@mathjax/src/js/adaptors/lite/Element.js";
import type { MmlNode } from "@mathjax/src/js/core/MmlTree/MmlNode.js";
import { isRecord } from "@velmora/format";

// MathJax is megabytes of code. A `require` in a function leaves it unevaluated until the first
// formula and, unlike `import()`, gives it at once.
declare const require: <Module>(name: string) => Module;

/** MathJax reads these as it loads whenever there is a `navigator`. React Native's has neither. */
function completeNavigator(): void {
  const navigator: unknown = Reflect.get(globalThis, "navigator");
  if (!isRecord(navigator)) return;
  navigator.appVersion ??= "";
  navigator.userAgent ??= "";
}

/** Nothing here links, loads or writes HTML: formulas also come from other people's documents. */
function loadTexPackages(): string[] {
  const packages = {
    base: require("@mathjax/src/js/input/tex/base/BaseConfiguration.js"),
    ams: require("@mathjax/src/js/input/tex/ams/AmsConfiguration.js"),
    boldsymbol: require("@mathjax/src/js/input/tex/boldsymbol/BoldsymbolConfiguration.js"),
    braket: require("@mathjax/src/js/input/tex/braket/BraketConfiguration.js"),
    cancel: require("@mathjax/src/js/input/tex/cancel/CancelConfiguration.js"),
    color: require("@mathjax/src/js/input/tex/color/ColorConfiguration.js"),
    configmacros: require("@mathjax/src/js/input/tex/configmacros/ConfigMacrosConfiguration.js"),
    gensymb: require("@mathjax/src/js/input/tex/gensymb/GensymbConfiguration.js"),
    newcommand: require("@mathjax/src/js/input/tex/newcommand/NewcommandConfiguration.js"),
  };
  return Object.keys(packages);
}

const MACROS = {
  bm: ["\\boldsymbol{#1}", 1],
  // A real tag stands at the edge of a page, and a formula here is only as wide as itself.
  tag: ["\\qquad\\text{(#1)}", 1],
};

/** A typesetter that works without a DOM. It raises on a formula that is not well formed. */
export function createTypesetter() {
  completeNavigator();
  const {
    liteAdaptor,
  }: typeof import("@mathjax/src/js/adaptors/liteAdaptor.js") = require("@mathjax/src/js/adaptors/liteAdaptor.js");
  const {
    HTMLHandler,
  }: typeof import("@mathjax/src/js/handlers/html/HTMLHandler.js") = require("@mathjax/src/js/handlers/html/HTMLHandler.js");
  const {
    TeX,
  }: typeof import("@mathjax/src/js/input/tex.js") = require("@mathjax/src/js/input/tex.js");
  const {
    SVG,
  }: typeof import("@mathjax/src/js/output/svg.js") = require("@mathjax/src/js/output/svg.js");
  const {
    STATE,
  }: typeof import("@mathjax/src/js/core/MathItem.js") = require("@mathjax/src/js/core/MathItem.js");
  // The one font that comes whole; the others fetch their rarer glyphs later.
  const {
    MathJaxTexFont,
  }: typeof import("@mathjax/mathjax-tex-font/js/svg.js") = require("@mathjax/mathjax-tex-font/js/svg.js");

  const adaptor = liteAdaptor();
  const page = new HTMLHandler(adaptor).create("", {
    InputJax: new TeX({
      packages: loadTexPackages(),
      macros: MACROS,
      formatError(_: unknown, error: { message: string }) {
        throw new Error(error.message);
      },
    }),
    OutputJax: new SVG({
      fontData: MathJaxTexFont,
      fontCache: "none",
      linebreaks: { inline: false },
    }),
  });

  return {
    adaptor,
    toTree(tex: string): MmlNode | undefined {
      const tree = page.convert(tex, { display: false, end: STATE.CONVERT });
      return "childNodes" in tree ? tree : undefined;
    },
    toSvgElement(tex: string, display: boolean): LiteElement | undefined {
      const container = page.convert(tex, { display });
      return "children" in container ? adaptor.tags(container, "svg")[0] : undefined;
    },
  };
}

export type Typesetter = ReturnType<typeof createTypesetter>;
