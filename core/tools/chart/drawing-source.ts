import type { DrawingSource } from "../../../shared/drawings.ts";
import { sourceOf } from "../../call/call.ts";

/** Who is making the current call, as a drawing records it. */
export function drawingSource(): DrawingSource {
  const source = sourceOf();
  if (!source) return "user";
  return source === "terminal" ? "ai-terminal" : source === "chat" ? "ai-chat" : "ai-mcp";
}
