import { z } from "zod";

/** A request of the main process for what only the window holds: its name in `op`, and that operation's fields. */
export type WindowRequest = Record<string, unknown>;

/** Tells the AI that asks from all others, as the main process does; empty for the program itself. */
export const whoAsks = ({ who }: WindowRequest): string => (typeof who === "string" ? who : "");

/** What one throws is its refusal, in English: it is read by an AI. */
export type Ops = Record<string, (request: WindowRequest) => unknown>;

/** The fields that an operation reads. */
export function fieldsOf<Shape extends z.ZodRawShape>(request: WindowRequest, shape: Shape) {
  const read = z.object(shape).safeParse(request);
  if (read.success) return read.data;
  throw new Error(read.error.issues.map(({ path, message }) => `${path.join(".")}: ${message}`).join("; "));
}
