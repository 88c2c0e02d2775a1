import {
  base64ToBytes,
  decodeUtf8,
  resolveActiveRoute,
  type StageCommand,
  type StagePayload,
  type StageScene,
} from "@velmora/format";
import { unzipSync } from "fflate";
import { type EngineClient, engineWith } from "./engineClient";

const TEXTS = ["html", "stage-json"] as const;
const ARCHIVES = ["offline-zip", "pptx-editable", "pptx-appearance"] as const;

/** A presentation in the real engine, addressed by the texts that it shows. */
export class StageClient {
  constructor(
    readonly engine: EngineClient,
    public stage: StagePayload,
  ) {}

  /** What the host does after every edit of the map. */
  async reopen(serialized = this.stage.serialized): Promise<void> {
    this.stage = (await this.engine.ask("openOrCreateStage", { serialized })).stagePayload;
  }

  async apply(command: StageCommand): Promise<void> {
    this.stage = (await this.engine.ask("applyStageCommand", { command })).stagePayload;
  }

  async step(action: "stageUndo" | "stageRedo"): Promise<void> {
    this.stage = (await this.engine.ask(action, {})).stagePayload;
  }

  async mark(title: string, visibility: "public" | "private", privateNote?: string): Promise<void> {
    const nodeId = this.engine.idOf(title);
    await this.engine.run("setNodeStagePrivacy", { nodeId, visibility, privateNote });
  }

  /** What could reach other people: the publication, the files that are text and, if asked, the archives. */
  async outgoing({ withNotes = false, withArchives = false } = {}): Promise<string> {
    const { stagePublication } = await this.engine.ask("projectStagePublication", {});
    const texts = [JSON.stringify(stagePublication.publication)];
    for (const format of [...TEXTS, ...(withArchives ? ARCHIVES : [])]) {
      const request = { format, audienceBuild: !withNotes, assetsMap: {} };
      const { extras, message } = await this.engine.request("exportStageFile", request);
      const { text = message ?? "", bytesBase64 } = extras?.exportPayload ?? {};
      const parts = bytesBase64 ? Object.values(unzipSync(base64ToBytes(bytesBase64))) : [];
      // A line may be broken into several runs anywhere.
      texts.push(text, ...parts.map((part) => decodeUtf8(part).replace(/<\/?[ap]:[^>]*>/g, "")));
    }
    return texts.join("\n");
  }

  get route() {
    return resolveActiveRoute(this.stage);
  }

  scene(title: string): StageScene {
    const scene = this.route.mainScenes.find((candidate) => candidate.title === title);
    if (!scene) throw new Error(`No scene is titled "${title}".`);
    return scene;
  }

  /** The address of the block with that text in that scene. */
  at(title: string, text = title) {
    const scene = this.scene(title);
    const block = scene.blocks.find((candidate) => candidate.text === text);
    if (!block) throw new Error(`"${title}" has no block "${text}".`);
    return { sceneId: scene.id, blockId: block.id };
  }

  /** The main line, as in "设计(草图 评审@1)": a block's step follows the sign. */
  lines(scenes = this.route.mainScenes): string[] {
    return scenes.map(({ title, blocks }) => {
      const body = blocks.filter(({ role }) => role !== "title");
      return `${title}(${body.map(({ text, appearAt }) => (appearAt ? `${text}@${appearAt}` : text)).join(" ")})`;
    });
  }
}

export async function stageOf(engine: EngineClient, serialized?: string): Promise<StageClient> {
  const { stagePayload } = await engine.ask("openOrCreateStage", { serialized });
  return new StageClient(engine, stagePayload);
}

/** A talk of four scenes: the opening, "设计", "开发" and the recap. */
export async function planStage(): Promise<StageClient> {
  return stageOf(await engineWith("计划", "设计\n  草图\n  评审\n  定稿\n开发\n  前端\n  后端"));
}
