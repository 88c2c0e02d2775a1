// Drives the whole application as its user would.
import { expect } from "@jest/globals";
import { act, configure, fireEvent, render, screen, waitFor } from "@testing-library/react-native";
import { File, Paths } from "expo-file-system";
import { DeviceEventEmitter, Dimensions, StyleSheet } from "react-native";
import { App } from "@/app/App";
import { phone } from "./phone";

export const PHONE = { width: 390, height: 844 };
export const TABLET = { width: 1180, height: 820 };
export const PNG =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

type Id = string | RegExp;

/** One of the controls that the library has for the map that every phone starts with. */
export const ofSeed = (control: string) => new RegExp(`^jor-${control}-jor-doc-seed`);

configure({ asyncUtilTimeout: 60_000 });

export async function startApp(size = PHONE) {
  // Replies of the engine and the service come when they will, not inside `act`.
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: false });
  const window = { ...size, scale: 2.75, fontScale: 1 };
  Dimensions.set({ window, screen: window });
  return render(<App />);
}

// An identifier is given without its "jor-", or as a pattern.
const shown = (id: Id) => screen.queryAllByTestId(typeof id === "string" ? `jor-${id}` : id);

const usable = (id: Id) =>
  shown(id).find(
    ({ props }) =>
      !props.accessibilityState?.disabled &&
      StyleSheet.flatten(props.style)?.pointerEvents !== "none",
  );

/** The first view with this identifier, as soon as it shows and takes touches. */
export function find(id: Id) {
  return waitFor(() => {
    const view = usable(id);
    if (view) return view;
    const others = shown(/^jor-/).map(({ props }) => props.testID);
    throw new Error(`${id} is absent or disabled. On screen: ${others.join(" ")}`);
  });
}

export const gone = (id: Id) => waitFor(() => expect(shown(id).length).toBe(0));

export async function press(...ids: Id[]): Promise<void> {
  for (const id of ids) {
    let view = await find(id);
    // A turn passes after the finding, and a press on a view that was disabled in it would be lost.
    while (view !== usable(id)) view = await find(id);
    await fireEvent.press(view);
  }
}

export async function fill(fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await fireEvent.changeText(await find(id), text);
}

export const emit = (event: string, body?: object) =>
  act(async () => DeviceEventEmitter.emit(event, body));

export const pressBack = () => emit("hardwareBackPress");

/** Waits for a sheet, presses these controls in it, and sees the back button close it. */
export async function visit(sheet: Id, ...controls: Id[]): Promise<void> {
  await find(sheet);
  await press(...controls);
  await pressBack();
  await gone(sheet);
}

/** Nothing lays views out here, and the map draws no topic until it knows its size. */
export async function layOutMap(): Promise<void> {
  const { width, height } = Dimensions.get("window");
  const layout = { x: 0, y: 0, width, height };
  await fireEvent(await find("map"), "layout", { nativeEvent: { layout } });
}

export async function openSeed(): Promise<void> {
  await press(ofSeed("document"));
  await layOutMap();
}

/** Puts a file where a picker would leave it. */
export async function fileOnPhone(name: string, content: string, encoding?: "base64") {
  const file = new File(Paths.cache, name);
  await file.write(content, { encoding });
  return file.uri;
}

export async function willChoosePhoto(): Promise<void> {
  phone.photos.push({ uri: await fileOnPhone("photo", PNG, "base64"), mimeType: "image/png" });
}
