import { isRecord } from "@velmora/format";

export interface Engine {
  /** Answers a request with the JSON text of its one reply. Never rejects. */
  handle(request: unknown): Promise<string>;
}

export function createEngine(): Engine {
  return {
    async handle(request) {
      const id = isRecord(request) ? request.id : undefined;
      return JSON.stringify({ id, ok: false, message: "当前版本不支持这项操作。" });
    },
  };
}
