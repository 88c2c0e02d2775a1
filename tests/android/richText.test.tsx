/*
 * Renders markdown notes and looks at the native tree that results: one test covers a formula,
 * links and a read-only task, the other the size of the surfaces that formulas are drawn on.
 */
import { expect, jest, test } from "@jest/globals";
import { fireEvent, render, screen } from "@testing-library/react-native";
import { NativeMarkdownView } from "@velmora/ui";
import { Linking } from "react-native";

const DENSITY = 2.75;

test("a note draws with native views, and opens only web links", async () => {
  const openURL = jest.spyOn(Linking, "openURL").mockResolvedValue(undefined);
  const note = String.raw`- [ ] $\sqrt{x}\text{米}$ [官网](https://example.com) [陷阱](intent://x)`;
  await render(<NativeMarkdownView text={note} readonly onToggleTask={() => {}} />);

  expect(JSON.stringify(screen.toJSON())).toContain("RNSVGPath");
  expect(screen.queryByRole("checkbox")).toBeNull();
  await fireEvent.press(screen.getByText("陷阱"));
  await fireEvent.press(screen.getByText("官网"));
  // The intent link was pressed first, so this single call shows that its press opened nothing.
  expect(openURL.mock.calls).toEqual([["https://example.com"]]);
});

test.each([
  String.raw`$\rule{12em}{2000em}$`,
  String.raw`$$\rule{200em}{200em}$$`,
  String.raw`$$\rule{70em}{70em}$$`,
  String.raw`| $\rule{150em}{1em}$ |${"\n"}|-|`,
])("no formula asks for a bitmap that Android would refuse: %s", async (formula) => {
  await render(<NativeMarkdownView text={`$x$\n\n${formula}`} />);
  const surfaces = screen.container.queryAll(({ type }) => type.startsWith("RNSVGSvgView"));
  // With no surface found, the loop below would pass without checking anything.
  expect(surfaces).not.toHaveLength(0);
  for (const { props } of surfaces) {
    const [width, height] = [props.bbWidth * DENSITY, props.bbHeight * DENSITY];
    expect(Math.max(width, height)).toBeLessThanOrEqual(4096);
    // At four bytes a pixel, 2200 by 2200 takes 19.4 million and passes, while 2300 by 2300 takes
    // 21.2 million and fails, although its sides are well below 4096.
    expect(4 * width * height).toBeLessThan(20e6);
  }
});
