import { because, reasonsOf, refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import type { PendingOrder } from "../bridge/records.ts";
import { going } from "../call/call.ts";
import type { Bundle } from "./bundles/bundle.ts";
import { confirmNow } from "./confirm.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import type { Levels } from "./previews/prepared.ts";
import { previewsOf } from "./turns.ts";

/**
 * What still waits of an order that has filled in part gives the whole position its own levels once it fills. So it gets those
 * that its position has just been given. Answers what must be told of that.
 */
export async function changeRests(guard: TradeGuard, changed: StoredPreview | Bundle): Promise<Reason[]> {
  const previews = previewsOf(changed);
  const hasItsStep = ({ ticket }: PendingOrder) =>
    previews.some(({ request }) => request.action === "modify_order" && request.ticket === ticket);
  const why: Reason[] = [];
  for (const { request, rest, left } of previews) {
    if (request.action !== "modify" || !rest || left !== "LIVE" || hasItsStep(rest)) continue;
    why.push(...(await changeRest(guard, request, rest)));
  }
  return why;
}

async function changeRest(guard: TradeGuard, request: Levels, rest: PendingOrder): Promise<Reason[]> {
  const { ticket, volume, symbol } = rest;
  const { sl, tp } = request;
  const isNew = (level: "sl" | "tp") => Math.abs((request[level] ?? rest[level]) - rest[level]) > NOISE;
  if (!isNew("sl") && !isNew("tp")) return [];
  const change = async () => {
    const { confirm_token } = await guard.previewModifyOrder(ticket, { sl, tp });
    const { executed } = await confirmNow(guard, guard.previews.take(confirm_token));
    if (!executed) throw refuse("simulation_on");
  };
  try {
    // Whoever asks whether the position is still theirs to change would find it changed.
    await going({ takenOver: undefined, signal: undefined }, change);
    return [because("order_rest_changed", { ticket, volume, symbol })];
  } catch (error) {
    const unchanged = because("order_rest_unchanged", { ticket, volume, symbol, why: reasonsOf(error) });
    guard.opts.onTrouble?.({ event: "warning", symbol, why: [unchanged] });
    return [unchanged];
  }
}
