import {
  type DocumentNode,
  ENGINE_PROTOCOL_VERSION,
  type EngineAction,
  type EngineDocument,
  type EngineExtras,
  type EnginePayload,
  type EngineReply,
} from "@velmora/format";
import { createEngine } from "@/engine/engine";

type Transport = (action: string, payload: unknown) => Promise<string>;

/** Requests and replies pass through JSON, as they do over the bridge. */
export function inProcess(engine = createEngine()): Transport {
  return (action, payload) => {
    const request = { version: ENGINE_PROTOCOL_VERSION, id: "0:1", action, payload };
    return engine.handle(JSON.parse(JSON.stringify(request)));
  };
}

/** The shown sheet on one line, such as "计划(设计(草图 评审) 开发)". */
export function outlineOf({ nodes, rootId }: EngineDocument): string {
  const children = Map.groupBy(nodes, ({ parentId }) => parentId);
  const line = ({ id, title }: DocumentNode): string =>
    children.has(id) ? `${title}(${children.get(id)?.map(line).join(" ")})` : title;
  return nodes
    .filter(({ id }) => id === rootId)
    .map(line)
    .join("");
}

/** A typed client of the real engine, by default a new one in this process. */
export class EngineClient {
  private shown: EngineDocument | null = null;

  constructor(private readonly transport = inProcess()) {}

  /** Resolves with the reply, also when it is a refusal. */
  request<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
  ): Promise<EngineReply<Action>> {
    return this.requestUnchecked(action, payload);
  }

  /** Sends what the contract would not allow. */
  async requestUnchecked<Action extends EngineAction>(
    action: string,
    payload: unknown,
  ): Promise<EngineReply<Action>> {
    const reply: EngineReply<Action> = JSON.parse(await this.transport(action, payload));
    if (reply.summaries || reply.summariesDelta) this.shown = reply.document;
    return reply;
  }

  /** Rejects with the engine's message when it refuses. */
  async run<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
  ): Promise<EngineReply<Action>> {
    const reply = await this.request(action, payload);
    if (!reply.ok) throw new Error(reply.message);
    return reply;
  }

  /** Like `run`, for actions that are sent for their `extras`. */
  async ask<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
  ): Promise<EngineExtras<Action>> {
    const { extras } = await this.run(action, payload);
    if (!extras) throw new Error(`"${action}" answered without extras.`);
    return extras;
  }

  /** The open document, as last shown. */
  get document(): EngineDocument {
    if (!this.shown) throw new Error("No document is open.");
    return this.shown;
  }

  topic(title: string): DocumentNode {
    const topic = this.document.nodes.find((node) => node.title === title);
    if (!topic) throw new Error(`No topic is titled "${title}".`);
    return topic;
  }

  idOf(title: string): string {
    return this.topic(title).id;
  }

  outline(): string {
    return outlineOf(this.document);
  }

  async bundle(id = this.document.id) {
    return (await this.ask("exportCloudBundle", { id })).cloudBundle;
  }

  /** Merges the other engine's open document into this one, and opens it. */
  async pullFrom(other: EngineClient): Promise<EngineReply<"importCloudDocument">> {
    const { documentId: id, snapshotBase64, lineage } = await other.bundle();
    return this.run("importCloudDocument", { id, snapshotBase64, lineage, openAfter: true });
  }
}

/** An engine with one open document and nothing to undo. `branches` is an indented outline. */
export async function engineWith(rootTitle: string, branches = ""): Promise<EngineClient> {
  const engine = new EngineClient();
  await engine.run("create", {});
  const { id, rootId } = engine.document;
  await engine.run("setTitle", { nodeId: rootId, title: rootTitle });
  if (branches) await engine.run("pasteOutlineText", { parentId: rootId, outlineText: branches });
  await engine.run("close", {});
  await engine.run("open", { id });
  return engine;
}
