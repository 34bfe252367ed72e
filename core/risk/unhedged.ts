import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type LoosenedHedge, loosenedHedges } from "../analysis/loosened-hedges.ts";
import { marginState } from "../analysis/margin-state.ts";
import type { Position } from "../bridge/records.ts";
import { marginOfLot } from "../broker/trial-order.ts";
import { byAi } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import type { StoredPreview } from "./open-previews.ts";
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

/**
 * What these closes have left open by itself, by all that is open now. Where an AI sent them, its user is told as well. `gone`:
 * what others had closed before.
 */
export async function leftUnhedged(
  { broker, opts }: TradeGuard,
  closes: readonly StoredPreview[],
  gone: readonly number[],
): Promise<Reason[]> {
  const previewed = closes.flatMap(({ request, symbol, held, heldEach }) => {
    const each = [...(heldEach?.of ?? [])].map(([ticket, one]) => ({ ticket, ...one }));
    return request.action === "close" && held ? [{ ticket: request.ticket, symbol, ...held }] : each;
  });
  const held = previewed.filter(({ ticket }) => !gone.includes(ticket));
  if (held.length === 0) return [];
  const open = await broker.getPositions();
  const isHeld = ({ ticket }: Position) => held.some((one) => one.ticket === ticket);
  const left = new Map(open.map((position) => [position.ticket, position]));
  const before = held.map(({ ticket, symbol, side: type, volume }) => {
    return { ticket, symbol, type, volume, sl: left.get(ticket)?.sl ?? 0 };
  });
  const closed = new Map(held.map(({ ticket, volume }) => [ticket, volume - (left.get(ticket)?.volume ?? 0)]));
  return loosenedHedges([...open.filter((position) => !isHeld(position)), ...before], closed).map((hedge) => {
    const why = because("hedge_loosened", { ...hedge, isClosed: true });
    if (byAi()) opts.onTrouble?.({ event: "warning", symbol: hedge.symbol, why: [why] });
    return why;
  });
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
