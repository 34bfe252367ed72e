import { round } from "../../analysis/round.ts";
import { NoAnswerError } from "../../bridge/no-answer.ts";
import type { Broker } from "../../broker/broker.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import type { ContextNote, PriceMark } from "../../store/context/records.ts";

const RECHECK_AFTER_HOURS = 1;

/** Leaves out symbols without a price, and stops at a terminal that hangs: notes must be readable without prices. */
export async function currentPrices(broker: Broker, symbols: readonly string[]): Promise<PriceMark[]> {
  const marks: PriceMark[] = [];
  for (const text of symbols) {
    const symbol = await resolveSymbol(broker, text);
    try {
      const { bid, ask } = await broker.getSymbolInfo(symbol);
      if (bid > 0) marks.push({ symbol, bid, ask });
    } catch (error) {
      if (error instanceof NoAnswerError) break;
    }
  }
  return marks;
}

/** The note with its age, and the way that its prices have gone since it was written. */
export async function aged(broker: Broker, note: ContextNote) {
  const symbols = note.prices.map(({ symbol }) => symbol);
  const current = await currentPrices(broker, symbols);
  const hours = (Date.now() - Date.parse(note.updated_at)) / 3_600_000;
  return {
    ...note,
    age_hours: round(hours, 1),
    prices_since: note.prices.map(({ symbol, bid: bid_then }) => {
      const bid_now = current.find((mark) => mark.symbol === symbol)?.bid;
      if (bid_now === undefined) return { symbol, bid_then, bid_now: null };
      const moved = bid_now - bid_then;
      const moved_pct = round((moved / bid_then) * 100);
      return { symbol, bid_then, bid_now, moved: Number(moved.toPrecision(6)), moved_pct };
    }),
    ...(hours > RECHECK_AFTER_HOURS && {
      recheck: "Written a while ago: read the account, positions and prices again before relying on its status.",
    }),
  };
}
