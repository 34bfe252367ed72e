import type { AskedSize } from "../../shared/asked-size.ts";
import { because, isFor, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskCheck, TeamPlan } from "../../shared/team.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { moneyPerPriceAt } from "../analysis/money-per-price.ts";
import { NOISE } from "../analysis/round.ts";
import type { CalendarEvent, Position, SymbolInfo } from "../bridge/records.ts";
import { symbolCurrencies } from "../risk/news.ts";
import { MOST_PERCENT } from "../risk/share-lost.ts";
import type { RiskBudget } from "../risk/status.ts";
import { fitLegs, fixed, floorToStep, splitLot, stepDecimals } from "../risk/volume.ts";
import type { RiskFigures } from "./moves/risk.ts";
import { entryPrice, inRange } from "./plan.ts";

export type News = CalendarEvent & { minutes: number };

interface RiskFacts {
  info: SymbolInfo;
  /** The symbols on which the limits let orders through, as the broker names them. */
  allowed: readonly string[];
  budget: RiskBudget;
  /** What the case's request says of the size. */
  asked?: AskedSize;
  /**
   * Of the day's loss limit, in USD, once the stops of all that is open or waits are hit, and the `part` of it that the plan may
   * lose at its own stop beside its commission; none without a limit.
   */
  atStops: { left: number; part: number } | undefined;
  positions: readonly Position[];
  /** Of the account's currency; none when it can't be converted. */
  unitsPerUsd: number | undefined;
  /** The major releases in the life of the plan; none when the calendar can't be read. */
  news: readonly News[] | undefined;
  /** Why the gate lets no new order through now, as far as that is the user's pause around news. */
  newsPause: readonly Reason[];
}

const check =
  (isHard: boolean) =>
  (id: string, ok: boolean, ...found: Reason[]): RiskCheck => {
    return { id, ok, hard: isHard, value: found.map(toAi).join("; "), why: found };
  };
const hard = check(true);
const soft = check(false);

/** The end of the entry range that is farthest from the stop. */
export const worstEntry = ({ side, entry_from, entry_to }: TeamPlan) => (side === "BUY" ? entry_to : entry_from);

/** The lot that a plan's risk buys within the user's limits, and what the risk role must know to decide. */
export function riskFigures(plan: TeamPlan, facts: RiskFacts): RiskFigures {
  const size = sizeOf(plan, facts);
  const { asked } = facts;
  const asked_lot = asked && mostAsked(plan, asked, facts);
  const most_lot = sizeOf({ ...plan, risk_percent: MOST_PERCENT }, facts).wanted;
  const checks = [
    ...limitChecks(facts, size.targets),
    lotCheck(plan, size, facts),
    ...(asked && asked_lot !== undefined && size.lot > asked_lot + NOISE
      ? [askedCheck(plan, asked, { lot: size.lot, asked_lot })]
      : []),
    ...(size.lot > most_lot + NOISE ? [shareCheck(size, facts)] : []),
    ...planChecks(plan, size.targets, facts.info),
    ...marketChecks(plan, facts),
  ];
  const { volume_min, volume_step } = facts.info;
  const sizes = { min_lot: volume_min, lot_step: volume_step, max_leg: facts.budget.max_lot_per_order };
  return { checks, lot: size.lot, targets: size.targets, tighter: size.tighter, asked_lot, most_lot, ...sizes };
}

/** The largest lot that is surely within what the request says: none where it can't be told. */
function mostAsked(plan: TeamPlan, { percent, lot = Infinity, isVague }: AskedSize, facts: RiskFacts): number {
  if (isVague) return 0;
  return percent === undefined ? lot : Math.min(lot, sizeOf({ ...plan, risk_percent: percent }, facts).wanted);
}

function askedCheck(
  { risk_percent: risk }: TeamPlan,
  { percent, lot: named, money, isVague }: AskedSize,
  { lot, asked_lot }: { lot: number; asked_lot: number },
): RiskCheck {
  if (isVague || money) return soft("asked_risk", false, because("check_asked_vague", { lot }));
  return percent === undefined || named === asked_lot
    ? soft("asked_risk", false, because("check_asked_lot", { lot, asked: asked_lot }))
    : soft("asked_risk", false, because("check_asked_risk", { risk, asked: percent, lot: asked_lot }));
}

/** Without `unitsPerUsd`, the user's limits in US dollars are left to the gate. */
type SizeFacts = Pick<RiskFacts, "info" | "budget"> & Partial<Pick<RiskFacts, "atStops" | "unitsPerUsd">>;

/** `lot` is 0 when the risk can't pay for the smallest lot on every target; `planned` knows none of the user's limits. */
export function sizeOf(plan: TeamPlan, facts: SizeFacts) {
  const { info, budget, unitsPerUsd, atStops } = facts;
  const { volume_min, volume_max, volume_step } = info;
  const perPrice = moneyPerPriceAt(plan.sl, info, budget.account.currency);
  const lossPerLot = perPrice * lostDistance(Math.abs(worstEntry(plan) - plan.sl), info);
  const lotsFor = (money: number) => (lossPerLot > 0 ? floorToStep(money / lossPerLot, volume_step) : 0);
  let money = (budget.account.equity * plan.risk_percent) / 100;
  const planned = lotsFor(money);
  let tighter: RiskFigures["tighter"];
  const caps = { trade: budget.max_risk_per_trade_usd, day: dayLeft(facts) };
  for (const limit of ["trade", "day"] as const) {
    const usd = caps[limit];
    if (usd === null || !unitsPerUsd) continue;
    const most = usd * unitsPerUsd * (limit === "day" ? (atStops?.part ?? 1) : 1);
    if (most >= money) continue;
    money = most;
    tighter = { limit, usd };
  }
  const wanted = lotsFor(money);
  const paidFor = Math.floor(Math.min(wanted, volume_max) / volume_min + NOISE);
  const targets = paidFor >= 1 ? Math.min(paidFor, plan.tps.length) : plan.tps.length;
  const lot = fitLegs(Math.min(wanted, volume_max), targets, volume_step, budget.max_lot_per_order);
  return { lossPerLot, planned, wanted, targets, tighter, lot: lot >= volume_min * targets - NOISE ? lot : 0 };
}

/** What may still be lost today: the stops of what is open may take a part of it. */
function dayLeft({ budget, atStops }: SizeFacts): number | null {
  const { left_usd: left } = budget.daily_loss;
  return left === null ? null : Math.min(left, atStops?.left ?? left);
}

function limitChecks(facts: RiskFacts, n: number): RiskCheck[] {
  const { info, budget, allowed } = facts;
  const { ai_paused, entries, orders_per_hour: hourly, trading_hours_wib: hours } = budget;
  const clock = budget.inside_trading_hours ? "check_hours" : "check_outside_hours";
  const { left_usd: now, limit_usd: limit } = budget.daily_loss;
  const left = dayLeft(facts);
  const room = (left: number | null) =>
    left === null ? because("check_unlimited") : because("check_room_left", { left, n });
  const told = { left: left ?? 0, limit: limit ?? 0 };
  const found = left === now ? because("check_loss_left", told) : because("check_loss_left_at_stops", told);
  const loss = left === null ? because("check_untold") : found;
  return [
    hard("paused", !ai_paused, because(ai_paused ? "check_paused" : "check_not_paused")),
    hard("daily_loss", left === null || left > 0, limit === null ? because("check_unlimited") : loss),
    hard("entries", entries.left >= n, room(entries.left)),
    hard("orders_hour", hourly.left === null || hourly.left >= n, room(hourly.left)),
    hard("hours", budget.inside_trading_hours, hours ? because(clock, { hours }) : because("check_unlimited")),
    ...(allowed.includes(info.symbol) ? [] : [hard("symbols", false, because("check_symbols", { allowed }))]),
  ];
}

function lotCheck(plan: TeamPlan, size: ReturnType<typeof sizeOf>, { info, budget }: RiskFacts): RiskCheck {
  const { lot, targets: n, wanted: buys, tighter } = size;
  if (lot === 0) {
    const { volume_min: least, volume_step } = info;
    const { max_lot_per_order: most } = budget;
    if (most < least) return hard("lot", false, because("lot_limit_below_least", { most, least }));
    const need = fixed(least * n, stepDecimals(volume_step));
    if (tighter?.limit === "day") {
      const code = tighter.usd === budget.daily_loss.left_usd ? "check_lot_day" : "check_lot_day_at_stops";
      return hard("lot", false, because(code, { left: tighter.usd, n, need }));
    }
    if (tighter) return hard("lot", false, because("check_lot_cap", { most: tighter.usd, n, need }));
    return hard("lot", false, because("check_lot_short", { risk: plan.risk_percent, buys, n, need }));
  }
  const told = { lot, loss: fixed(size.lossPerLot * lot, 2), currency: budget.account.currency };
  const found =
    n === 1
      ? because("check_lot", told)
      : because("check_lot_split", { ...told, split: splitLot(lot, n, info.volume_step) });
  return hard("lot", true, found, ...heldDown(size, { info, budget }));
}

/** The user's limit that keeps the lot below what the plan's risk would buy. */
function heldDown(
  { lot, wanted, planned, tighter }: ReturnType<typeof sizeOf>,
  { info, budget }: Pick<RiskFacts, "info" | "budget">,
): Reason[] {
  if (lot < Math.min(wanted, info.volume_max) - NOISE) {
    return [because("check_lot_held_by_lots", { most: budget.max_lot_per_order, planned })];
  }
  if (!tighter || wanted > planned - NOISE) return [];
  const code = tighter.limit === "trade" ? "check_lot_held_by_risk" : "check_lot_held_by_day";
  return [because(code, { most: tighter.usd, planned })];
}

/** The analyst may have taken an amount of money for a percent. */
function shareCheck({ lossPerLot, lot }: ReturnType<typeof sizeOf>, { budget }: RiskFacts): RiskCheck {
  const percent = fixed(((lossPerLot * lot) / budget.account.equity) * 100, 1);
  return soft("equity_share", false, because("check_equity_share", { percent, most: MOST_PERCENT }));
}

function planChecks(plan: TeamPlan, n: number, info: SymbolInfo): RiskCheck[] {
  const checks: RiskCheck[] = [];
  const asked = plan.tps.length;
  if (n < asked) checks.push(soft("targets", true, because("check_targets", { n, asked })));
  const risked = Math.abs(worstEntry(plan) - plan.sl);
  const ratio = Math.abs(plan.tps[0] - worstEntry(plan)) / risked;
  const reward = risked > 0 ? because("check_reward", { ratio: fixed(ratio, 1) }) : because("check_untold");
  checks.push(soft("reward", risked > 0 && ratio >= 1 - NOISE, reward));
  if (plan.order_type !== "market") return checks;
  const price = entryPrice(plan, info);
  const inside = inRange(plan, price);
  const where = inside
    ? because("check_price_inside", { price })
    : because("check_price_outside", { price, low: plan.entry_from, high: plan.entry_to });
  return [...checks, soft("price", inside, where)];
}

const held = (positions: readonly Position[], named: boolean): Reason =>
  positions.length === 0
    ? because("check_none")
    : because("check_positions", {
        list: positions.map(({ symbol, type, volume }) => ({ ...(named && { symbol }), type, volume })),
      });

function newsCheck({ news, newsPause, budget }: RiskFacts): RiskCheck {
  const ahead = (news ?? [])
    .slice(0, 1)
    .map(({ currency, event, minutes }) => because("check_news", { currency, event, minutes }));
  // The pause before a release names it already.
  const found = isFor(newsPause, "news_ahead") ? newsPause : [...newsPause, ...ahead];
  if (found.length > 0) return soft("news", false, ...found);
  if (news) return soft("news", true, because("check_none"));
  const pause = budget.news_block_minutes;
  if (pause === null) return soft("news", true, because("check_no_calendar"));
  return soft("news", false, because("check_news_unkept", { pause }));
}

function marketChecks({ side }: TeamPlan, facts: RiskFacts): RiskCheck[] {
  const { info, positions } = facts;
  const same = positions.filter(({ symbol }) => symbol === info.symbol);
  const currencies = symbolCurrencies(info);
  const related = positions.filter(
    ({ symbol }) => symbol !== info.symbol && currencies.some((code) => symbol.toUpperCase().includes(code)),
  );
  return [
    soft(
      "same_symbol",
      same.every(({ type }) => type === side),
      held(same, false),
    ),
    soft("correlation", related.length === 0, held(related, true)),
    newsCheck(facts),
  ];
}
