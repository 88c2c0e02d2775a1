/*
 * Checks a stage command and runs it on a draft. The four families are spread into one table keyed
 * by command type. applyCommand finds the type there, tests the fields that commands share, then
 * hands draft, command and source to the handler and returns the draft that it yields.
 */
import {
  STAGE_ALIGNS,
  STAGE_BLOCK_ROLES,
  STAGE_COLUMNS,
  STAGE_LAYOUTS,
  STAGE_TEXT_LEVELS,
  STAGE_TRANSITIONS,
  type StageCommand,
  type StageCommandType,
} from "@velmora/format";
import * as v from "valibot";
import { AssetSchema, type Draft, Step, ThemeId } from "../draft";
import { reject } from "../reject";
import type { StageSource } from "../source";
import { CONTENT_COMMANDS } from "./contentCommands";
import type { CommandTable } from "./editing";
import { ROUTE_COMMANDS } from "./routeCommands";
import { SCENE_COMMANDS, STEP_COMMANDS } from "./sceneCommands";

const COMMANDS: CommandTable = {
  ...ROUTE_COMMANDS,
  ...SCENE_COMMANDS,
  ...STEP_COMMANDS,
  ...CONTENT_COMMANDS,
};

/**
 * Both index and slot may be 0. targetMinutes raises the floor to 1, so 0 minutes is refused while
 * null passes.
 */
const Position = v.pipe(v.number(), v.integer(), v.minValue(0));

/** A field of one name takes the same values in every command. None that is wrong may be stored. */
const FieldsSchema = v.partial(
  v.object({
    text: v.string(),
    notes: v.string(),
    layout: v.picklist(STAGE_LAYOUTS),
    transition: v.picklist(STAGE_TRANSITIONS),
    role: v.picklist(STAGE_BLOCK_ROLES),
    align: v.picklist(STAGE_ALIGNS),
    level: v.picklist(STAGE_TEXT_LEVELS),
    column: v.picklist(STAGE_COLUMNS),
    color: v.nullable(v.string()),
    themeId: v.nullable(ThemeId),
    mode: v.picklist(["progressive", "all-at-once", "linked", "independent"]),
    action: v.picklist(["split", "note", "condense"]),
    asset: AssetSchema,
    targetMinutes: v.nullable(v.pipe(Position, v.minValue(1))),
    index: Position,
    slot: Position,
    appearAt: Step,
    emphasizeAt: v.nullable(Step),
    focusAt: v.nullable(Step),
    step: v.nullable(Step),
    fromStep: Step,
    toStep: Step,
    intoStep: Step,
  }),
);

export function applyCommand<Type extends StageCommandType>(
  draft: Draft,
  command: StageCommand<Type>,
  source: StageSource,
): Draft {
  const type: Type = command.type;
  // This comes before the lookup, and hasOwn ignores inherited members, so a type such as
  // "toString" is refused instead of being called as a handler.
  if (!Object.hasOwn(COMMANDS, type)) reject("当前版本不支持这项演说操作。");
  // An absent field passes because the schema is partial, and keys it does not list, such as
  // sceneId, are ignored here. The handlers look those ids up themselves.
  if (!v.is(FieldsSchema, command)) reject("演说操作的参数无效。");
  return COMMANDS[type](draft, command, source);
}
