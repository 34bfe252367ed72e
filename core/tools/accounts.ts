import { problemOf } from "../../shared/result.ts";
import { accountLabel, type KnownAccount } from "../accounts/book.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { round } from "../analysis/round.ts";
import { toUsd } from "../broker/usd-rates.ts";
import type { Runtime } from "../runtime.ts";
import { defineTool } from "./tool.ts";
import { turnedAway } from "./turned-away.ts";

/** One account as callers see it: live while its terminal is connected, else its last known figures. */
async function describeAccount(rt: Runtime, known: KnownAccount, trading: TradingAccount | undefined) {
  const online = rt.bridge.isConnected(known.key);
  const base = {
    account: known.key,
    alias: known.alias,
    label: accountLabel(known),
    login: known.login,
    server: known.server,
    active: rt.active === known.key,
    online,
    healthy: rt.bridge.isHealthy(known.key),
    demo: known.demo,
    mode: rt.mode,
    last_seen: known.last_seen,
  };
  if (online && trading) {
    try {
      const [account, limits, positions, orders] = await Promise.all([
        trading.broker.getAccount(),
        trading.broker.getTradeLimits(),
        trading.broker.getPositions(),
        trading.broker.getPendingOrders(),
      ]);
      const allowed = {
        trading_allowed: limits.allow_trading && account.trade_allowed,
        can_trade_now: limits.can_trade_now,
        blocked_by: limits.blocked_by || null,
      };
      // What a terminal without its broker lists may be too little.
      if (account.broker_connected === false) {
        return { ...base, ...lastFigures(rt.book.get(known.key) ?? known), ...allowed };
      }
      const equityUsd = toUsd(account.equity, account.currency);
      return {
        ...base,
        name: account.name,
        currency: account.currency,
        leverage: account.leverage,
        balance: round(account.balance),
        equity: round(account.equity),
        floating_profit: round(account.profit),
        margin_level_pct: account.margin_level ? round(account.margin_level) : null,
        open_positions: positions.length,
        pending_orders: orders.length,
        equity_usd: equityUsd === undefined ? null : round(equityUsd),
        ...allowed,
      };
    } catch (error) {
      return { ...base, ...problemOf(error) };
    }
  }
  return { ...base, ...lastFigures(known) };
}

function lastFigures({ last }: KnownAccount) {
  return (
    last && {
      name: last.name,
      currency: last.currency,
      leverage: last.leverage,
      balance: round(last.balance),
      equity: round(last.equity),
      floating_profit: round(last.floating),
      margin_level_pct: last.margin_level,
      open_positions: last.positions,
      pending_orders: last.orders,
      as_of: last.at,
    }
  );
}

export const accountTools = [
  defineTool({
    name: "list_accounts",
    title: "MT5 accounts",
    description:
      "Every MT5 account this app knows: alias, login, server, whether its EA is connected, which one is active (used when a tool gets no account), DRY_RUN / LIVE mode, whether trading is allowed, balance and equity. Call this first when the user has more than one account or names one.",
    does: "reads",
    accounts: "none",
    unasked: "always",
    essential: true,
    run: async (_, rt) => ({
      active: rt.active ?? null,
      connected: rt.online().length,
      max_accounts: rt.bridge.maxAccounts,
      mode: rt.mode,
      note: 'Pass "account" (alias, login or server:login) to any tool to work on another account; read tools also take "all".',
      accounts: await Promise.all(
        rt.book.list().map((known) => describeAccount(rt, known, rt.accounts.get(known.key))),
      ),
      ...turnedAway(rt),
    }),
  }),
];
