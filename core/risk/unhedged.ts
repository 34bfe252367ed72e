import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { marginState } from "../analysis/margin-state.ts";
import { netLotsOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { marginOfLot } from "../broker/trial-order.ts";
import { byAi } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { fixed } from "./volume.ts";

/** No close waits longer to learn of its margin. */
const LOOK_MS = 500;

/**
 * Many brokers charge a hedge only for what its sides differ by. Warns an AI and its user where closing these lots of a symbol
 * leaves so much on one side that its margin brings the account close to a margin call.
 */
export async function unhedgedWarnings(
  guard: TradeGuard,
  symbol: string,
  closing: ReadonlyMap<number, number>,
): Promise<Reason[]> {
  if (!byAi()) return [];
  return Promise.race([lookAt(guard, symbol, closing), sleep(LOOK_MS, [], { ref: false })]).catch((error) => {
    // What can't be read is no reason to keep anybody from closing.
    guard.opts.log?.(`the margin that a close on ${symbol} leaves in use could not be read:`, errorText(error));
    return [];
  });
}

async function lookAt({ broker }: TradeGuard, symbol: string, closing: ReadonlyMap<number, number>): Promise<Reason[]> {
  const [account, positions] = await Promise.all([broker.getAccount(), broker.getPositions()]);
  const mine = positions.filter((position) => position.symbol === symbol);
  const left = netLotsOf(mine.map((one) => ({ ...one, volume: one.volume - (closing.get(one.ticket) ?? 0) })));
  const volume = Math.abs(left);
  if (volume <= Math.abs(netLotsOf(mine)) + NOISE) return [];
  const info = await broker.getSymbolInfo(symbol);
  const side = left > 0 ? "BUY" : "SELL";
  const margin = volume * ((await marginOfLot(broker, info, { positions, account }, { side, volume })) ?? 0);
  if (margin <= account.margin) return [];
  const level = (account.equity / margin) * 100;
  if (marginState({ ...account, margin_level_pct: level }) === "ok") return [];
  return [because("hedge_margin_grows", { level: fixed(level, 0), call: account.margin_call_level ?? 0 })];
}
