import { refusedFor } from "../../shared/refusals/refusals.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "./broker.ts";
import { lineBroke } from "./line.ts";

/** None where the terminal can't tell them, as of a symbol that is gone. Throws when the line fails. */
export const infoIfAny = (broker: Broker, symbol: string): Promise<SymbolInfo | undefined> =>
  broker.getSymbolInfo(symbol).catch(async (error) => {
    if (await lineBroke(broker, error)) throw error;
    return undefined;
  });

/**
 * The facts of every symbol that is open, and of `extra`; one after another, so that an order can come between. An open
 * symbol may have no price, as after the terminal's start on a holiday: it is left out, and the others are told.
 */
export async function infosFor(
  broker: Broker,
  open: readonly { symbol: string }[],
  extra?: string,
): Promise<Map<string, SymbolInfo>> {
  const symbols = new Set(open.map(({ symbol }) => symbol));
  if (extra !== undefined) symbols.add(extra);
  const infos = new Map<string, SymbolInfo>();
  for (const symbol of symbols) {
    const info = await broker.getSymbolInfo(symbol).catch((error) => {
      if (symbol === extra || !refusedFor(error, "symbol_without_price")) throw error;
    });
    if (info) infos.set(symbol, info);
  }
  return infos;
}
