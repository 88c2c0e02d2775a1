/*
 * Covers what other applications hand over around the start: shared text, and a file that arrives
 * by two ways at once. Files are first written to the simulated phone, then announced by a URL
 * event, the launch link or both.
 */
import { expect, jest, test } from "@jest/globals";
import { screen } from "@testing-library/react-native";
import { File } from "expo-file-system";
import { Linking } from "react-native";
import { phone } from "./support/phone";
import { emit, find, gone, pressBack, startApp, visit } from "./support/user";

async function handed(title: string): Promise<string> {
  const address = `content://downloads/${title}.md`;
  const file = new File(address);
  file.create({ intermediates: true });
  await file.write(`# ${title}`);
  return address;
}

test("of a text that is shared with us, a link in it opens, and any other is answered", async () => {
  await startApp();
  await find("new");
  const share = async (value: string) => {
    phone.sharedIn.push({ value });
    await emit("url", { url: "tessun://expo-sharing" });
  };
  await share("买菜，做饭");
  await screen.findByText(/复制后粘贴/);
  // The link ends at the full-width comma; taking the words after it as well would spoil the
  // publication's name.
  await share("正在演说：\nhttps://cloud.invalid/?stage=audience&publication=talk，快来");
  await visit("stage-audience-follow-toggle");
});

test("a file that comes both as an event and as the launch link is imported once", async () => {
  const [early, later] = [await handed("early"), await handed("later")];
  let answerLaunch = (_: string) => {};
  jest.spyOn(Linking, "getInitialURL").mockReturnValue(
    new Promise((resolve) => {
      // A promise runs its function at once, so answerLaunch is already the real resolver before
      // the application starts. The test can therefore hold the launch link back until the event
      // has come.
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
  // The title is part of the label, so a second import of the same file would give two matches.
  expect(await screen.findAllByLabelText("更多操作，early")).toHaveLength(1);
});
