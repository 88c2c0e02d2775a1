/*
 * Checks which view Picture gives an address to: SVG data and paths that end in .svg, in either
 * case and before any query, go to expo-image, while an .svg inside the query does not count.
 */
import { expect, test } from "@jest/globals";
import { render, screen } from "@testing-library/react-native";
import { Picture } from "@velmora/platform/Picture";

test.each([
  ["data:image/svg+xml;base64,PHN2Zy8+", "ExpoImage"],
  ["https://example.com/a.SVG?v=2", "ExpoImage"],
  ["https://example.com/a.png?from=b.svg", "Image"],
  ["data:image/jpeg;base64,/9j/", "Image"],
])("%s goes to a view that can decode it", async (uri, view) => {
  await render(<Picture uri={uri} fit="contain" label="图" style={null} />);
  expect(screen.getByLabelText("图").type).toBe(view);
});
