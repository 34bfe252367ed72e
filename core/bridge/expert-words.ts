import { oneLine } from "../../shared/one-line.ts";
import { EXPERT_REASONS } from "../../shared/refusals/expert.ts";
import { LIMIT_REASONS } from "../../shared/refusals/limits.ts";
import { ORDER_REASONS } from "../../shared/refusals/orders.ts";
import type { Code } from "../../shared/refusals/refusals.ts";
import { LINE_REASONS } from "../../shared/refusals/terminal.ts";
import type { Reason, Wording } from "../../shared/refusals/wording.ts";
import { retcodeOf } from "./no-answer.ts";
import type { EaLimits } from "./records.ts";

interface Sentence {
  pattern: RegExp;
  code: string;
  /** The reason's facts that the sentence doesn't tell. */
  facts: object;
}

function sentence(code: string, { ai }: Pick<Wording<never>, "ai">, facts: object = {}): Sentence {
  const pattern = String(ai)
    .replace(/"(\{\w+\})"/g, "$1")
    .replace(/[.*+?^$()|[\]\\]/g, "\\$&")
    .replace(/\{(\w+)\}/g, "(?<$1>.*?)");
  return { pattern: new RegExp(`^${pattern}$`), code, facts };
}

const { volume_above_limit, entries_full, spread_above_limit } = LIMIT_REASONS;

/** These words mean the same wherever they stand, in capitals or not: older experts say other things around them. */
const MEANINGS: readonly [RegExp, Code][] = [
  [/unknown command(?:: (?<what>\S+))?/i, "command_unknown"],
  [/unknown trade action(?:: (?<what>\S+))?/i, "action_unknown"],
  [/unknown timeframe/i, "timeframe_unknown"],
  [/unknown indicator/i, "indicator_unknown"],
  [/no tick data(?: for (?<what>\S+))?/i, "symbol_without_price"],
];

/** All other sentences that the expert is known to say. It refuses conditional orders in the gate's words. */
const SENTENCES: readonly Sentence[] = [
  ...Object.entries(EXPERT_REASONS).map(([code, words]) => sentence(code, words)),
  sentence("broker_absent", LINE_REASONS.broker_absent),
  sentence("stop_limit_fixed", ORDER_REASONS.stop_limit_fixed),
  sentence("be_lock_beyond_trigger", ORDER_REASONS.be_lock_beyond_trigger),
  sentence("volume_above_limit", volume_above_limit, { limit: "max_lot_per_order" }),
  sentence("entries_full", entries_full, { limit: "max_assistant_entries" }),
  sentence("spread_above_limit", spread_above_limit, { limit: "max_spread_points" }),
  sentence(
    "conditional_above_risk",
    { ai: "loss at the stop is {loss}; the limit is {most}" },
    { limit: "max_risk_per_trade_usd" },
  ),
  sentence(
    "conditional_day_loss",
    { ai: "the assistant is {loss} down today; the limit is {most}" },
    { limit: "max_daily_loss_usd" },
  ),
];

/** The broker may write what it likes into a refusal: a longer one would cover the screen that tells of it. */
const LONGEST_WORDS = 300;

/** A figure as a number, unless that would write it differently. */
const figure = (text: string) => (String(Number(text)) === text ? Number(text) : text);

/** The code for what the expert or the broker says; a sentence that nobody here knows stays as it came. */
export function reasonOf(said: string): Reason {
  const words = oneLine(said, LONGEST_WORDS);
  for (const { pattern, code, facts } of SENTENCES) {
    const found = pattern.exec(words);
    if (!found) continue;
    const told = Object.entries(found.groups ?? {}).map(([name, text]) => [name, figure(text)]);
    return { code, facts: { ...facts, ...Object.fromEntries(told) } };
  }
  for (const [pattern, code] of MEANINGS) {
    const found = pattern.exec(words);
    if (found) return { code, facts: { words, ...found.groups } };
  }
  // An unknown sentence may still contain the broker's code.
  return { code: "as_it_came", facts: { words, retcode: retcodeOf(words) } };
}

/** What keeps the expert from trading at all now. */
export const blocksOf = ({ blocked_by: said }: Pick<EaLimits, "blocked_by">): Reason[] =>
  said ? [reasonOf(said)] : [];
