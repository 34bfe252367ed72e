import { TOOLS } from "./families.ts";
import type { AnyTool, UndoPart } from "./tool.ts";

const namesOf = (holds: (tool: AnyTool) => boolean | undefined): ReadonlySet<string> =>
  new Set(TOOLS.filter(holds).map(({ name }) => name));

function tableOf<Value>(read: (tool: AnyTool) => Value | undefined): ReadonlyMap<string, Value> {
  const table = new Map<string, Value>();
  for (const tool of TOOLS) {
    const value = read(tool);
    if (value !== undefined) table.set(tool.name, value);
  }
  return table;
}

/** The tools that reach the broker without a further question. Who may only prepare orders doesn't get them. */
export const SENDING_TOOLS = namesOf(({ does }) => does === "sends");

/** The tools whose answer the user can send from a slip. */
export const PREVIEW_TOOLS = namesOf(({ does }) => does === "previews");

/** Those by which an AI may come to send an order in another way, such as by a click. */
export const LEADING_TOOLS = namesOf(({ leadsToOrders }) => leadsToOrders);

/** Those of both that make no new order. */
export const CLOSING_TOOLS = namesOf((tool) => "opensRisk" in tool && !tool.opensRisk);

/** All that do more than read. */
export const CHANGING_TOOLS = namesOf(({ does }) => does !== "reads");

/** What decides over money or over the desks that run by themselves. */
export const DECIDING_TOOLS = namesOf((tool) => (tool.does === "writes" ? tool.decides : tool.does !== "reads"));

/**
 * What the terminal's AIs call without asking their user: what only reads, the chart's view, the pause of trading, and
 * the operations of the window, for which the program asks in its own way.
 */
export const READ_TOOLS = namesOf(({ unasked }) => unasked === "always");

/** Besides those, when the terminal's AIs send orders themselves. */
export const ORDER_TOOLS = namesOf(({ unasked }) => unasked === "auto-orders");

/** What a model that is weak with many tools gets. */
export const CORE_TOOLS = namesOf(({ essential }) => essential);

/** The tools whose writes can be taken back, and what each writes. */
export const DATA_TOOLS = tableOf<UndoPart>((tool) =>
  tool.does === "writes" && tool.undo !== "none" ? tool.undo : undefined,
);

export const TIME_LIMITS = tableOf(({ limitMs }) => limitMs);
