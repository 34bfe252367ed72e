/*
 * Turns an amount of USD and a stop into a volume in lots. The stop, given as a price or a
 * distance, becomes one distance, and from it comes the money one lot loses in the account's
 * currency. The risk divided by that loss gives the size, which is then floored to the volume step
 * and held under the lot limits. Input that can't be sized is refused by throwing, while a limit
 * that cuts the result only adds a note to the answer.
 */
import { z } from "zod";
import { onTick } from "../../../shared/on-tick.ts";
import { because, refuse, remarks } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { lostDistance } from "../../analysis/lost-distance.ts";
import { worthAt } from "../../analysis/money-per-price.ts";
import { directionOf } from "../../analysis/positions.ts";
import { round } from "../../analysis/round.ts";
import type { Side } from "../../bridge/records.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { unitsPerUsdWith } from "../../broker/usd-rates.ts";
import { byAi } from "../../call/call.ts";
import { insideSpreadWarnings, nearProblems } from "../../risk/checks.ts";
import { closingCommission } from "../../risk/closing-commission.ts";
import { refuseStray } from "../../risk/distances.ts";
import { shareLostWarnings } from "../../risk/share-lost.ts";
import { floorToStep } from "../../risk/volume.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { moveValue } from "./move-value.ts";

const HALF_A_CENT = 0.005;
const positive = z.number().positive();

export const lotSizeTools = [
  defineTool({
    name: "calc_lot_size",
    title: "Lot size from risk in USD",
    description:
      "How many lots to trade so that the stop costs a given amount of USD. Give the stop as a price (sl_price) or as a distance (sl_distance). Works on cent accounts (USC). Stays within the user's limits for one order (lot, risk); the notes say when one of them has cut it. Also reports the loss at the minimum lot.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: {
      symbol: symbolText,
      risk_usd: positive.describe("The money you accept to lose at the stop, in USD"),
      side: z.enum(["BUY", "SELL"]).default("BUY"),
      sl_price: positive.optional(),
      sl_distance: positive.optional().describe("Distance from entry to stop in price units, e.g. 5 = 5.00 on XAUUSD"),
      entry_price: positive
        .optional()
        .describe("Default: the current ask for BUY, bid for SELL. Stop-limit: its limit_price"),
    },
    async run({ symbol: text, risk_usd, side, sl_price, sl_distance, entry_price }, rt) {
      const { broker, guard } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const [info, account, expert] = await Promise.all([
        broker.getSymbolInfo(symbol),
        broker.getAccount(),
        broker.getTradeLimits(),
      ]);
      const { currency } = account;
      // How many units of the account's currency make one USD. With 100 units to the USD, a loss
      // of 500 per lot is 5 USD, and a risk of 10 USD allows 10 * 100 / 500 = 2 lots.
      const units = unitsPerUsdWith(info, currency);
      if (!units) throw refuse("not_convertible", { currency });
      refuseStray(info, { entry_price }, { sl_distance });
      refuseStray(info, { sl_price }, {}, entry_price);
      const entry = entry_price ?? (side === "BUY" ? info.ask : info.bid);
      // An order's stop stands on a step of the price, also where it was asked for between two.
      const asked = sl_price && onTick(sl_price, info.digits, info.tick_size);
      const distance = stopDistance(side, entry, asked, sl_distance);
      // Worked out from the distance again, since the caller may have given only that: a BUY at
      // 2000 with a distance of 5 stops at 1995, a SELL at 2005.
      const stop = onTick(entry - directionOf(side) * distance, info.digits, info.tick_size);
      // In the account's currency. moveValue throws instead of returning 0, so a symbol without a
      // tick value never reaches the divisions by this loss.
      const lossPerLot = moveValue(info) * worthAt(stop, info, currency) * lostDistance(distance, info);

      const usd = (volume: number) => round((lossPerLot * volume) / units);
      const { max_lot_per_order, max_risk_per_trade_usd } = guard.limits;
      // Without a limit on the risk, Infinity leaves the asked amount to win in both minimums
      // below.
      const mostRisk = max_risk_per_trade_usd ?? Infinity;
      const risk = Math.min(risk_usd, mostRisk);
      const exactLots = (risk * units) / lossPerLot;
      // The risk is given in whole cents, so a size whose loss rounds to exactly this amount is within it.
      const withinCent = (Math.min(risk + HALF_A_CENT, mostRisk) * units) / lossPerLot;
      // With a risk of 3.33, a loss of 333.30 per lot and a step of 0.01, the exact size 0.00999
      // would floor to 0. The extra half cent gives 0.010006 and so 0.01 lots, whose loss of 3.333
      // still reads as 3.33.
      const nearest = floorToStep(withinCent, info.volume_step);
      // The half cent can also let in a size whose loss rounds to more than the risk, so the loss
      // is computed once more and the exact size used if it is over.
      const stepped = usd(nearest) <= risk ? nearest : floorToStep(exactLots, info.volume_step);
      const { volume_min: least } = info;
      // A size under the minimum becomes 0 and isn't raised to it, because the minimum lot would
      // lose more than was accepted.
      const wanted = stepped < least ? 0 : stepped;
      // A limit of 0 from the expert or the symbol is dropped here; kept, it would hold every size
      // at 0.
      const most = Math.min(max_lot_per_order, ...[expert.max_lot, info.volume_max].filter((limit) => limit > 0));
      const allowed = most < least ? 0 : floorToStep(most, info.volume_step);
      const lots = Math.min(wanted, allowed);
      const notes: Reason[] = [];
      // More than a point apart when a distance was given too and decided the stop, or when the
      // price step moved the asked price that far.
      if (sl_price !== undefined && Math.abs(sl_price - stop) > info.point) {
        notes.push(because("stop_price_unused", { given: sl_price, stop }));
      }
      notes.push(...insideSpreadWarnings(info, [{ from: entry, sl: entry - distance }]));
      notes.push(...nearProblems("SL", stop, entry, info));
      if (risk < risk_usd) notes.push(because("risk_cut_to_limit", { asked: risk_usd, most: risk }));
      if (wanted === 0)
        notes.push(because("minimum_lot_risks_more", { least, loss: usd(least), own: lossPerLot * least, currency }));
      // The two cases exclude each other: either no tradable volume fits under the limit, or one
      // does and is smaller than the risk would allow.
      if (allowed === 0) notes.push(because("lot_limit_below_least", { most, least }));
      else if (lots < wanted) notes.push(because("lot_cut_to_limit", { wanted, most }));
      // Asked for the final volume, after all cuts. The commission is told in a note and not added
      // to the losses returned below.
      const { commission } = await closingCommission(guard, [{ symbol, volume: lots }], false);
      if (commission) notes.push(because("commission_on_top", { commission, currency }));
      // The user's own form shows the loss beside what they have typed.
      if (byAi()) notes.push(...shareLostWarnings({ account, info }, { from: entry, sl: stop, volume: lots }));
      // With 0 lots both losses at the stop are 0, so the loss at the minimum lot is returned as
      // well. The exact size already has the risk limit in it, but no step and no lot limit.
      return {
        symbol,
        side,
        entry_price: entry,
        stop_price: stop,
        stop_distance: round(distance, info.digits),
        lots,
        loss_at_stop_usd: usd(lots),
        loss_at_stop_account_currency: round(lossPerLot * lots),
        account_currency: currency,
        exact_lots_before_rounding: round(exactLots, 4),
        loss_per_min_lot_usd: usd(least),
        ...remarks("notes", notes),
      };
    },
  }),
];

/** A given distance counts for more than a price, but a price on the winning side is a mistake and refused. */
function stopDistance(side: Side, entry: number, price: number | undefined, given: number | undefined): number {
  // With neither a distance nor a price, the entry stands in for the price and the distance comes
  // out as 0, which the next line refuses just like a stop placed on the entry.
  const distance = given ?? Math.abs(entry - (price ?? entry));
  if (distance === 0) throw refuse("no_stop");
  // Checked also when a distance was given and the price isn't used for it. A BUY at 2000 with a
  // stop at 2010 gives 1 * (2000 - 2010) = -10 and is refused.
  if (price !== undefined && directionOf(side) * (entry - price) <= 0) {
    throw refuse("stop_on_wrong_side", { side, entry });
  }
  return distance;
}
