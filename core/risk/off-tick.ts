import { isCoarse, onTick } from "../../shared/on-tick.ts";
import { because, reasonsOf } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { exact } from "../analysis/sum.ts";
import type { OpenRequest, SymbolInfo, TradeRequest } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import type { AutoRule } from "./auto-stops.ts";
import { stopProblems } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { fixed } from "./volume.ts";

/** The broker's codes for a price and a stop that are not valid. */
export const INVALID_LEVELS = [10015, 10016];

export const isRefusedFor = (error: unknown, retcodes: readonly number[]): boolean =>
  reasonsOf(error).some(({ facts }) => "retcode" in facts && retcodes.includes(Number(facts.retcode)));

/** Against the noise of binary fractions, in parts of a step. */
const STEP_TOLERANCE = 1e-6;

const PRICES = ["price", "limit_price", "sl", "tp"] as const;

/**
 * These prices with as many decimals as their symbol has: an AI hands in all that it has worked out. What would come to 0,
 * and so to no level at all, stays for the checks to judge.
 */
export function inDigits<Prices extends { [Name in (typeof PRICES)[number]]?: number }>(
  prices: Prices,
  { digits }: Pick<SymbolInfo, "digits">,
): Prices {
  // A level can also be changed while the terminal tells no sound digits.
  if (!(digits >= 0 && digits <= 20)) return prices;
  const given = PRICES.flatMap((name) => (prices[name] === undefined ? [] : [[name, prices[name]] as const]));
  return { ...prices, ...Object.fromEntries(given.map(([name, price]) => [name, fixed(price, digits) || price])) };
}

/** The prices that lie between two steps of the symbol's prices. */
export function offTickProblems(
  { digits, tick_size }: Pick<SymbolInfo, "digits" | "tick_size">,
  prices: readonly (number | undefined)[],
): Reason[] {
  const between = prices.filter((price) => price && onTick(price, digits, tick_size) !== fixed(price, digits));
  return between.length > 0 ? [because("price_off_tick", { prices: between as number[], step: tick_size })] : [];
}

/**
 * The distances of an automatic stop with which the stop stands where prices can be, never worse than asked for: the expert
 * adds them to prices, and the broker would refuse each of its moves. `from`: the position's entry, where it is known; below 0
 * for a sell.
 */
export function ruleOnTicks<Rule extends AutoRule>(
  rule: Rule,
  { digits, tick_size: step }: Pick<SymbolInfo, "digits" | "tick_size">,
  from = 0,
): Rule {
  const { be_trigger = 0, be_offset = 0, trail = 0 } = rule;
  if (!isCoarse(digits, step)) return rule;
  const locked = Math.ceil((from + be_offset) / step - STEP_TOLERANCE) * step - from;
  const behind = Math.max(1, Math.floor(trail / step + STEP_TOLERANCE)) * step;
  return {
    ...rule,
    ...(be_trigger > 0 && { be_offset: exact(locked) }),
    ...(trail > 0 && { trail: exact(behind) }),
  };
}

/**
 * Why the broker refused these levels, where its own words mislead: "invalid stops" reads as too near. Asked only after its
 * refusal, since it may take what its symbol's facts don't allow.
 */
export async function whyInvalid(
  { broker }: TradeGuard,
  request: TradeRequest,
  symbol: string,
  error: unknown,
): Promise<Reason[]> {
  if (!isRefusedFor(error, INVALID_LEVELS)) return [];
  const { price, stoplimit, sl, tp } = request as Partial<OpenRequest>;
  const info = await broker.getSymbolInfo(symbol).catch(() => undefined);
  if (!info) return [];
  const offTick = offTickProblems(info, [price, stoplimit, sl, tp]);
  return offTick.length > 0 || request.action !== "modify" ? offTick : passedProblems(broker, request, info);
}

/** The price may have come to a position's new level before that had left. */
async function passedProblems(
  broker: Broker,
  { ticket, sl, tp }: Extract<TradeRequest, { action: "modify" }>,
  info: SymbolInfo,
): Promise<Reason[]> {
  const open = await broker.getPositions().catch(() => []);
  const side = open.find((position) => position.ticket === ticket)?.type;
  const now = side === "BUY" ? info.bid : info.ask;
  return side && now > 0 ? stopProblems(side, now, sl, tp, info, true) : [];
}
