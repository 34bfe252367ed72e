import { because } from "../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { blocksOf } from "../bridge/expert-words.ts";
import { isOfLine } from "../broker/line.ts";
import type { Runtime } from "../runtime.ts";
import type { ExpertRule } from "../store/expert-rules.ts";
import { neededFor } from "./lost-rules.ts";

/** So many looks in a row find it blocked: it also is for a moment while a terminal changes its account or profile. */
const LOOKS = 3;

const blocked = new WeakMap<TradingAccount, number>();

/**
 * Tells the user, once each time that MT5 stops letting its expert trade, what doesn't work meanwhile. The expert itself says
 * so only of what is asked of it.
 */
export async function lookForBlockedTrading(rt: Runtime, account: TradingAccount): Promise<void> {
  const { key, broker, guard } = account;
  // What the expert has refused already was told with its reason.
  const isHeld = (rule: ExpertRule) => rule.action !== "alert" && !rule.strayed && !("unset" in rule && rule.unset);
  const rules = rt.audit.rules.of(key).filter(isHeld);
  const orders = rt.automations.list("conditional", { status: "pending", account: key }).length;
  // Without its broker it trades as little, and its user sees that everywhere.
  if (rules.length + orders === 0 || rt.bridge.brokerUp(key) === false) return void blocked.delete(account);
  try {
    const why = blocksOf(await broker.getTradeLimits());
    const looks = why.length > 0 ? (blocked.get(account) ?? 0) + 1 : 0;
    blocked.set(account, looks);
    if (looks !== LOOKS) return;
    const [positions, pending] = [await broker.getPositions(), await broker.getPendingOrders()];
    const needed = rules.filter((rule) => neededFor(rule, positions, pending).length > 0);
    const stops = needed.filter(({ action }) => action === "auto").length;
    const targets = needed.length - stops;
    if (needed.length + orders === 0) return;
    const reason = because("trading_blocked", { why, stops, targets, orders });
    guard.opts.onTrouble?.({ event: "warning", symbol: "", why: [reason] });
  } catch (error) {
    // Its next looks tell.
    if (!isOfLine(error)) throw error;
  }
}
