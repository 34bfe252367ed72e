import { groupBy } from "../../../core/analysis/group-by.ts";
import { formatNumber, lotText } from "../../base/format.ts";
import type { TradeLine } from "./trade-line.ts";

export type TradeLineMode = "all" | "compact" | "hidden";

/** Lines nearer to each other than this can't be told apart, nor their buttons be hit. */
const TRADE_GROUP_GAP_PX = 18;

/** Entries or orders of one type that lie close together, shown as one line. */
export interface LineGroup {
  id: string;
  type: string;
  price: number;
  /** From top to bottom. */
  members: readonly TradeLine[];
}

export interface ArrangedLines {
  /** What is painted. */
  draw: readonly TradeLine[];
  groups: readonly LineGroup[];
}

export const isEntry = ({ kind }: TradeLine): boolean => kind === "entry" || kind === "pending";

/** The runs of two or more of which each lies close below the one before, from top to bottom. */
export function closeRuns<T>(things: readonly T[], yOf: (thing: T) => number): T[][] {
  const runs: T[][] = [];
  let lastY = -Infinity;
  for (const [thing, y] of things.map((one) => [one, yOf(one)] as const).sort((a, b) => a[1] - b[1])) {
    if (y - lastY < TRADE_GROUP_GAP_PX) runs.at(-1)?.push(thing);
    else runs.push([thing]);
    lastY = y;
  }
  return runs.filter((run) => run.length > 1);
}

export const profitText = (profit: number): string => (profit >= 0 ? "+" : "") + formatNumber(profit || 0);

const total = (members: readonly TradeLine[], field: "volume" | "profit") =>
  members.reduce((sum, member) => sum + (member[field] ?? 0), 0);

export const lotsOf = (members: readonly TradeLine[]): string => `${lotText(total(members, "volume"))} lot`;

/** Lots that stand against each other aren't added up. */
export function lotsBySide(members: readonly TradeLine[]): string {
  const sides = ["BUY", "SELL"].map((side) => members.filter(({ type }) => type?.startsWith(side)));
  if (sides.some((of) => of.length === 0)) return lotsOf(members);
  return sides.map((of, n) => `${n ? "SELL" : "BUY"} ${lotText(total(of, "volume"))}`).join(" / ");
}

/** The label, with what these trades have made so far if any of them is open. */
export function withProfit(label: string, members: readonly TradeLine[]): Pick<TradeLine, "label" | "pl"> {
  if (members.every((member) => member.profit === undefined)) return { label };
  const profit = Math.round(total(members, "profit") * 100) / 100;
  const text = profitText(profit);
  const pl: TradeLine["pl"] = profit === 0 ? undefined : { chars: text.length, tone: profit > 0 ? "up" : "down" };
  return { label: `${label} · ${text}`, pl };
}

function groupLine({ id, type, price, members }: LineGroup, digits: number): TradeLine {
  const prices = members.map((member) => member.price);
  const ends = [Math.min(...prices), Math.max(...prices)].map((end) => formatNumber(end, digits));
  const span = [...new Set(ends)].join(" – ");
  const tag = `×${members.length}`;
  const label = `${type} ${tag} · ${lotsOf(members)} · ${span}`;
  return { id, kind: "group", type, price, short: true, tag, ...withProfit(label, members) };
}

/**
 * Levels of one kin get one label for each of their runs, with what these come to. Each keeps its line: a stop that isn't
 * seen is taken for none. What waits for its confirmation stands for itself and counts in none, and so does what is picked.
 */
function joinLevels(
  lines: readonly TradeLine[],
  runsOf: (alike: readonly TradeLine[]) => Iterable<readonly TradeLine[]>,
  picked?: string,
): TradeLine[] {
  const levels = lines.filter(({ reached, hold }) => reached && !hold);
  const joined = new Map<TradeLine, Partial<TradeLine>>();
  for (const alike of groupBy(levels, ({ kind, kin, owner }) => `${kind} ${kin} ${owner === picked}`).values()) {
    for (const run of runsOf(alike)) {
      const label = run[0].labelFor?.(run.flatMap(({ reached = [] }) => reached));
      const common = run.length > 1 ? run[0].id : undefined;
      for (const line of run) joined.set(line, { pl: undefined, ...label, common });
    }
  }
  return lines.map((line) => {
    const shared = joined.get(line);
    return shared ? { ...line, ...shared } : line;
  });
}

/** Names the levels by those that stand at their very price. */
export const nameLevels = (lines: readonly TradeLine[], picked?: string): TradeLine[] =>
  joinLevels(lines, (alike) => groupBy(alike, ({ price }) => price).values(), picked);

/**
 * The lines as the mode shows them. `picked` is the trade that the user took out of its group, `active` those under the
 * hand: in compact mode they keep their full length.
 */
export function groupTradeLines(
  trades: readonly TradeLine[],
  mode: TradeLineMode,
  y: (price: number) => number,
  digits: number,
  picked?: string,
  active?: ReadonlySet<string | undefined>,
): ArrangedLines {
  if (mode === "hidden") return { draw: [], groups: [] };
  if (mode === "all") return { draw: trades, groups: [] };

  const loose = trades.filter((line) => isEntry(line) && line.owner && line.owner !== picked && !line.hold);
  // In the order of the averages, whose labels stand for those of groups.
  const types = [...new Set(loose.flatMap(({ type }) => type ?? []))].sort();
  const groups = types.flatMap((type) => {
    const ofType = loose.filter((line) => line.type === type);
    return closeRuns(ofType, ({ price }) => y(price)).map((members) => ({
      id: `g:${type}:${members[0].owner}`,
      type,
      price: (members[0].price + members[members.length - 1].price) / 2,
      members,
    }));
  });

  const grouped = new Set(groups.flatMap(({ members }) => members.map(({ owner }) => owner)));
  const apart = trades.flatMap((line) => {
    if (line.kind === "avg" || line.hold) return line;
    if (grouped.has(line.owner) && isEntry(line)) return [];
    return line.owner && (line.owner === picked || active?.has(line.owner)) ? line : { ...line, short: true };
  });
  const closest = (alike: readonly TradeLine[]) => closeRuns(alike, ({ price }) => y(price));
  const levels = joinLevels(picked ? nameLevels(apart, picked) : apart, closest, picked);
  return { draw: [...levels, ...groups.map((group) => groupLine(group, digits))], groups };
}
