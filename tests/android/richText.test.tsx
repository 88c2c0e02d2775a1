import { expect, jest, test } from "@jest/globals";
import { fireEvent, render, screen } from "@testing-library/react-native";
import { NativeMarkdownView } from "@velmora/ui";
import { Linking } from "react-native";

test("a note draws with native views, and opens only web links", async () => {
  const openURL = jest.spyOn(Linking, "openURL").mockResolvedValue(undefined);
  const note = String.raw`- [ ] $\sqrt{x}\text{米}$ [官网](https://example.com) [陷阱](intent://x)`;
  await render(<NativeMarkdownView text={note} readonly onToggleTask={() => {}} />);

  expect(JSON.stringify(screen.toJSON())).toContain("RNSVGPath");
  expect(screen.queryByRole("checkbox")).toBeNull();
  await fireEvent.press(screen.getByText("陷阱"));
  await fireEvent.press(screen.getByText("官网"));
  expect(openURL.mock.calls).toEqual([["https://example.com"]]);
});
