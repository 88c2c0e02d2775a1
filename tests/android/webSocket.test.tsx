/*
 * Puts React Native's real WebSocket class over the mocked native module and closes a socket
 * before it has opened, to see that the late open event is answered with a close.
 */
import { expect, jest, test } from "@jest/globals";
import { DeviceEventEmitter, NativeModules } from "react-native";
import { openSocket } from "@/cloud/service/socket";

test("a socket that is closed while it connects does not stay open", () => {
  const real = jest.requireActual<{ default: object }>(
    "react-native/Libraries/WebSocket/WebSocket",
  );
  Object.assign(globalThis, { WebSocket: real.default });
  const { connect, close } = NativeModules.WebSocketModule;
  const onOpen = jest.fn();
  openSocket("https://example.com/sync", {
    onOpen,
    onText() {},
    onError() {},
    onClose() {},
  }).close();

  // The native side knows a socket only from here on.
  close.mockClear();
  // The id is the last argument of connect, and the class ignores events that carry another one.
  const id = connect.mock.lastCall.at(-1);
  DeviceEventEmitter.emit("websocketOpen", { id });
  expect(close).toHaveBeenCalledWith(1000, "", id);
  expect(onOpen).not.toHaveBeenCalled();
});
