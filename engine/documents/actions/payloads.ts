import { type LayoutSpec, readLayoutSpec } from "@velmora/format";
import * as v from "valibot";
import { refuse } from "../refuse";

export const id = v.string();
export const optionalText = v.optional(v.string());
export const flag = v.optional(v.boolean());
export const textList = v.optional(v.array(v.string()), () => []);

/** A member with a rule of its own, whose breach gets a sentence that says what is wrong. */
export function ruled<T>(schema: v.GenericSchema<unknown, T>, sentence: string) {
  return v.pipe(
    v.unknown(),
    v.transform((value) => {
      const parsed = v.safeParse(schema, value);
      return parsed.success ? parsed.output : refuse("COMMAND_REJECTED", sentence);
    }),
  );
}

export function requireLayoutSpec(value: unknown): LayoutSpec {
  return readLayoutSpec(value) ?? refuse("COMMAND_REJECTED", "这种结构不支持所选的方向。");
}
