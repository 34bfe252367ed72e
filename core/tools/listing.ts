import type { Tool, ToolAnnotations } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import { TIMEFRAMES } from "../../shared/timeframes.ts";
import { inputOf } from "./account-aware.ts";
import type { AnyTool } from "./tool.ts";

type Schema = z.core.JSONSchema.BaseSchema;

/** What clients go by when they ask their user before a call. Where nothing is said the protocol's defaults hold. */
function annotationsOf({ does, grave, repeatable, ...tool }: AnyTool): ToolAnnotations {
  if (does === "reads") return { readOnlyHint: true };
  const atBroker = does !== "writes";
  const isGrave = does === "sends" || grave || ("decides" in tool && tool.decides);
  return {
    destructiveHint: isGrave === true,
    ...(repeatable && { idempotentHint: true }),
    ...(!atBroker && { openWorldHint: false }),
  };
}

/** An input's shape of more characters than this is written out once, and referred to after that. */
const LONG_SHAPE = 400;

/** Marks an input whose tool's description tells its whole shape. */
export const IN_WORDS = { inWords: true };

/** Marks an input that the list leaves out: the window alone gives it, or an AI needn't. */
export const FROM_WINDOW = { fromWindow: true };

/** Leaves out what says nothing: the bounds of whole numbers, that a count isn't below 0, that a name has letters. */
function shorten(schema: Schema): void {
  if (schema.maximum === Number.MAX_SAFE_INTEGER) delete schema.maximum;
  if (schema.minimum === Number.MIN_SAFE_INTEGER || schema.minimum === 0 || schema.minimum === 1) delete schema.minimum;
  if (schema.exclusiveMinimum === 0) delete schema.exclusiveMinimum;
  if (schema.minLength === 1) delete schema.minLength;
  if (schema.minItems === 1) delete schema.minItems;
  if (schema.type === "object" && !(schema.propertyNames as Schema | undefined)?.enum) delete schema.propertyNames;
  // The server's instructions list the timeframes.
  if (schema.enum?.length === TIMEFRAMES.length && schema.enum[0] === TIMEFRAMES[0]) delete schema.enum;
  const [value, none] = schema.anyOf ?? [];
  if (none?.type === "null" && typeof value?.type === "string" && !value.enum) {
    delete schema.anyOf;
    Object.assign(schema, value, { type: [value.type, "null"] });
  }
  // Where a text has a form, its description says so.
  delete schema.pattern;
  if (schema.inWords) {
    const { type, description } = schema;
    for (const key of Object.keys(schema)) delete schema[key];
    Object.assign(schema, type === "array" ? { type, items: { type: "object" } } : { type: "object" });
    if (description) schema.description = description;
  }
}

/**
 * The tools as clients are told of them. A model reads this list before its user has said a word, and pays for it, so
 * nothing is in it twice. What a call may hold is checked by the whole schema.
 */
export function listing(tools: readonly AnyTool[]): Tool[] {
  const told = new Map<string, string>();

  /** Writes each long shape out once. Where it comes again, a few words say where it stands. */
  function once(part: unknown, where: string): unknown {
    if (typeof part !== "object" || part === null) return part;
    if (Array.isArray(part)) return part.map((one) => once(one, where));
    const { description, ...shape } = part as Schema;
    const text = shape.type === "object" && shape.properties ? JSON.stringify(shape) : "";
    const before = told.get(text);
    if (before)
      return { type: "object", description: [description, `Fields: see ${before}`].filter(Boolean).join(". ") };
    if (text.length > LONG_SHAPE) told.set(text, where);
    // Models take it for granted that there are no other fields and that options are off.
    const entries = Object.entries(part).filter(([, value]) => value !== false);
    return Object.fromEntries(entries.map(([key, value]) => [key, once(value, where)]));
  }

  return tools.map((tool) => {
    const { name, title, description } = tool;
    const { $schema, ...schema } = z.toJSONSchema(inputOf(tool), {
      io: "input",
      override: ({ jsonSchema }) => shorten(jsonSchema),
    });
    const properties = Object.fromEntries(
      Object.entries(schema.properties ?? {}).flatMap(([field, part]) =>
        (part as Schema).fromWindow ? [] : [[field, once(part, `${field} of ${name}`)]],
      ),
    );
    const inputSchema = { ...schema, properties } as Tool["inputSchema"];
    return { name, title, description, inputSchema, annotations: annotationsOf(tool) };
  });
}
