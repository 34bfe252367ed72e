/*
 * Divides the drawing tools into the rail's groups and remembers which tool of each was used last.
 * The rail reports a tool through `rememberTool`, and the group buttons read it back through
 * `offeredTool`. Stored values are of unknown type, so one counts only if it matches a tool of its
 * group.
 */
import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { stored } from "../../base/state/stored.ts";
import type { DrawingTool } from "../record.ts";

export interface ToolGroup {
  /**
   * Also the key in `railTools`: with another id, the group's remembered tool is no longer found.
   */
  id: string;
  /**
   * A function, so the text is looked up when it is shown and not once when the module loads.
   */
  name(): string;
  tools: readonly DrawingTool[];
}

/** In the rail's order. */
export const drawingToolGroups: readonly ToolGroup[] = [
  { id: "garis", name: () => t("Garis"), tools: ["trend", "ray", "extended", "hline", "hray", "vline"] },
  { id: "kanal", name: () => t("Kanal dan pitchfork"), tools: ["channel", "pitchfork"] },
  { id: "fib", name: () => "Fibonacci", tools: ["fib", "fibext"] },
  { id: "vwap", name: () => "VWAP", tools: ["avwap"] },
  { id: "pola", name: () => t("Pola"), tools: ["xabcd", "elliott", "hs"] },
  { id: "bentuk", name: () => t("Bentuk dan kuas"), tools: ["zone", "rect", "arrow", "brush", "marker"] },
  { id: "posisi", name: () => t("Posisi dan ukur"), tools: ["long", "short", "grid", "ruler"] },
  { id: "teks", name: () => t("Teks dan ikon"), tools: ["note", "pnote", "icon"] },
];

/** By group, the tool that was last used: the one that its button offers. */
export const railTools = stored("zuv.railTools", z.record(z.string(), z.unknown()), {});

/**
 * Falls back to the first tool when nothing fitting is remembered, so `tools` must not be empty.
 */
export const offeredTool = ({ id, tools }: ToolGroup, remembered = railTools.get()): DrawingTool =>
  tools.find((tool) => tool === remembered[id]) ?? tools[0];

export function rememberTool(tool: DrawingTool): void {
  const group = drawingToolGroups.find(({ tools }) => tools.includes(tool));
  // Writes only when the offer changes. A group's first tool, used before any other, is not
  // stored, as it is offered anyway.
  if (group && offeredTool(group) !== tool) railTools.patch({ [group.id]: tool });
}
