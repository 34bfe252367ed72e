import { directionOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import type { Position } from "../bridge/records.ts";
import { pricesSince } from "../broker/prices-since.ts";
import { infoIfAny } from "../broker/symbol-infos.ts";
import { type AutoRule, knownRules } from "./auto-stops.ts";
import type { TradeGuard } from "./guard.ts";

/** Whether the rule puts a stop `at` this distance from the entry once the price has gained as much as `best`. */
function puts({ be_trigger = 0, be_offset = 0, trail = 0 }: AutoRule, at: number, best: number, rounded: number) {
  const hasGained = (distance: number) => distance > 0 && best >= distance - NOISE;
  if (hasGained(be_trigger) && Math.abs(at - be_offset) <= rounded) return true;
  return hasGained(trail) && at >= -rounded && at <= best - trail + rounded;
}

/**
 * Whether the expert can have moved these stops of one symbol to where they stand, whoever has set its rules: then nobody has
 * changed them by hand. It never brings one nearer than the best price since the opening allows; where that can't be told, the
 * stop counts as the rule's. `planned`: the rule that a position was given and that the expert may have lost since.
 */
export async function canBeByRule(
  guard: TradeGuard,
  positions: readonly Position[],
  planned: (ticket: number) => AutoRule | undefined = () => undefined,
): Promise<boolean> {
  const { broker, audit } = guard;
  const account = guard.opts.accountKey ?? "";
  const held = await knownRules(guard);
  const ruled = positions.map((position) => {
    const { ticket } = position;
    // Whoever sees it moved may give it another rule at once.
    const own = [...held.filter((rule) => rule.ticket === ticket), ...audit.rulesSet(account, ticket)];
    return { position, rules: [planned(ticket) ?? [], own].flat() };
  });
  if (ruled.some(({ rules }) => rules.length === 0)) return false;

  const [{ symbol }] = positions;
  const prices = await pricesSince(guard, symbol, Math.min(...positions.map(({ time }) => time)));
  const { tick_size = 0 } = (await infoIfAny(broker, symbol)) ?? {};
  const rounded = tick_size / 2 + NOISE;
  return ruled.every(({ position: { ticket, type, sl, price_open, price_current }, rules }) => {
    if (sl === 0 || audit.hasSetStop(account, ticket, sl, rounded)) return false;
    const direction = directionOf(type);
    const gained = (price: number) => (price - price_open) * direction;
    // The candles tell the bids. An ask, which a sell's rule goes by, is never lower.
    const seen = prices?.map(({ high, low }) => gained(type === "BUY" ? high : low)) ?? [Number.POSITIVE_INFINITY];
    const best = Math.max(gained(price_current), ...seen);
    return rules.some((rule) => puts(rule, gained(sl), best, rounded));
  });
}
