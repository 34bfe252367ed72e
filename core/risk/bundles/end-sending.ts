import { setTimeout as sleep } from "node:timers/promises";
import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { TradeGuard } from "../guard.ts";
import type { StoredPreview } from "../open-previews.ts";
import type { Bundle, PlannedStep } from "./bundle.ts";

/** No close waits longer for the answer to an order that was just on its way: an AI may give up on a later one. */
const LAST_ORDER_MS = 20_000;

export interface GridsEnd {
  /** Their ids. */
  grids: ReadonlySet<number>;
  /** Their positions are closed as well. */
  whole: boolean;
  /** Closes or cancels what else there is by now; `done` are the entries that had their turn. */
  rest(done: ReadonlySet<number>): Promise<PlannedStep[]>;
}

/** What of it hasn't left stays unsent. */
export function holdBack(preview: StoredPreview | Bundle, reason: Reason): void {
  preview.declined = reason;
  if ("legs" in preview) for (const leg of preview.legs) leg.preview.declined = reason;
}

/** Whoever closes a grid, or cancels its waiting orders, wants no more of them. Answers the grids that were being sent. */
export function endSending({ previews, mode }: TradeGuard, { ends }: Bundle): Bundle[] {
  if (!ends || mode !== "LIVE") return [];
  const ended = previews.grids().filter(({ grid_id }) => ends.grids.has(grid_id));
  for (const grid of ended) holdBack(grid, because(ends.whole ? "grid_closed_early" : "grid_ended_early"));
  return ended;
}

export function endAllSending({ previews, mode }: TradeGuard): void {
  if (mode === "LIVE") for (const grid of previews.grids()) holdBack(grid, because("grid_ended_early"));
}

/** Waits for the orders of these grids that were just on their way; answers whether all have their answer. */
export async function hasEnded(grids: readonly Bundle[]): Promise<boolean> {
  const all = Promise.allSettled(grids.map(({ sending }) => sending)).then(() => true);
  return Promise.race([all, sleep(LAST_ORDER_MS, false, { ref: false })]);
}
