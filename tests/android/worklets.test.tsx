// In a browser and in Jest a worklet is an ordinary function. On Android it is compiled from its text
// on the UI thread, with only what it captured where it was defined. So this reads Babel's output.
import { globSync, readFileSync } from "node:fs";
import { dirname, resolve } from "node:path";
import { type NodePath, parseSync, transformSync, traverse, type types } from "@babel/core";
import { expect, jest, test } from "@jest/globals";

/**
 * A worklet may use these without capturing them. Any other name that its text neither defines nor
 * captures, such as fetch, is reported.
 */
const UI_THREAD_GLOBALS = [
  "global",
  "undefined",
  "Infinity",
  "Math",
  "Number",
  "Date",
  "Object",
  "Array",
];
/** Jest is given other builds of these than Android, so their exports are taken on trust. */
const THREAD_LIBRARY = /^react-native-(?:worklets|reanimated|gesture-handler)$/;

/** Babel turns a worklet into `(function nameFactory([text, ...captured]) {…})([text, ...captured])`. */
function isWorkletFactory({ node }: { node: types.Node | null | undefined }): boolean {
  // A missing node, such as the value of a declaration that has none, simply counts as no worklet.
  const callee = node?.type === "CallExpression" ? node.callee : undefined;
  return callee?.type === "FunctionExpression" && Boolean(callee.id?.name.endsWith("Factory"));
}

/**
 * Searches nested objects and arrays for a function without the mark that Babel sets on worklets.
 * One such function is enough to make the whole value unfit.
 */
function holdsPlainFunction(value: unknown): boolean {
  if (typeof value === "function") return !("__workletHash" in value);
  return value instanceof Object && Object.values(value).some(holdsPlainFunction);
}

/** What a name stands for at the place where it is handed to the UI thread. */
function kindOf(use: NodePath<types.Identifier>, file: string) {
  // A parameter or an unbound name ends up as "value" below: nothing here shows what it will hold,
  // so it may be passed on but not called.
  const definition = use.scope.getBinding(use.node.name)?.path;
  if (definition?.isImportSpecifier() && definition.parent.type === "ImportDeclaration") {
    const from = definition.parent.source.value;
    if (THREAD_LIBRARY.test(from)) return "worklet";
    // The module is really loaded, since the import alone does not tell a worklet from a plain
    // function. A relative path is resolved from the importing file.
    const module = jest.requireActual<Record<string, unknown>>(
      from.startsWith(".") ? resolve(dirname(file), from) : from,
    );
    const { imported } = definition.node;
    // An imported name can be written as an identifier or as a string, and the two keep it in
    // different fields.
    const value = module["name" in imported ? imported.name : imported.value];
    if (holdsPlainFunction(value)) return "plain function";
    return typeof value === "function" ? "worklet" : "value";
  }
  // Babel replaces a function declaration that is a worklet with a variable, so one that is still
  // a declaration is plain.
  if (definition?.isFunctionDeclaration()) return "plain function";
  if (!definition?.isVariableDeclarator()) return "value";
  // Order is judged only when definition and use share a function body. Across bodies, the
  // definition may well have run by the time of the use.
  const sameBody = definition.getFunctionParent() === use.getFunctionParent();
  if (sameBody && definition.willIMaybeExecuteBefore(use) === false) return "not yet defined";
  const init = definition.get("init");
  if (init.isFunction()) return "plain function";
  return isWorkletFactory(init) ? "worklet" : "value";
}

/**
 * What is allowed depends on the kind. A plain function may only be the first argument of
 * scheduleOnRN, so a.map(f) is a fault. A value may be passed about but not called, so f() is a
 * fault. A worklet may be used either way, provided that it is defined before it is captured.
 */
function faultsOfCapture(name: string, kind: string, uses: NodePath[]): string[] {
  const calls = uses.filter(({ key }) => key === "callee");
  const kept = uses.filter((use) => !use.parentPath?.toString().startsWith(`scheduleOnRN(${name}`));
  if (kind === "not yet defined") return [`${name} is captured before it is defined`];
  const needed = kind === "plain function" ? kept : calls;
  return kind !== "worklet" && needed.length > 0 ? [`${name} is not a worklet`] : [];
}

/**
 * The text is the first property of the object that Babel stores for the worklet. Any other shape
 * throws, so that a change in Babel's output cannot pass for a clean result.
 */
function textOf(initData: NodePath | undefined): string {
  const [code] = [initData?.get("init.properties.0.value")].flat();
  if (!code?.isStringLiteral()) throw new Error(`No worklet text in ${initData}`);
  return code.node.value;
}

/** The names that a worklet's text neither defines nor captures, and the uses of those it captures. */
function readWorkletText(code: string) {
  const free: string[] = [];
  const uses = new Map<string, NodePath[]>();
  // The text is compiled already, so the project's Babel settings are kept away from it.
  const ast = parseSync(code, { configFile: false, babelrc: false });
  if (!ast) throw new Error(`Not a worklet: ${code}`);
  traverse(ast, {
    // Visits names only where they are read, which leaves out property names such as map in a.map.
    ReferencedIdentifier(path) {
      const { name } = path.node;
      if (!path.scope.getBinding(name) && !UI_THREAD_GLOBALS.includes(name)) free.push(name);
      uses.set(name, [...(uses.get(name) ?? []), path]);
    },
  });
  return { free, uses };
}

/**
 * Compiles one source and walks the output once. Calls that send work to the UI thread are checked
 * for what they are given, and worklets for what they use and capture. The count of worklets lets
 * the caller see that there was something to check.
 */
function inspect(source: string, file: string) {
  // Presents the compilation as Metro's for Android with Hermes, since a Babel configuration can
  // choose its plugins by the caller.
  const caller = { name: "metro", bundler: "metro", platform: "android", engine: "hermes" };
  const output = transformSync(source, {
    filename: file,
    caller: { ...caller, supportsStaticESM: true },
  });
  const ast = parseSync(output?.code ?? "", { configFile: false, babelrc: false });
  if (!ast) throw new Error(`${file} was not compiled.`);

  let worklets = 0;
  const faults: string[] = [];
  traverse(ast, {
    CallExpression(call) {
      const [first] = call.get("arguments");
      if (/^(?:scheduleOnUI|runOnUISync)$/.test(call.get("callee").toString())) {
        // Either a name that stands for a worklet or a function that Babel has made into one on
        // the spot. Anything else is a fault, a missing argument included.
        const isWorklet = first?.isIdentifier()
          ? kindOf(first, file) === "worklet"
          : first && isWorkletFactory(first);
        if (!isWorklet) faults.push(`${first} is not a worklet`);
      }
      if (!isWorkletFactory(call) || !first?.isArrayExpression()) return;
      // The first element names the data that holds the text, and the rest are the captured
      // variables.
      const [text, ...captured] = first.get("elements");
      const { free, uses } = readWorkletText(textOf(call.scope.getBinding(String(text))?.path));
      worklets++;
      // A worklet inside another is part of its text, and of what it captures.
      call.skip();
      faults.push(...free.map((name) => `${name} does not exist on the UI thread`));
      for (const use of captured) {
        if (!use.isIdentifier()) continue;
        const { name } = use.node;
        faults.push(...faultsOfCapture(name, kindOf(use, file), uses.get(name) ?? []));
      }
    },
  });
  return { worklets, faults };
}

test("whatever runs on the UI thread is a worklet, and finds what it uses", () => {
  // The patterns are relative to the working directory, which has to be the project's root. Files
  // that mention neither a worklet nor one of the thread libraries are not compiled.
  const reports = globSync("{app,screens,ai,stage,device,cloud,map,packages/*/src}/**/*.{ts,tsx}")
    .map((file) => ({ file, source: readFileSync(file, "utf8") }))
    .filter(({ source }) => /"worklet"|"react-native-(?:reanimated|worklets|gesture)/.test(source))
    .map(({ file, source }) => ({ file, ...inspect(source, resolve(file)) }));
  // Without this, patterns that match no file, or a build that makes no worklets, would pass as
  // free of faults.
  expect(reports.some(({ worklets }) => worklets > 0)).toBe(true);
  expect(reports.filter(({ faults }) => faults.length > 0)).toEqual([]);
});

// Each source breaks one rule, and the exact comparison shows that it is reported once, with
// nothing else beside it.
test.each([
  ['function f() {} function w() { "worklet"; f(); }', "f is not a worklet"],
  ['const f = () => {}; function w(a) { "worklet"; a.map(f); }', "f is not a worklet"],
  [
    'import { parseJson } from "@velmora/format"; function w() { "worklet"; parseJson(); }',
    "parseJson is not a worklet",
  ],
  ["function use(f) { useAnimatedStyle(() => f()); }", "f is not a worklet"],
  [
    'import { parseJson } from "@velmora/format"; scheduleOnUI(parseJson);',
    "parseJson is not a worklet",
  ],
  [
    'function w() { "worklet"; f(); } function f() { "worklet"; }',
    "f is captured before it is defined",
  ],
  ['function w() { "worklet"; fetch(); }', "fetch does not exist on the UI thread"],
])("the check finds the fault in %s", (source, fault) => {
  expect(inspect(source, __filename).faults).toEqual([fault]);
});
