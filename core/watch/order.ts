import { toUser } from "../../shared/refusals/refusals.ts";
import {
  type FindingSize,
  orderName,
  type TicketLevels,
  type Watch,
  type WatchFinding,
  wordsTo,
} from "../../shared/watch.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { moneyPerPriceAt } from "../analysis/money-per-price.ts";
import { NOISE, round } from "../analysis/round.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { leftByAi, sizeAsked, whyLeft } from "../desks/own-words.ts";
import { voidPassed } from "../desks/void-level.ts";
import { lots, priceText, sentences } from "../report/page/format.ts";
import type { NewOrder } from "../risk/previews/new-order.ts";
import { fixed } from "../risk/volume.ts";
import { worstForRisk } from "../risk/worst-for-risk.ts";
import { ct } from "../text/ct.ts";
import type { Ending, Job } from "./job.ts";
import { fillPrice, findingProblem, priceLeft, worstPrice } from "./prices.ts";
import { maybeLarger, muchMoreRisk, sizeLot, sizeNote } from "./size.ts";

/** The comment by which a finding's order is found again, and recognised in MT5. */
export const orderComment = ({ watch_id, id }: WatchFinding) => `pantau#${watch_id}:${id}`;

export const orderText = (finding: WatchFinding, lot: number) =>
  `${orderName(finding)} ${lots(lot)} lot ${finding.symbol}`;

/** How a waiting order stands, by its levels of now. */
export function placedText(what: string, manual: boolean, levels: Omit<TicketLevels, "tp">): string {
  const { filled, price, sl, part, waits } = levels;
  const facts = { what, price: priceText(price), sl: priceText(sl) };
  const inPart = part !== undefined && { ...facts, part: lots(part) };
  if (inPart && waits !== undefined)
    return ct("{what} baru terisi {part} lot di {price}; {rest} lot masih menunggu.", { ...inPart, rest: lots(waits) });
  if (inPart) return ct("{what} terisi {part} lot di {price}.", inPart);
  if (filled) return ct("{what} terisi di {price}.", facts);
  if (manual) return ct("{what} terpasang di {price} tanpa SL dan TP (keluar manual).", facts);
  return ct(sl === 0 ? "{what} terpasang di {price} tanpa SL." : "{what} terpasang di {price}, SL {sl}.", facts);
}

export interface SizedOrder {
  order: NewOrder;
  /** None for an order without a stop. */
  size: FindingSize | null;
  /** Why its lot was cut, or nothing. */
  cutNote: string;
  /** Why no watch sends it by itself, or nothing. */
  asksFirst: string;
  serverTime: number;
}

export const voidEnding = (level: number): Ending => ({
  status: "skipped",
  text: ct("Harga sudah melewati batas batal peluang ini ({level}).", { level: priceText(level) }),
});

export const stopEnding = (sl: number): Ending => ({
  status: "skipped",
  text: ct("Harga sudah menyentuh SL peluang ini ({sl}).", { sl: priceText(sl) }),
});

/** How a finding ends whose order no longer fits the price of now. */
export function leftByPrice(
  finding: WatchFinding,
  quote: Pick<SymbolInfo, "bid" | "ask">,
  byUser = false,
): Ending | undefined {
  const level = voidPassed(finding, quote);
  if (level !== undefined) return voidEnding(level);
  const price = fillPrice(finding, quote);
  // Its user is told on the slip.
  const problem = findingProblem(finding, price) ?? (byUser ? undefined : priceLeft(finding, price));
  if (!problem) return undefined;
  const why = toUser(problem);
  const text = ct("Harga sudah bergerak sejak AI melihatnya, order tidak lagi sesuai: {why}", { why });
  return { status: "skipped", text };
}

/** Up to which price a market order may enter. `byRisk`: where its lots begin to lose more than was to be risked. */
function latest(finding: WatchFinding, byRisk?: number): Pick<NewOrder, "worst_price" | "by_risk"> {
  const worst_price = worstPrice(finding);
  const toStop = (price: number) => Math.abs(price - finding.sl);
  const isFirst = byRisk !== undefined && !(worst_price !== undefined && toStop(worst_price) <= toStop(byRisk));
  return isFirst ? { worst_price: byRisk, by_risk: true } : { worst_price };
}

/** The order that a finding makes at the prices of this moment, or why it makes none. Throws when they can't be read. */
export async function orderFor(
  job: Job,
  watch: Watch,
  finding: WatchFinding,
  byUser: boolean,
): Promise<SizedOrder | Ending> {
  const { config } = watch;
  const { broker, guard } = job;
  const { symbol, side, order_type, sl, tp } = finding;
  const [info, account, expert] = await Promise.all([
    broker.checked.getSymbolInfo(symbol),
    broker.checked.getAccount(),
    broker.getTradeLimits(),
  ]);
  const left = leftByPrice(finding, info, byUser);
  if (left) return left;

  const waits = order_type !== "market";
  const entry = (waits && finding.entry) || fillPrice(finding, info);
  // Refuse a stop this close: nobody means it, and sized by risk it would buy a hundred times the usual lot.
  const least = Math.max(info.stops_level * info.point, info.ask - info.bid);
  if (config.sizing.mode === "risk" && Math.abs(entry - sl) < least - NOISE) {
    const text = ct(
      "Stop loss {sl} terlalu dekat ke harga entry ({entry}): jaraknya di bawah spread atau jarak minimum broker ({least}), jadi lot tidak bisa dihitung.",
      { sl: priceText(sl), entry: priceText(entry), least: fixed(least, info.digits) },
    );
    return { status: "refused", text };
  }
  const { equity, currency } = account;
  const lossFrom = (from: number) => moneyPerPriceAt(sl, info, currency) * lostDistance(Math.abs(from - sl), info);
  const lossPerLot = lossFrom(entry);
  const { max_lot_per_order, max_risk_per_trade_usd: capUsd } = guard.limits;
  const perUsd = unitsPerUsd(currency);
  const sized = sizeLot({
    ...{ sizing: config.sizing, equity },
    // The nearer the price has come to the stop since, the more lots the same risk would buy: never more than it was found for.
    lossPerLot: Math.max(lossPerLot, lossFrom(finding.entry ?? entry)),
    ...{ step: info.volume_step, min: info.volume_min, max: info.volume_max },
    lotLimit: Math.min(max_lot_per_order, expert.max_lot > 0 ? expert.max_lot : Infinity),
    moneyCap: capUsd !== null && perUsd ? capUsd * perUsd : undefined,
  });
  if ("problem" in sized) return { status: "refused", text: sized.problem };

  const { lot, ...cut } = sized;
  const risk = Number.isFinite(lossPerLot) ? lossPerLot * lot : 0;
  const percent = equity > 0 ? (risk / equity) * 100 : 0;
  const { sizing } = config;
  const byRisk =
    sizing.mode === "risk"
      ? worstForRisk(info, { entry, sl, asked: (equity * sizing.percent) / 100, loss: risk })
      : undefined;
  const guarded = config.exits === "ai";
  const said = wordsTo(watch);
  const asked = await sizeAsked(job, said, account, info);
  const aimed = { symbol, side: side === "buy" ? "BUY" : "SELL" } as const;
  const minutesLeft = Math.max(1, Math.ceil((Date.parse(finding.valid_until) - job.now()) / 60_000));
  return {
    order: {
      ...aimed,
      type: order_type,
      volume: lot,
      // Its user says yes to the price that the slip shows.
      ...(!byUser && !waits && latest(finding, byRisk)),
      comment: orderComment(finding),
      ...(guarded && { sl, tp }),
      ...(waits && { price: entry, expires_in_minutes: minutesLeft }),
    },
    size: guarded ? { entry, ...cut, risk_money: round(risk), risk_pct: round(percent, 6), currency } : null,
    cutNote: sizeNote(sized, config.sizing, percent),
    asksFirst: sentences(
      leftByAi(finding.ask_first),
      whyLeft(guard, said, aimed) ?? muchMoreRisk(config.sizing, percent) ?? maybeLarger(config, asked, lot, percent),
    ),
    serverTime: account.server_time,
  };
}
