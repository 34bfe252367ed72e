import { isRecord, recordOf } from "../../shared/is-record.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { noteQuotes, quoteKnown } from "../desks/known-prices.ts";
import type { Runtime } from "../runtime.ts";
import { watchCaller } from "../watch/seat.ts";
import { readByAi } from "./tables.ts";
import type { AnyTool } from "./tool.ts";

/** Each stands in an answer about one symbol, or in a row of a list. */
function symbolsIn(answer: unknown): string[] {
  const { rows, positions } = recordOf(answer);
  return [answer, rows, positions]
    .flat()
    .flatMap((one) => (isRecord(one) && typeof one.symbol === "string" ? one.symbol : []));
}

/** Notes the prices that an AI has just read. A watch's also knows those at which its round began. */
export async function notePricesRead(
  { does, live }: AnyTool,
  answer: unknown,
  { broker }: TradingAccount,
  { watches }: Runtime,
): Promise<void> {
  if (does !== "reads" || !readByAi()) return;
  const { symbols = [] } = watches.get(watchCaller() ?? 0)?.config ?? {};
  const read = live ? symbolsIn(answer) : [];
  await noteQuotes(broker, [...read, ...symbols.filter((symbol) => !quoteKnown(symbol))]);
}
