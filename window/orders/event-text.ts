import type { ToolAnswer } from "../base/data/tools.ts";

export type ListedEvent = ToolAnswer<"get_events">["events"][number];

/**
 * When it happened, on the broker's clock like every time of the account. An event that doesn't say counts from its
 * arrival; `clockOffset` is the broker's clock minus UTC.
 */
export function eventTime({ data, received_at }: Pick<ListedEvent, "data" | "received_at">, clockOffset = 0): string {
  const at = typeof data.time === "number" ? data.time * 1000 : Date.parse(received_at) + clockOffset;
  return Number.isFinite(at) ? new Date(at).toISOString() : received_at;
}
