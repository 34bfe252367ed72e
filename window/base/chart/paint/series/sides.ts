import type { ShownBar } from "../columns.ts";
import type { ChartLook } from "../look.ts";
import type { ChartTheme } from "../theme.ts";

export const upColor = (look: ChartLook, theme: ChartTheme): string => look.up || theme.up;

export const downColor = (look: ChartLook, theme: ChartTheme): string => look.down || theme.down;

/** The colour of the chart kinds that have no up and down. */
export const lineColor = (theme: ChartTheme): string => theme.draw[0] || theme.ink;

/** The bars by their colour, so that each colour is set once. */
export function sides(shown: readonly ShownBar[], look: ChartLook, theme: ChartTheme, byPrevClose = false) {
  const isUp = ({ bar, before }: ShownBar) => bar.close >= (byPrevClose ? before : bar.open);
  return [
    { up: true, color: upColor(look, theme), bars: shown.filter(isUp) },
    { up: false, color: downColor(look, theme), bars: shown.filter((bar) => !isUp(bar)) },
  ];
}
