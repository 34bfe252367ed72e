import { parsed } from "./openai-bridge-json.ts";

/**
 * Whether the arguments of a tool call are all there. A client completes half of them by itself, and without its volume or
 * its stop a call is another order. Some services send nothing, or "null", where a tool takes none.
 */
export const isWholeInput = (json: string): boolean => /^\s*(null)?\s*$/.test(json) || parsed(json) !== undefined;
