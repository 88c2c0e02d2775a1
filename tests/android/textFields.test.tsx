// With React Native's own text input, which the other tests replace. It writes the owner's text into the
// native field as soon as that differs from the typed one, which moves the caret and ends a composition.
import { beforeEach, expect, jest, test } from "@jest/globals";
import { act, fireEvent, render, screen } from "@testing-library/react-native";
import { TextField } from "@velmora/platform/TextField";
import { palette } from "@velmora/tokens";
import { frameFor, SheetShell, UiRoot } from "@velmora/ui";
import { useState } from "react";

jest.mock("react-native/Libraries/Components/TextInput/TextInput", () =>
  jest.requireActual("react-native/Libraries/Components/TextInput/TextInput"),
);

const { Commands } = jest.requireActual<{
  Commands: { setTextAndSelection(field: unknown, eventCount: number, text: string): void };
}>("react-native/Libraries/Components/TextInput/AndroidTextInputNativeComponent");
const written: string[] = [];

beforeEach(() => {
  written.splice(0);
  jest
    .spyOn(Commands, "setTextAndSelection")
    .mockImplementation((_field, _eventCount, text) => written.push(text));
});

let eventCount = 0;

function type(text: string) {
  eventCount += 1;
  return fireEvent(screen.getByTestId("field"), "change", { nativeEvent: { text, eventCount } });
}

test.each([0, 1, 2])("inside %i sheets, only what the owner says is written", async (sheets) => {
  let setText = (_text: string) => {};
  function Owner() {
    const [text, set] = useState("12");
    setText = set;
    const change = (typed: string) => set(typed.replace(/\D/g, "").slice(0, 4));
    let content = <TextField testID="field" value={text} onChangeText={change} />;
    for (let i = 0; i < sheets; i++) {
      const sheet = { visible: true, reducedMotion: true, frame: frameFor(palette.light) };
      content = (
        <SheetShell {...sheet} title="表单" onClose={() => {}}>
          {content}
        </SheetShell>
      );
    }
    return content;
  }
  await render(
    <UiRoot>
      <Owner />
    </UiRoot>,
  );

  await type("132");
  await type("1342");
  expect(written).toEqual([]);
  await type("13542");
  await type("13四2");
  expect(written).toEqual(["1354", "132"]);
  await type("1302");
  await type("130x2");
  await act(() => setText(""));
  await act(() => setText("1302"));
  expect(written.splice(2)).toEqual(["1302", "", "1302"]);
});

test("while the application is at work, only a field that is being typed in stays open", async () => {
  const field = (waiting: boolean) => (
    <TextField testID="field" value="" selectTextOnFocus waiting={waiting} />
  );
  const native = () => screen.getByTestId("field");
  const waitLong = () => act(() => jest.advanceTimersByTime(1000));
  jest.useFakeTimers();
  await render(field(false));
  // The field that was left saves its text, which begins before this one hears of its focus.
  await screen.rerender(field(true));
  expect(native().props.editable).toBe(true);
  await fireEvent(native(), "focus");
  await waitLong();
  expect(native().props.editable).toBe(true);
  // Android would select the text at its next layout, and the next key would replace it.
  expect(native().props.selectTextOnFocus).toBe(false);
  await fireEvent(native(), "blur");
  expect(native().props.editable).toBe(false);
  jest.useRealTimers();
});
