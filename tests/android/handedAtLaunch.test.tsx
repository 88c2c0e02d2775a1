import { expect, jest, test } from "@jest/globals";
import { screen } from "@testing-library/react-native";
import { File } from "expo-file-system";
import { Linking } from "react-native";
import { emit, find, gone, pressBack, startApp } from "./support/user";

async function handed(title: string): Promise<string> {
  const address = `content://downloads/${title}.md`;
  const file = new File(address);
  file.create({ intermediates: true });
  await file.write(`# ${title}`);
  return address;
}

test("a file that comes both as an event and as the launch link is imported once", async () => {
  const [early, later] = [await handed("early"), await handed("later")];
  let answerLaunch = (_: string) => {};
  jest.spyOn(Linking, "getInitialURL").mockReturnValue(
    new Promise((resolve) => {
      answerLaunch = resolve;
    }),
  );
  await startApp();
  await emit("url", { url: early });
  answerLaunch(early);
  await find("editor");

  // Files take turns, so whatever came before this one has been imported when it shows.
  await emit("url", { url: later });
  await screen.findAllByText("later");
  await pressBack();
  await gone("editor");
  expect(await screen.findAllByLabelText("更多操作，early")).toHaveLength(1);
});
