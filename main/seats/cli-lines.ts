/*
 * Turns one line of a program's JSON output into a typed system, assistant or result record.
 * Fields that the schemas don't name are stripped, and a mistyped text or figure is replaced, so
 * it doesn't cost the rest of its line.
 */
import { z } from "zod";

const text = z.string().optional().catch(undefined);
const figure = z.number().optional().catch(undefined);
/**
 * Missing or mistyped becomes 0, so sums stay numbers: output_tokens "x" counts as 0.
 */
const count = z.number().catch(0);

const usage = z.object({
  input_tokens: count,
  output_tokens: count,
  cache_creation_input_tokens: count,
  cache_read_input_tokens: count,
});

const cliLine = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("system"),
    subtype: text,
    model: text,
    mcp_servers: z
      .array(z.object({ name: text, status: text }))
      .optional()
      .catch(undefined),
  }),
  z.object({
    type: z.literal("assistant"),
    message: z.object({ content: z.array(z.object({ type: text, text, id: text, name: text }).catch({})) }),
  }),
  z.object({
    type: z.literal("result"),
    subtype: text,
    is_error: z.boolean().catch(false),
    result: text,
    num_turns: figure,
    usage: usage.optional().catch(undefined),
    total_cost_usd: figure,
  }),
]);

type CliLine = z.infer<typeof cliLine> | { type: "plain" | "other" };

/** One line of the CLI's output: "plain" when it is no JSON, "other" when it tells nothing that a desk reads. */
export function readCliLine(line: string): CliLine {
  let value: unknown;
  try {
    value = JSON.parse(line);
  } catch {
    return { type: "plain" };
  }
  // An assistant line without a content array fails the schema too, and becomes "other".
  return cliLine.safeParse(value).data ?? { type: "other" };
}
