/*
 * Builds a whole chain for tests: a trade guard, over a broker, over a bridge server on the
 * loopback address, to which a simulated terminal connects. The bridge has to listen first because
 * the terminal needs its port, and the guard is made once the account is connected. The caller
 * gets the parts and has to call stop.
 */
import { once } from "node:events";
import { accountKey } from "../core/accounts/key.ts";
import { BridgeServer } from "../core/bridge/server.ts";
import { Mt5BridgeBroker } from "../core/broker/mt5-bridge-broker.ts";
import { TradeGuard } from "../core/risk/guard.ts";
import { riskLimitsSchema } from "../core/risk/limits.ts";
import { PAPER_RULES } from "../core/risk/paper-account.ts";
import { AuditLog } from "../core/store/audit.ts";
import type { RiskLimits } from "../shared/risk.ts";
import { startTerminal, type TerminalOptions } from "../sim/terminal/terminal.ts";

/** A guard in LIVE on a simulated terminal, over the real bridge. */
export async function guardedTerminal(
  limits: Partial<RiskLimits> = {},
  options: Partial<TerminalOptions> = {},
  auditFile = ":memory:",
) {
  // Port 0 lets the system choose a free one; the terminal reads it from the bridge's address.
  const bridge = new BridgeServer({ host: "127.0.0.1", port: 0, requestTimeoutMs: 5000 });
  await bridge.listen();
  const terminal = await startTerminal({ ...options, port: Number(bridge.address.split(":")[1]) });
  const key = accountKey(terminal.options.login, terminal.options.server);
  const connected = async () => {
    // The event alone doesn't tell that this account is the one that came, so the key is checked
    // again after each.
    while (!bridge.isConnected(key)) await once(bridge, "connected");
  };
  await connected();
  const audit = new AuditLog(auditFile, () => key);
  const all = riskLimitsSchema.parse({
    max_lot_per_order: 1,
    max_assistant_entries: 1000,
    allowed_symbols: ["XAUUSD"],
    ...limits,
  });
  const guard = new TradeGuard(new Mt5BridgeBroker(bridge, key), all, audit, {
    magic: terminal.options.magic,
    dryRun: false,
    account: () => (bridge.isConnected(key) ? key : undefined),
    accountKey: key,
    rules: () => PAPER_RULES,
  });
  const stop = async () => {
    await terminal.stop();
    await bridge.close();
    audit.close();
  };
  return { terminal, guard, audit, connected, stop };
}
