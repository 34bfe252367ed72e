import type { StudyView } from "../study-view.ts";

export const AXIS_W = 72;
export const TIME_AXIS_H = 24;
export const PLOT_TOP = 10;
export const PANE_MIN_H = 48;
const MAIN_PLOT_MIN_H = 150;
const PANE_FOLDED_H = 26;

export interface PaneBox {
  uid: string;
  top: number;
  height: number;
  folded: boolean;
  maxed: boolean;
}

export interface ChartLayout {
  width: number;
  height: number;
  plotW: number;
  plotH: number;
  /** Where the price plot ends and the first pane begins. */
  plotBottom: number;
  /** Where the time axis begins. */
  bottom: number;
  panes: PaneBox[];
}

type PaneWish = Pick<StudyView, "uid" | "pane" | "collapsed" | "height">;

/** Shares the height between the price plot and the panes; open panes shrink in proportion when they don't fit. */
export function layOut(
  width: number,
  height: number,
  studies: readonly PaneWish[],
  maxPane?: string | null,
): ChartLayout {
  const wishes = studies.filter((study) => study.pane);
  const maxed = wishes.find((study) => study.uid === maxPane && !study.collapsed);
  const open = maxed ? [maxed] : wishes.filter((study) => !study.collapsed);
  const bottom = height - TIME_AXIS_H;

  const spare = Math.max(0, bottom - PLOT_TOP - MAIN_PLOT_MIN_H);
  const room = Math.max(0, spare - PANE_FOLDED_H * (wishes.length - open.length));
  const wanted = open.reduce((sum, study) => sum + study.height, 0);
  const heights = wishes.map((study) => {
    if (!open.includes(study)) return PANE_FOLDED_H;
    const share = maxed ? room : wanted > room ? (study.height * room) / wanted : study.height;
    return Math.max(PANE_MIN_H, Math.floor(share));
  });

  // Panes that don't fit even so fold, from the bottom up: a plot of negative height would turn prices over.
  const left = () => bottom - PLOT_TOP - heights.reduce((sum, h) => sum + h, 0);
  for (let k = heights.length - 1; k >= 0 && left() < PANE_MIN_H; k--) heights[k] = PANE_FOLDED_H;
  const plotH = Math.max(PANE_MIN_H, left());
  let top = PLOT_TOP + plotH;
  const panes = wishes.map((study, k) => {
    const box = {
      uid: study.uid,
      top,
      height: heights[k],
      folded: heights[k] === PANE_FOLDED_H,
      maxed: study === maxed,
    };
    top += box.height;
    return box;
  });
  return { width, height, plotW: width - AXIS_W, plotH, plotBottom: PLOT_TOP + plotH, bottom, panes };
}
