import { isDeepStrictEqual } from "node:util";

/** For the answer to whoever has changed something: which of these rules it no longer has as they were. */
export function noLonger<Rules extends object>(before: Rules, now: Rules, rules: readonly (keyof Rules)[]) {
  const ended = rules.filter((rule) => (before[rule] ?? null) !== null && !isDeepStrictEqual(before[rule], now[rule]));
  return ended.length > 0 && { no_longer: Object.fromEntries(ended.map((rule) => [rule, before[rule]])) };
}
