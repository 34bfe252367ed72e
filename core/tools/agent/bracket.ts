/*
 * Places one trading idea as a group of orders that share a stop, one for each target. The lots
 * are either given or worked out from the money that the stop may lose. The cost preview and the
 * run go through the same sizing step: the preview prices the resulting volume, while the run
 * hands it to the guard to be placed. Sizing by risk also returns the worst acceptable entry and a
 * loss function, which is used again after sending to count the loss from the actual fill prices.
 * Lots that the user has agreed to cap what the sizing yields.
 */
import { z } from "zod";
import { breakEvenText, staysText } from "../../../shared/order-terms.ts";
import { because, refuse, toAi, unfit } from "../../../shared/refusals/refusals.ts";
import { number } from "../../../shared/refusals/wording.ts";
import type { TradingAccount } from "../../accounts/trading-account.ts";
import { lostDistance } from "../../analysis/lost-distance.ts";
import { worthAt } from "../../analysis/money-per-price.ts";
import { directionOf } from "../../analysis/positions.ts";
import { NOISE, round } from "../../analysis/round.ts";
import { sum } from "../../analysis/sum.ts";
import type { AccountInfo } from "../../bridge/records.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { unitsPerUsdWith } from "../../broker/usd-rates.ts";
import { theCall } from "../../call/call.ts";
import { type Bracket, type BracketRequest, splitBracket } from "../../risk/bracket.ts";
import { bracketSize } from "../../risk/bracket-size.ts";
import { closingCommission } from "../../risk/closing-commission.ts";
import { refuseStray } from "../../risk/distances.ts";
import { entryPrice } from "../../risk/entry-price.ts";
import { MOST_PERCENT } from "../../risk/share-lost.ts";
import { worstForRisk } from "../../risk/worst-for-risk.ts";
import { moveValue } from "../market/move-value.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { orderType, price, side } from "../trade/inputs.ts";
import { orderCost } from "./order-cost.ts";

/**
 * Goes into the answer as `sizing`. Its money figures are rounded, while the calculation works
 * with unrounded ones.
 */
interface BracketSizing {
  /**
   * The request in words, such as "50 USD" or "1% of equity".
   */
  from: string;
  /** In the account's currency, as is the loss. */
  risk_money: number;
  currency: string;
  lots: number;
  /**
   * First worked out from the planned entry, then replaced by asFilled with the sum over the legs
   * at their fill prices.
   */
  loss_at_stop: number;
  /**
   * Says that the user's earlier yes held the lots down; otherwise whatever bracketSize reported.
   */
  capped?: string;
  /**
   * Set only if the commission is above zero after rounding, because loss_at_stop doesn't include
   * it.
   */
  note?: string;
}

interface SizedByRisk {
  sizing: BracketSizing;
  /** The worst price at which these lots may enter. */
  worst: number;
  /** At the stop, in the account's currency; `filled`: the price, if another than that of the sizing. */
  lossOf(lots: number, filled?: number): number;
}

/**
 * Rejects zero as well, so a given volume is truthy and `if (volume)` can't take it for a missing
 * one.
 */
const positive = z.number().positive();

interface AskedRisk {
  amount: number;
  inUsd: boolean;
  /** The same in the account's currency. */
  money: number;
  /** Of the account's currency for a dollar. */
  units: number | undefined;
}

/** Nobody confirms this order, and whoever asks for so much has most likely meant another unit. */
function refuseLargeShare({ amount, inUsd, money, units = 1 }: AskedRisk, { equity, currency }: AccountInfo): void {
  // NOISE lets through an amount that lies on the limit but comes out a hair above it in floating
  // point.
  if (money <= (equity * MOST_PERCENT) / 100 + NOISE) return;
  // Each branch offers the other reading of the number. With 0.9 EUR for a dollar, a risk_usd of
  // 900 is read as 900 EUR, which is risk_usd 1000. A risk_percent of 50 is read as 50 USD.
  const [name, unit, usd] = inUsd ? ["risk_usd", currency, round(amount / units)] : ["risk_percent", "USD", amount];
  const lost = `${name} ${amount} would lose ${round(money)} ${currency} at the stop, ${round((money / equity) * 100)}% of the equity`;
  // Where a dollar is one unit of the account's currency, the converted figure equals the refused
  // one, and the hint would only repeat it.
  const meant = usd === amount && inUsd ? "" : `For ${amount} ${unit} give risk_usd ${usd}. `;
  // A given volume doesn't pass through this check, so the message can name it as the way to
  // insist on the larger loss.
  throw unfit(`${lost}. ${meant}If the user wants to risk this much, give volume`);
}

/** Once its user was asked, it never gets more lots than they have read of: the price may have come near the stop since. */
async function sizeByRisk(
  { broker, guard }: TradingAccount,
  { symbol, side, type, price, sl, tps }: Omit<BracketRequest, "volume"> & { sl: number },
  { amount, inUsd }: { amount: number; inUsd: boolean },
): Promise<SizedByRisk> {
  const name = await resolveSymbol(broker, symbol);
  // None of the three reads needs another's result, so they run together, and one that fails ends
  // the sizing. The commission is asked for one lot and multiplied once the lots are known; a
  // missing one counts as 0.
  const [info, account, { commission: perLot = 0 }] = await Promise.all([
    broker.checked.getSymbolInfo(name),
    broker.checked.getAccount(),
    closingCommission(guard, [{ symbol: name, volume: 1 }], false),
  ]);
  const { equity, currency } = account;
  // A market order is filled at the quote, whatever price came with it.
  const entry = (type === "market" ? undefined : price) ?? (side === "BUY" ? info.ask : info.bid);
  // A stop of 20 that was meant as a distance would size the order for a loss of the whole price.
  refuseStray(info, { price });
  refuseStray(info, { sl, tp: tps[0] }, {}, entry);
  // Positive when the stop lies on the losing side: a BUY at 1.1000 with its stop at 1.0950 gives
  // 0.0050, and so does a SELL at 1.1000 with its stop at 1.1050.
  const distance = directionOf(side) * (entry - sl);
  // Written as a negation so that NaN is refused together with zero and negative distances.
  if (!(distance > 0)) {
    throw refuse("stop_on_wrong_side", { side, entry });
  }
  const units = unitsPerUsdWith(info, currency);
  // What one unit of `amount` is worth in the account's currency. With an equity of 8,000,
  // risk_percent 2 makes 2 × 80 = 160.
  const each = inUsd ? units : equity / 100;
  // Only a dollar amount can end here, for a percentage needs no rate. Hence the advice.
  if (each === undefined) throw refuse("not_convertible", { currency, advice: "use risk_percent" });
  const money = amount * each;
  refuseLargeShare({ amount, inUsd, money, units }, account);
  // Money per lot for a price move of 1, valued at the stop rather than the entry, as that is
  // where the loss is taken.
  const perPrice = moveValue(info) * worthAt(sl, info, currency);
  const lossPerLot = perPrice * lostDistance(distance, info);
  const risk = { money, lossPerLot, targets: tps.length, unitsPerUsd: units };
  const size = bracketSize(risk, info, guard.limits);
  // Without an agreement `most` equals the new size, so nothing is capped. If 0.50 lots were
  // agreed and the risk now allows 0.80, 0.50 are used; if it now allows 0.30, it is 0.30.
  const { lots: most = size.lots } = theCall().agreedTo ?? {};
  const { lots, capped } =
    size.lots > most
      ? { lots: most, capped: `the user agreed to ${most} lot; by now the risk allows ${size.lots}` }
      : size;
  // Uses the lots after capping, so it can be less than `money`. worstForRisk gets both figures.
  const loss = lossPerLot * lots;
  const commission = round(perLot * lots);
  return {
    sizing: {
      from: inUsd ? `${amount} USD` : `${amount}% of equity`,
      risk_money: round(money),
      currency,
      lots,
      loss_at_stop: round(loss),
      capped,
      ...(commission > 0 && { note: toAi(because("commission_on_top", { commission, currency })) }),
    },
    worst: worstForRisk(info, { entry, sl, asked: money, loss }),
    // A leg without a fill price counts from the planned entry. For a BUY planned at 100 with its
    // stop at 90, a fill at 101 makes the distance 11 instead of 10.
    lossOf: (volume, filled) => perPrice * lostDistance(directionOf(side) * ((filled || entry) - sl), info) * volume,
  };
}

/** The price may have moved since the lots were worked out. What hasn't filled counts from the price of then. */
const asFilled = ({ sizing, lossOf }: SizedByRisk, { legs }: Bracket): BracketSizing => ({
  ...sizing,
  loss_at_stop: round(sum(legs, ({ volume, result }) => lossOf(volume, result?.fill_price))),
});

type Size = Partial<Record<"volume" | "risk_percent" | "risk_usd", number>>;

/** The lots of all orders together, and how they were worked out where that was left to this program. */
async function sized(
  account: TradingAccount,
  order: Parameters<typeof sizeByRisk>[1],
  { volume, risk_percent, risk_usd }: Size,
): Promise<{ volume: number; byRisk?: SizedByRisk }> {
  const given = [volume, risk_percent, risk_usd].filter((amount) => amount !== undefined);
  if (given.length !== 1) throw unfit("give exactly one of volume, risk_percent, risk_usd");
  if (volume) return { volume };
  // Exactly one value was given and it wasn't volume, so `given[0]` is whichever risk figure is
  // there.
  const byRisk = await sizeByRisk(account, order, { amount: given[0], inUsd: risk_usd !== undefined });
  return { volume: byRisk.sizing.lots, byRisk };
}

export const bracketTools = [
  defineTool({
    name: "place_bracket_order",
    title: "Entry with stop, several targets and break-even, in one call",
    description:
      "Opens one idea as a bracket: the volume is split into one order per take-profit target (MT5 keeps one TP per position), all with the same stop loss, and optionally a break-even rule on each filled position. Every leg is checked against the risk limits first; only when all pass is anything sent, and in LIVE mode it is sent at once, with real money, without a separate confirmation. Each target counts as one entry; the limit on risk per order holds for all of them together. Use it only when the user asked for the trade or a rule they gave says so. Give risk_percent (or risk_usd) and the lot size is computed here from the stop distance, so the whole entry is this one call: the fastest way from a finished analysis to an order. In DRY_RUN nothing is sent.",
    does: "sends",
    accounts: "one",
    opensRisk: true,
    unasked: "auto-orders",
    input: {
      symbol: symbolText,
      side,
      type: z.enum(["market", "limit", "stop"]).optional().describe("Omit for market"),
      price: price.describe("Order price for limit and stop"),
      volume: positive
        .optional()
        .describe(
          "Total lots, split evenly over the targets (the first takes the remainder). Give this or risk_percent / risk_usd",
        ),
      risk_percent: positive
        .max(100)
        .optional()
        .describe(
          "Instead of volume: size the order so that the stop loses this percent of equity (no separate calc_lot_size call needed)",
        ),
      risk_usd: positive.optional().describe("Instead of volume: size the order so that the stop loses this many USD"),
      sl: positive.describe("Stop loss price, the same for every leg"),
      tps: z.array(positive).min(1).max(4).describe("Take-profit prices, nearest first"),
      be_trigger: z
        .number()
        .min(0)
        .optional()
        .describe("Price distance in profit at which the stop moves to entry + be_offset (market orders)"),
      be_offset: z.number().min(0).optional(),
      comment: z.string().max(24).optional(),
    },
    opensUnseen: ({ symbol }, rt) => resolveSymbol(rt.account().broker, symbol),
    about({ symbol, side, type, price, volume, risk_percent = 0, risk_usd = 0, sl, tps, ...rule }) {
      const { be_trigger = 0, be_offset = 0 } = rule;
      const size = volume ? number(volume) : risk_percent ? `${number(risk_percent)}%` : `${number(risk_usd)} USD`;
      const kind = orderType(type, price);
      const waits = kind !== "market";
      // The price is shown only for an order that waits, since a market order is filled at the
      // quote whatever price came with it.
      const order = waits && price ? `${kind.toUpperCase()} ${size} ${symbol} @ ${number(price)}` : `${size} ${symbol}`;
      const terms = [
        `${side} ${order}`,
        `SL ${number(sl)}`,
        `TP ${tps.map(number).join(" / ")}`,
        // Positions that open later get no rule by themselves.
        ...(waits ? [staysText()] : be_trigger > 0 ? [breakEvenText(side, be_trigger, be_offset)] : []),
      ];
      return { prompt: terms.join(", ") };
    },
    async costs({ type, ...given }, rt) {
      const account = rt.account();
      const order = { ...given, type: orderType(type, given.price) };
      const { volume } = await sized(account, order, given);
      // The result is dropped: the call is awaited so that whatever it throws ends the preview
      // before a cost is shown.
      await splitBracket(account.guard, { ...order, volume });
      const rule = order.type === "market" ? given : undefined;
      return orderCost(account, { ...order, volume, rule }, (info) => entryPrice(order, info));
    },
    async run({ volume, risk_percent, risk_usd, type, ...order }, rt): Promise<Bracket & { sizing?: BracketSizing }> {
      const request = { ...order, type: orderType(type, order.price) };
      const account = rt.account();
      const { byRisk, ...size } = await sized(account, request, { volume, risk_percent, risk_usd });
      // Spreading `false` adds nothing, so a limit or stop order carries none of these fields. The
      // worst price exists only where the lots came from a risk; given lots go without it.
      const atMarket = request.type === "market" && {
        clicked_price: theCall().agreedTo?.price,
        ...(byRisk && { worst_price: byRisk.worst, by_risk: true }),
      };
      const bracket = await account.guard.bracket({ ...request, ...size, ...atMarket });
      // Counted again from the bracket that came back, because the fills may differ from the entry
      // that the lots were worked out for.
      return { ...bracket, ...(byRisk && { sizing: asFilled(byRisk, bracket) }) };
    },
  }),
];
