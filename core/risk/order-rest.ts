/*
 * Once a position's change has gone out live, carries its new levels over to the part of its order
 * that still waits. Each such part goes through the guard's own preview and confirmation, one
 * after the other. A change that fails there comes back as a reason and not as an error, so the
 * remaining ones still get their turn.
 */
import { because, reasonsOf, refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { PendingOrder } from "../bridge/records.ts";
import { going } from "../call/call.ts";
import type { Bundle } from "./bundles/bundle.ts";
import { confirmNow } from "./confirm.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
import type { Levels } from "./previews/prepared.ts";
import { keptByRest, levelsOfRest } from "./rest-levels.ts";
import { previewsOf } from "./turns.ts";

/** The rest of an order that has filled in part gets what its position has just been given. Answers what must be told of that. */
export async function changeRests(guard: TradeGuard, changed: StoredPreview | Bundle): Promise<Reason[]> {
  const previews = previewsOf(changed);
  // An order with a modify_order step of its own among these previews is left to that step.
  const hasItsStep = ({ ticket }: PendingOrder) =>
    previews.some(({ request }) => request.action === "modify_order" && request.ticket === ticket);
  const why: Reason[] = [];
  for (const { request, rest, left, seen = {} } of previews) {
    if (request.action !== "modify" || !rest || left !== "LIVE" || hasItsStep(rest)) continue;
    const { gets, keeps } = levelsOfRest(rest, seen, request);
    // With nothing to send, what the rest keeps is still told below.
    if (gets.length > 0) {
      const levels: Levels = Object.fromEntries(gets.map((level) => [level, request[level]]));
      why.push(await changeRest(guard, levels, rest));
    }
    why.push(...keptByRest(rest, keeps));
  }
  return why;
}

async function changeRest(guard: TradeGuard, levels: Levels, rest: PendingOrder): Promise<Reason> {
  const { ticket, volume, symbol } = rest;
  const change = async () => {
    const { confirm_token } = await guard.previewModifyOrder(ticket, levels);
    // Taking the preview spends its token, so nothing else can confirm it as well.
    const { executed } = await confirmNow(guard, guard.previews.take(confirm_token));
    // Thrown so that the catch below tells the rest as unchanged.
    if (!executed) throw refuse("simulation_on");
  };
  try {
    // Whoever asks whether the position is still theirs to change would find it changed.
    await going({ takenOver: undefined, signal: undefined }, change);
    return because("order_rest_changed", { ticket, volume, symbol });
  } catch (error) {
    const unchanged = because("order_rest_unchanged", { ticket, volume, symbol, why: reasonsOf(error) });
    guard.opts.onTrouble?.({ event: "warning", symbol, why: [unchanged] });
    return unchanged;
  }
}
