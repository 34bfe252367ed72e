import { errorText } from "../../shared/error-text.ts";
import { because, reasonsOf } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import type { Position } from "../bridge/records.ts";
import { pricesSince } from "../broker/prices-since.ts";
import { inNameOf, PROGRAM } from "../call/call.ts";
import { type AutoRule, wantedStop } from "./auto-stops.ts";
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
  const persist = guardPersistence(guard);
  const move = async ({ ticket, sl }: Position, to: number): Promise<Reason | undefined> => {
    const send = async () => guard.confirm((await guard.previewModify(ticket, to)).confirm_token);
    try {
      const { executed } = await inNameOf(PROGRAM, () => persist(send, { twice: true }));
      return executed ? because("auto_stop_made_up", { ticket, to }) : undefined;
    } catch (error) {
      return because("auto_stop_missed", { ticket, sl, to, why: reasonsOf(error) });
    }
  };
  try {
    const listed = await persist(() => guard.broker.getPositions());
    for (const position of listed.filter(({ ticket }) => tickets.includes(ticket))) {
      const to = await persist(() => overdueStop(guard, position, rule));
      const reason = to && (await move(position, to));
      if (reason) guard.opts.onTrouble?.({ event: "warning", symbol: position.symbol, why: [reason] });
    }
  } catch (error) {
    guard.opts.log?.("whether an automatic stop was set too late can't be told:", errorText(error));
  }
}

/** Where the rule would have put the stop by now, if the price of now doesn't bring it there any more. */
async function overdueStop(guard: TradeGuard, position: Position, rule: AutoRule): Promise<number | undefined> {
  const { symbol, type, time, sl, price_current: now } = position;
  const { be_trigger = 0, be_offset = 0, trail = 0 } = rule;
  const candles = await pricesSince(guard, symbol, time, MOST_MINUTES);
  // One that had begun before also tells the prices of before.
  const since = candles?.filter((candle) => candle.time > time) ?? [];
  const { bid, ask, digits } = await guard.broker.getSymbolInfo(symbol);
  // The candles tell the bids, and a sell's rule goes by the ask.
  const best =
    type === "BUY"
      ? Math.max(now, ...since.map(({ high }) => high))
      : Math.min(now, ...since.map(({ low }) => low + ask - bid));
  const wanted = (price: number) => wantedStop({ be_trigger, be_offset, trail }, position, price, sl);
  const to = wanted(best);
  if (to === undefined || Math.abs(to - (wanted(now) ?? sl)) <= NOISE) return undefined;
  return fixed(to, digits);
}
