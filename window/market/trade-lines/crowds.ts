import { t } from "../../../shared/i18n/t.ts";
import { closeRuns, isEntry, lotsOf, withProfit } from "./group-lines.ts";
import { isLevel } from "./place-labels.ts";
import type { HandState } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/** Own entries too close together for the pointer to tell them apart. Nothing is done to one before it is chosen. */
export interface Crowd {
  /** Stands for them all until one is chosen. */
  line: TradeLine;
  /** From top to bottom. */
  members: readonly TradeLine[];
}

function crowdLine(members: readonly TradeLine[]): TradeLine {
  const price = (members[0].price + members[members.length - 1].price) / 2;
  const label = `${t("{n} entry berdekatan", { n: members.length })} · ${lotsOf(members)}`;
  const short = members.some((member) => member.short);
  return { id: `crowd:${members[0].id}`, kind: "group", price, short, ...withProfit(label, members) };
}

/** Of the painted lines. One that is dragged, or waits for its confirmation, stands for itself. */
export const crowdsAmong = (
  painted: readonly TradeLine[],
  { y, holds }: { y: (price: number) => number; holds: (y: number) => boolean },
): Crowd[] =>
  closeRuns(
    painted.filter((line) => isEntry(line) && line.own && !line.hold && holds(y(line.price))),
    ({ price }) => y(price),
  ).map((members) => ({ line: crowdLine(members), members }));

/**
 * The lines whose labels are painted, in the order in which they take their places: those of own entries come next to the
 * buttons, and a crowd names the chosen one alone, since no label may stand beside another trade's close button. Labels
 * are taken by the pointer, so they mustn't change places under it.
 */
export function labelledLines(
  painted: readonly TradeLine[],
  crowds: readonly Crowd[],
  { selected, drag }: Pick<HandState, "selected" | "drag">,
): TradeLine[] {
  const silent = new Set(crowds.flatMap(({ members }) => members.filter(({ owner }) => owner !== selected)));
  const unchosen = crowds.filter(({ members }) => members.every((member) => silent.has(member)));
  const named = [...unchosen.map(({ line }) => line), ...painted.filter((line) => !silent.has(line))];
  const rank = (line: TradeLine) => {
    if (line.id === drag?.id && drag.moved) return 0;
    if (isLevel(line)) return 1;
    return isEntry(line) && !line.own ? 2 : 3;
  };
  const told = new Set<string>();
  return named
    .sort((a, b) => rank(a) - rank(b))
    .filter(({ common, hold }) => {
      if (!common || hold) return true;
      const first = !told.has(common);
      told.add(common);
      return first;
    });
}
