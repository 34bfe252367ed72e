import { errorText } from "../../shared/error-text.ts";
import { because, Refusal, reasonsOf, refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import type { Position } from "../bridge/records.ts";
import { pricesSince } from "../broker/prices-since.ts";
import { inNameOf, PROGRAM } from "../call/call.ts";
import { type AutoRule, wantedStop } from "./auto-stops.ts";
import { stopProblems } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { guardPersistence } from "./persistence.ts";
import { fixed } from "./volume.ts";

/** The program may have been closed for some days. */
const MOST_MINUTES = 10_000;

/**
 * For positions that were to have this rule from their opening on, and have it only now. The expert goes by the price of
 * now, and leaves the stop where that has been far enough and has turned. It goes where the rule would have put it, and its
 * user is told, also where the price is past that by now.
 */
export async function moveOverdueStops(guard: TradeGuard, tickets: readonly number[], rule: AutoRule): Promise<void> {
  if (tickets.length === 0 || guard.mode !== "LIVE") return;
  const { broker, opts } = guard;
  const persist = guardPersistence(guard);
  // It does what the expert would have done, so nobody has taken the position over.
  const move = async ({ ticket, symbol, type, sl }: Position, to: number): Promise<Reason> => {
    const request = { action: "modify", ticket, sl: to } as const;
    const send = async () => {
      const info = await broker.getSymbolInfo(symbol);
      const problems = stopProblems(type, type === "BUY" ? info.bid : info.ask, to, undefined, info, true);
      if (problems.length > 0) throw new Refusal(problems);
      if (guard.mode === "DRY_RUN") throw refuse("simulation_began");
      await broker.trade(request, false);
    };
    try {
      await persist(send, { twice: true });
    } catch (error) {
      return because("auto_stop_missed", { ticket, sl, to, why: reasonsOf(error) });
    }
    const row = { action: "set_levels", symbol, request, account: opts.accountKey };
    inNameOf(PROGRAM, () => guard.auditSafe("executed", row));
    return because("auto_stop_made_up", { ticket, to });
  };
  try {
    const listed = await persist(() => broker.getPositions());
    for (const position of listed.filter(({ ticket }) => tickets.includes(ticket))) {
      const to = await persist(() => overdueStop(guard, position, rule));
      const reason = to && (await move(position, to));
      if (reason) opts.onTrouble?.({ event: "warning", symbol: position.symbol, why: [reason] });
    }
  } catch (error) {
    opts.log?.("whether an automatic stop was set too late can't be told:", errorText(error));
  }
}

/** Where the rule would have put the stop by now, if the price of now doesn't bring it there any more. */
async function overdueStop(guard: TradeGuard, position: Position, rule: AutoRule): Promise<number | undefined> {
  const { symbol, type, time, sl, price_current: now } = position;
  const { be_trigger = 0, be_offset = 0, trail = 0 } = rule;
  const candles = (await pricesSince(guard, symbol, time, MOST_MINUTES)) ?? [];
  // One that had begun before also tells the prices of before.
  const since = candles.filter((candle) => candle.time > time);
  const { bid, ask, digits, point } = await guard.broker.getSymbolInfo(symbol);
  // The candles tell the bids, and a sell's rule goes by the ask: with the widest spread it surely was as low as that.
  const spread = Math.max(ask - bid, ...candles.map((candle) => candle.spread * point));
  const best =
    type === "BUY"
      ? Math.max(now, ...since.map(({ high }) => high))
      : Math.min(now, ...since.map(({ low }) => low + spread));
  const wanted = (price: number) => wantedStop({ be_trigger, be_offset, trail }, position, price, sl);
  const to = wanted(best);
  if (to === undefined || Math.abs(to - (wanted(now) ?? sl)) <= NOISE) return undefined;
  return fixed(to, digits);
}
