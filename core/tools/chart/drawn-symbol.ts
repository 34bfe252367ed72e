import { isUnknown, plainName, resolveSymbol } from "../../broker/symbol-names.ts";
import type { Runtime } from "../../runtime.ts";

/**
 * The account's own name of a symbol, for whatever is drawn on it. Where the broker calls it XAUUSD.m since, what was
 * drawn on XAUUSD goes along, and back again.
 */
export async function drawnSymbol(rt: Runtime, text: string): Promise<string> {
  const { broker } = rt.account();
  const symbol = await resolveSymbol(broker, text);
  const plain = await plainName(broker, symbol);
  // Without its terminal, XAUUSD is the symbol on which something is drawn that was called so.
  if (plain === undefined) return rt.drawings.namesLike(symbol).find((name) => name !== symbol) ?? symbol;
  // An open chart asks by the old name once more.
  if (await isUnknown(broker, symbol)) return symbol;
  rt.drawings.notePlainName(symbol, plain);
  for (const other of rt.drawings.namesLike(plain))
    if (other !== symbol && (await isUnknown(broker, other))) rt.drawings.rename(other, symbol);
  return symbol;
}
