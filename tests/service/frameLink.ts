import { createSerialQueue, isRecord, parseJson } from "@velmora/format";
import type { WebSocket } from "ws";
import { Refusal } from "./http";
import { garbled, type Traffic } from "./traffic";

export type Frame = Record<string, unknown>;

interface FrameHandlers {
  /** The name under which the frame shows in the traffic. */
  kindOf(frame: Frame): unknown;
  take(frame: Frame): void;
  /** `take` threw this, or a test asked for it. */
  refuse(frame: Frame, refusal: Refusal): void;
}

/** JSON frames over a socket, through the traffic's faults, in order in each direction. */
export function linkFrames(socket: WebSocket, traffic: Traffic, handlers: FrameHandlers) {
  const [incoming, outgoing] = [createSerialQueue(), createSerialQueue()];
  const meet = (direction: string, frame: Frame) =>
    traffic.meet({ line: `${direction} ${handlers.kindOf(frame)}`, headers: {}, body: frame });

  async function receive(frame: Frame) {
    const { drop, refuse } = await meet("IN", frame);
    if (drop) socket.terminate();
    if (drop === "before") return;
    try {
      if (refuse) throw new Refusal(400, refuse.code ?? "TEMPORARY_FAILURE", refuse.error ?? "");
      handlers.take(frame);
    } catch (failure) {
      if (!(failure instanceof Refusal)) console.error(failure);
      const refusal = failure instanceof Refusal ? failure : new Refusal(500, "INTERNAL_ERROR", "");
      handlers.refuse(frame, refusal);
    }
  }

  socket.on("error", () => socket.terminate());
  socket.on("message", (data) => {
    const frame = parseJson(String(data));
    if (isRecord(frame)) void incoming(() => receive(frame));
  });

  return {
    send(frame: Frame): void {
      void outgoing(async () => {
        const { drop, garble } = await meet("OUT", frame);
        if (drop === "before") return socket.terminate();
        socket.send(garbled(JSON.stringify(frame), garble));
        if (drop) socket.close();
      });
    },
    /** Closes once everything before has gone out. */
    close(code?: number): void {
      void outgoing(async () => socket.close(code));
    },
  };
}
