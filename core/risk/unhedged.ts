import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type LoosenedHedge, loosenedHedges } from "../analysis/loosened-hedges.ts";
import { marginState } from "../analysis/margin-state.ts";
import type { Position } from "../bridge/records.ts";
import { marginOfLot } from "../broker/trial-order.ts";
import { byAi } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { soon } from "./soon.ts";
import { fixed } from "./volume.ts";

/**
 * Tells an AI and its user what stands open by itself once these lots are closed, and where that then takes so much margin
 * that the account comes close to a margin call: many brokers charge a hedge only for what its sides differ by.
 */
export async function unhedgedWarnings(guard: TradeGuard, closing: ReadonlyMap<number, number>): Promise<Reason[]> {
  if (!byAi()) return [];
  // What can't be read is no reason to keep anybody from closing.
  const positions = await soon(guard.broker.getPositions().catch(() => []));
  const loosened = loosenedHedges(positions, closing);
  const margins = loosened.map((hedge) =>
    soon(marginWarnings(guard, positions, hedge)).catch((error) => {
      guard.opts.log?.(`the margin that a close on ${hedge.symbol} leaves in use could not be read:`, errorText(error));
      return [];
    }),
  );
  return [...loosened.map((hedge) => because("hedge_loosened", hedge)), ...(await Promise.all(margins)).flat()];
}

async function marginWarnings(
  { broker }: TradeGuard,
  positions: readonly Position[],
  { symbol, side, volume }: LoosenedHedge,
): Promise<Reason[]> {
  const [account, info] = await Promise.all([broker.getAccount(), broker.getSymbolInfo(symbol)]);
  const margin = volume * ((await marginOfLot(broker, info, { positions, account }, { side, volume })) ?? 0);
  if (margin <= account.margin) return [];
  const level = (account.equity / margin) * 100;
  if (marginState({ ...account, margin_level_pct: level }) === "ok") return [];
  return [because("hedge_margin_grows", { level: fixed(level, 0), call: account.margin_call_level ?? 0 })];
}
