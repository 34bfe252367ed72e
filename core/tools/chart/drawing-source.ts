import type { DrawingSource } from "../../../shared/drawings.ts";
import { callSource } from "../../accounts/context.ts";

/** Who is making the current call, as a drawing records it. */
export function drawingSource(): DrawingSource {
  const source = callSource();
  if (!source) return "user";
  return source === "terminal" ? "ai-terminal" : source === "chat" ? "ai-chat" : "ai-mcp";
}
