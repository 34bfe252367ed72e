import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../shared/is-record.ts";

/** What another value no longer has of this one: of a list or a record, only those parts. */
function lost(before: unknown, now: unknown): unknown {
  if (isDeepStrictEqual(before, now)) return undefined;
  if (Array.isArray(before) && Array.isArray(now)) {
    const gone = before.filter((part) => !now.some((one) => isDeepStrictEqual(part, one)));
    return gone.length > 0 ? gone : undefined;
  }
  if (!isRecord(before) || !isRecord(now)) return before === null || before === "" ? undefined : before;
  const gone = Object.keys(before).flatMap((name) => {
    const part = lost(before[name], now[name]);
    return part === undefined ? [] : [[name, part]];
  });
  return gone.length > 0 ? Object.fromEntries(gone) : undefined;
}

/** For the answer to whoever has changed something: what of these rules it no longer has as it was. */
export function noLonger<Rule extends string>(
  before: { [Name in Rule]?: unknown },
  now: { [Name in Rule]?: unknown },
  rules: readonly Rule[],
) {
  const no_longer = lost(Object.fromEntries(rules.map((rule) => [rule, before[rule]])), now);
  return no_longer !== undefined && { no_longer };
}
