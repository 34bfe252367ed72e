/*
 * Hands one server and one runtime to five groups of registrations in turn: bridge status,
 * account, symbols, candles and trade history; a caller needs just this one function to offer all
 * of them.
 */
import type { Runtime } from "../runtime.ts";
import { registerAccountReads } from "./read/account.ts";
import { registerBridgeStatus } from "./read/bridge-status.ts";
import { registerCandleReads } from "./read/candles.ts";
import { registerSymbolReads } from "./read/symbols.ts";
import { registerTradeHistory } from "./read/trade-history.ts";
import type { ToolServer } from "./server.ts";

/** The tools that read an account through its terminal, and change nothing. */
export function registerReadTools(server: ToolServer, rt: Runtime): void {
  registerBridgeStatus(server, rt);
  registerAccountReads(server, rt);
  registerSymbolReads(server, rt);
  registerCandleReads(server, rt);
  registerTradeHistory(server, rt);
}
