import { t } from "../../../shared/i18n/t.ts";
import { type ArrangedLines, closeRuns, isEntry, lotsBySide, withProfit } from "./group-lines.ts";
import { isLevel } from "./place-labels.ts";
import type { HandState } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/**
 * Own entries too close together for the pointer to tell them apart, and groups among them. Nothing is done to one before
 * it is chosen.
 */
export interface Crowd {
  /** Stands for them all until one is chosen. */
  line: TradeLine;
  /** What is painted of them, from top to bottom. */
  lines: readonly TradeLine[];
  /** From top to bottom, with those of groups. */
  members: readonly TradeLine[];
}

/** What waits isn't added to what is open. */
function lotsOfAll(members: readonly TradeLine[]): string {
  const open = members.filter(({ kind }) => kind === "entry");
  const pending = members.filter(({ kind }) => kind === "pending");
  if (open.length === 0 || pending.length === 0) return lotsBySide(members);
  return t("{filled} terbuka, {waiting} menunggu", { filled: lotsBySide(open), waiting: lotsBySide(pending) });
}

function crowdLine(lines: readonly TradeLine[], members: readonly TradeLine[]): TradeLine {
  const price = (lines[0].price + lines[lines.length - 1].price) / 2;
  const label = `${t("{n} entry berdekatan", { n: members.length })} · ${lotsOfAll(members)}`;
  const short = lines.some((line) => line.short);
  return { id: `crowd:${members[0].id}`, kind: "group", price, short, ...withProfit(label, members) };
}

/**
 * Of the painted lines. One that is dragged, or waits for its confirmation, stands for itself. So do groups among
 * themselves, but beside a single entry their labels would seem to tell what its close button closes.
 */
export function crowdsAmong(
  { draw, groups }: ArrangedLines,
  { y, holds }: { y: (price: number) => number; holds: (y: number) => boolean },
): Crowd[] {
  const inGroup = new Map(groups.map(({ id, members }) => [id, members]));
  const near = draw.filter((line) => inGroup.has(line.id) || (isEntry(line) && line.own && !line.hold));
  return closeRuns(
    near.filter(({ price }) => holds(y(price))),
    ({ price }) => y(price),
  )
    .filter((lines) => lines.some(isEntry))
    .map((lines) => {
      const members = lines
        .flatMap((line) => inGroup.get(line.id) ?? line)
        .sort((a, b) => y(a.price) - y(b.price) || a.id.localeCompare(b.id));
      return { line: crowdLine(lines, members), lines, members };
    });
}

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
  const isChosen = ({ owner }: TradeLine) => owner !== undefined && owner === selected;
  const silent = new Set(crowds.flatMap(({ lines }) => lines.filter((line) => !isChosen(line))));
  const unchosen = crowds.filter(({ lines }) => !lines.some(isChosen));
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
