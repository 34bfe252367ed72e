import { isRecord, recordOf } from "../../shared/is-record.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { theCall } from "../call/call.ts";
import { noteQuotes, quoteKnown } from "../desks/known-prices.ts";
import type { Runtime } from "../runtime.ts";
import { watchCaller } from "../watch/seat.ts";
import type { AnyTool } from "./tool.ts";

/** The reads of a desk's AI that tell at what the market stands now. */
const TELL_PRICES: ReadonlySet<string> = new Set([
  "get_symbol_info",
  "get_quotes",
  "get_candles",
  "get_indicators",
  "find_entry_zones",
  "get_technicals_rating",
  "get_positions",
]);

/** Each stands in an answer about one symbol, or in a row of a list. */
function symbolsIn(answer: unknown): string[] {
  const { rows, positions } = recordOf(answer);
  return [answer, rows, positions]
    .flat()
    .flatMap((one) => (isRecord(one) && typeof one.symbol === "string" ? one.symbol : []));
}

/** Notes the prices that a desk's AI has just read. A watch's also knows those at which its round began. */
export async function notePricesRead(
  { name, does }: AnyTool,
  answer: unknown,
  { broker }: TradingAccount,
  { watches }: Runtime,
): Promise<void> {
  if (theCall().by.kind !== "seat" || does !== "reads") return;
  const { symbols = [] } = watches.get(watchCaller() ?? 0)?.config ?? {};
  const read = TELL_PRICES.has(name) ? symbolsIn(answer) : [];
  await noteQuotes(broker, [...read, ...symbols.filter((symbol) => !quoteKnown(symbol))]);
}
