/*
 * Answers two money questions about a position that does not exist yet: the margin it would tie
 * up, and what holding it overnight costs or earns. Both tools resolve the symbol first, then
 * fetch its details and the account together. The margin comes from a trial order that the broker
 * only validates, with a scaled estimate from the smallest lot as the second way. The overnight
 * figure is worked out from the listed swap, without a trial order.
 */
import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { round, roundOrNull } from "../../analysis/round.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { trialOrder } from "../../broker/trial-order.ts";
import { toUsd } from "../../broker/usd-rates.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { swapPerLotNight } from "./move-value.ts";

const position = { symbol: symbolText, side: z.enum(["BUY", "SELL"]), volume: z.number().positive() };

/**
 * The sign is seen from the account: below zero the position pays, above zero it earns. Zero is
 * handled first, or it would be described as a credit.
 */
function swapMeaning(perNight: number): string {
  if (perNight === 0) return "no swap";
  return perNight < 0 ? "a cost: the position pays this each night" : "a credit: the position earns this each night";
}

/** What a position would tie up and cost, before there is one. */
export const costTools = [
  defineTool({
    name: "calc_margin",
    title: "Margin an order would take",
    description:
      "Asks the broker what margin a market order of this size would need right now, and what free margin and margin level would be left, without sending anything (the broker only validates). Use it before proposing a size on a small account.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: position,
    async run({ symbol: text, side, volume }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const [{ volume_min }, account] = await Promise.all([broker.getSymbolInfo(symbol), broker.getAccount()]);
      const about = { symbol, side, volume, currency: account.currency };
      const validate = (lots: number) => trialOrder(broker, symbol, side, lots);

      // A size that is refused, mostly as too large, is just the one whose margin the caller wants to know.
      const asked = await validate(volume).then(
        ({ check }) => check,
        () => undefined,
      );
      // A check that carries no positive margin is not taken as an answer, since it would present
      // the order as free. That case goes on to the estimate below, just as a refused size does.
      if (asked && asked.margin > 0) {
        return {
          ...about,
          margin_needed: asked.margin,
          free_margin_now: account.free_margin,
          free_margin_after: asked.margin_free,
          margin_level_after_pct: asked.margin_level,
          broker_says: asked.comment,
          enough: asked.margin_free >= 0,
          estimated: false as const,
          note: "Nothing was sent: the broker only validated the request.",
        };
      }

      // The smallest lot is the size most likely to pass validation. This call has no fallback: if
      // it rejects, the tool call rejects with it.
      const { check, comment } = await validate(volume_min);
      // Written as a negated comparison so that NaN is refused along with zero and negative
      // margins.
      if (!check || !(check.margin > 0)) {
        throw refuse("no_margin_figures", { symbol, comment });
      }
      // Scales the margin in proportion to the lots: 3.50 for 0.01 lot gives 3.50 / 0.01 * 2 = 700
      // for 2 lots. A broker whose margin rate rises with size would ask for more than this.
      const need = round((check.margin / volume_min) * volume);
      // Here the figures after the order are calculated, not reported by the broker. With equity
      // 1000, margin in use 200 and need 300, the level is 1000 / 500 * 100 = 200 percent.
      return {
        ...about,
        margin_needed: need,
        free_margin_now: account.free_margin,
        free_margin_after: round(account.free_margin - need),
        margin_level_after_pct: roundOrNull((account.equity / (account.margin + need)) * 100, 1),
        enough: account.free_margin >= need,
        estimated: true as const,
        note: `Estimated from the margin of ${volume_min} lot (the EA or broker would not validate ${volume} lot itself). Nothing was sent.`,
      };
    },
  }),

  defineTool({
    name: "calc_swap",
    title: "Overnight cost of holding a position",
    description:
      "The swap the broker lists for a symbol (long and short), and an estimate of what holding a position of this size costs or earns per night and over some nights, in the account currency. The estimate assumes the swap is quoted in points, the common case; brokers may quote it otherwise and charge three nights on one weekday, so compare it with the swap of a real position.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: { ...position, nights: z.int().min(1).max(365).default(1) },
    async run({ symbol: text, side, volume, nights }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const [info, { currency }] = await Promise.all([broker.getSymbolInfo(symbol), broker.getAccount()]);
      const perLot = swapPerLotNight(info, side);
      // Only a missing rate is refused. A rate of 0 is a valid answer and ends as "no swap".
      if (perLot === undefined) throw refuse("no_swap_figures", { symbol });
      const perNight = perLot * volume;
      // The total is taken from the unrounded nightly amount: 0.004 a night is 0.12 over 30
      // nights, where a nightly figure already cut to cents would give 0. If no USD value can be
      // had, its field is left out of the answer.
      const inUsd = toUsd(perNight * nights, currency);
      return {
        symbol,
        side,
        volume,
        swap_long: info.swap_long,
        swap_short: info.swap_short,
        currency,
        per_night_estimate: round(perNight),
        nights,
        total_estimate: round(perNight * nights),
        ...(inUsd !== undefined && { total_estimate_usd: round(inUsd) }),
        meaning: swapMeaning(perNight),
        note: "Estimate, assuming the swap is quoted in points. Many brokers charge three nights on Wednesday (or Friday).",
      };
    },
  }),
];
