import type { RiskCheck, TeamPlan } from "../../shared/team.ts";
import { moneyPerPrice } from "../analysis/money-per-price.ts";
import type { CalendarEvent, Position, SymbolInfo } from "../bridge/records.ts";
import { symbolCurrencies } from "../risk/news.ts";
import type { RiskBudget } from "../risk/status.ts";
import { fitLegs, fixed, floorToStep, splitLot, stepDecimals } from "../risk/volume.ts";
import { ct, figure } from "../text/ct.ts";
import type { RiskFigures } from "./moves/risk.ts";
import { entryPrice, inRange, TINY } from "./plan.ts";

export type News = CalendarEvent & { minutes: number };

interface RiskFacts {
  info: SymbolInfo;
  budget: RiskBudget;
  positions: readonly Position[];
  /** Of the account's currency; none when it can't be converted. */
  unitsPerUsd: number | undefined;
  /** The major releases in the life of the plan; none when the calendar can't be read. */
  news: readonly News[] | undefined;
}

const check =
  (isHard: boolean) =>
  (id: string, label: string, ok: boolean, value: string): RiskCheck => ({ id, label, ok, value, hard: isHard });
const hard = check(true);
const soft = check(false);

/** The end of the entry range that is farthest from the stop. */
const worstEntry = ({ side, entry_from, entry_to }: TeamPlan) => (side === "BUY" ? entry_to : entry_from);

/** The lot that a plan's risk buys within the user's limits, and what the risk role must know to decide. */
export function riskFigures(plan: TeamPlan, facts: RiskFacts): RiskFigures {
  const size = sizeOf(plan, facts);
  const checks = [
    ...limitChecks(facts.budget, size.targets),
    lotCheck(plan, size, facts),
    ...planChecks(plan, size.targets, facts.info),
    ...marketChecks(plan, facts),
  ];
  const { volume_min, volume_step } = facts.info;
  const sizes = { min_lot: volume_min, lot_step: volume_step, max_leg: facts.budget.max_lot_per_order };
  return { checks, lot: size.lot, targets: size.targets, ...sizes };
}

/** `lot` is 0 when the risk can't pay for the smallest lot on every target. */
function sizeOf(plan: TeamPlan, { info, budget, unitsPerUsd }: RiskFacts) {
  const { volume_min, volume_max, volume_step } = info;
  const lossPerLot = moneyPerPrice(info) * Math.abs(worstEntry(plan) - plan.sl);
  const caps = [budget.max_risk_per_trade_usd, budget.daily_loss.left_usd].flatMap((usd) =>
    usd === null || !unitsPerUsd ? [] : usd * unitsPerUsd,
  );
  const money = Math.min((budget.account.equity * plan.risk_percent) / 100, ...caps);
  const wanted = lossPerLot > 0 ? floorToStep(money / lossPerLot, volume_step) : 0;
  const paidFor = Math.floor(Math.min(wanted, volume_max) / volume_min + TINY);
  const targets = paidFor >= 1 ? Math.min(paidFor, plan.tps.length) : plan.tps.length;
  const lot = fitLegs(Math.min(wanted, volume_max), targets, volume_step, budget.max_lot_per_order);
  return { lossPerLot, wanted, targets, lot: lot >= volume_min * targets - TINY ? lot : 0 };
}

function limitChecks(budget: RiskBudget, n: number): RiskCheck[] {
  const { ai_paused, entries, orders_per_hour: hourly, trading_hours_wib: hours } = budget;
  const { left_usd, limit_usd } = budget.daily_loss;
  const needed = (left: number | null) =>
    left === null ? ct("tanpa batas") : ct("{left} tersisa, butuh {n}", { left, n });
  let loss = ct("tanpa batas");
  if (limit_usd !== null) {
    loss =
      left_usd === null
        ? ct("tidak bisa dihitung")
        : ct("{left} USD dari {limit}", { left: figure(left_usd, 2), limit: figure(limit_usd, 2) });
  }
  return [
    hard("paused", ct("Jeda AI"), !ai_paused, ct(ai_paused ? "trading oleh AI sedang dijeda" : "tidak dijeda")),
    hard("daily_loss", ct("Sisa rugi harian"), left_usd === null || left_usd > 0, loss),
    hard("entries", ct("Jatah entry"), entries.left >= n, needed(entries.left)),
    hard("orders_hour", ct("Order per jam"), hourly.left === null || hourly.left >= n, needed(hourly.left)),
    hard("hours", ct("Jam trading"), budget.inside_trading_hours, hours ? `${hours} WIB` : ct("tanpa batas jam")),
  ];
}

function lotCheck(plan: TeamPlan, size: ReturnType<typeof sizeOf>, { info, budget }: RiskFacts): RiskCheck {
  const { lot, targets: n } = size;
  const lots = (volume: number) => figure(volume, stepDecimals(info.volume_step));
  const figures = { lot, n, loss: figure(size.lossPerLot * lot, 2), currency: budget.account.currency };
  const told = (value: string) => hard("lot", ct("Ukuran lot"), lot > 0, value);
  if (lot === 0) {
    const short = {
      risk: plan.risk_percent,
      have: size.wanted && lots(size.wanted),
      n,
      need: lots(info.volume_min * n),
    };
    return told(ct("risiko {risk}% hanya cukup untuk {have} lot; {n} target butuh minimal {need}", short));
  }
  if (n === 1) return told(ct("{lot} lot, rugi di SL {loss} {currency}", figures));
  const split = splitLot(lot, n, info.volume_step).map(lots).join(" + ");
  return told(ct("{lot} lot total untuk {n} target ({split}), rugi di SL {loss} {currency}", { ...figures, split }));
}

function planChecks(plan: TeamPlan, n: number, info: SymbolInfo): RiskCheck[] {
  const checks: RiskCheck[] = [];
  const asked = plan.tps.length;
  if (n < asked) {
    const value = ct("{n} dari {asked} target dipakai (yang terdekat)", { n, asked });
    checks.push(soft("targets", ct("Jumlah target"), true, value));
  }
  const risked = Math.abs(worstEntry(plan) - plan.sl);
  const ratio = Math.abs(plan.tps[0] - worstEntry(plan)) / risked;
  const reward = risked > 0 ? `1 : ${figure(fixed(ratio, 1))}` : ct("tidak bisa dihitung");
  checks.push(soft("reward", ct("Imbal hasil target pertama"), risked > 0 && ratio >= 1 - TINY, reward));
  if (plan.order_type !== "market") return checks;
  const price = entryPrice(plan, info);
  const inside = inRange(plan, price);
  const where = inside
    ? ct("{price} di dalam rentang", { price })
    : ct("{price} di luar {from} sampai {to}", { price, from: plan.entry_from, to: plan.entry_to });
  return [...checks, soft("price", ct("Harga terhadap rentang entry"), inside, where)];
}

function marketChecks({ side }: TeamPlan, { info, positions, news }: RiskFacts): RiskCheck[] {
  const none = ct("tidak ada");
  const same = positions.filter(({ symbol }) => symbol === info.symbol);
  const list = same.map(({ type, volume }) => `${type} ${figure(volume)}`).join(", ");
  const currencies = symbolCurrencies(info);
  const related = positions
    .filter(({ symbol }) => symbol !== info.symbol && currencies.some((code) => symbol.toUpperCase().includes(code)))
    .map(({ symbol, type, volume }) => `${symbol} ${type} ${figure(volume)}`);
  const next = news?.[0];
  const ahead =
    next && ct("{currency} {event}, {n} menit lagi", { currency: next.currency, event: next.event, n: next.minutes });
  return [
    soft(
      "same_symbol",
      ct("Posisi lain di simbol ini"),
      same.every(({ type }) => type === side),
      list ? ct("{n} posisi ({list})", { n: same.length, list }) : none,
    ),
    soft("correlation", ct("Posisi di mata uang yang sama"), related.length === 0, related.join(", ") || none),
    soft("news", ct("Berita besar selama rencana"), !next, ahead ?? (news ? none : ct("kalender tidak tersedia"))),
  ];
}
