import type { MarginFigures } from "../../core/analysis/margin-state.ts";
import { sum } from "../../core/analysis/sum.ts";
import type { AccountView } from "../../shared/status.ts";
import { hasBroker, toUsdAmount } from "../account/account.ts";
import { liveSummary } from "../account/live-equity.ts";
import type { AccountFigures } from "../base/app-context.ts";
import { isUnlimitedLeverage } from "../slip/figures.ts";

type Figures = MarginFigures &
  Pick<AccountFigures, "currency" | "equity" | "floating_profit" | "open_positions" | "leverage" | "usd_per_unit"> & {
    /** Null where that isn't known. */
    pending_orders: number | null;
  };

export interface AccountLine {
  account: AccountView;
  figures: Figures | undefined;
  /** When its figures were kept; none for live ones. */
  keptAt: string | undefined;
  /** None without a rate. */
  usd: { equity: number | undefined; floating: number | undefined };
  /** Why it is no part of the totals in dollars. */
  leftOut: "offline" | "no-broker" | "demo" | "no-rate" | undefined;
}

function keptFigures({ last }: AccountView): Figures | undefined {
  if (!last) return undefined;
  return {
    ...last,
    floating_profit: last.floating,
    open_positions: last.positions,
    pending_orders: last.orders,
    margin_level_pct: last.margin_level ?? 0,
  };
}

/** An account by its live summary; without one, by the figures that were last kept of it. */
export function accountLine(
  account: AccountView,
  summary: (Figures & Partial<Pick<AccountFigures, "broker_connected">>) | undefined,
): AccountLine {
  const live = liveSummary(account, summary);
  const figures = live ?? keptFigures(account);
  const inUsd = (of: "equity" | "floating_profit") =>
    figures && toUsdAmount(figures[of], figures.currency, figures.usd_per_unit);
  const usd = { equity: inUsd("equity"), floating: inUsd("floating_profit") };
  const uncounted = account.demo ? "demo" : usd.equity === undefined ? "no-rate" : undefined;
  const leftOut = hasBroker(account) ? uncounted : account.online ? "no-broker" : "offline";
  return { account, figures, keptAt: live ? undefined : account.last?.at, usd, leftOut };
}

export function accountTotals(lines: readonly AccountLine[]) {
  const counted = lines.filter(({ leftOut }) => !leftOut);
  // Without its broker, a terminal tells what was so when it lost that.
  const online = lines.flatMap(({ account, figures }) => (hasBroker(account) && figures ? [{ account, figures }] : []));
  const usdTotal = (of: "equity" | "floating") =>
    counted.length > 0 ? sum(counted, ({ usd }) => usd[of] ?? 0) : undefined;
  return {
    counted,
    equity: usdTotal("equity"),
    floating: usdTotal("floating"),
    positions: online.length > 0 ? sum(online, ({ figures }) => figures.open_positions) : undefined,
    holders: online.filter(({ figures }) => figures.open_positions > 0).length,
    /** Known to have been open on the others when they were last connected. */
    positionsAway: sum(lines, ({ account, figures }) => (hasBroker(account) ? 0 : (figures?.open_positions ?? 0))),
    lowestMargin: online
      .filter(({ figures }) => figures.margin_level_pct && !isUnlimitedLeverage(figures.leverage))
      .sort((a, b) => (a.figures.margin_level_pct ?? 0) - (b.figures.margin_level_pct ?? 0))
      .at(0),
  };
}
