/*
 * Clamps a baseline's share, counted from the plot's bottom, and turns it into a height.
 */
import { PLOT_TOP } from "../view/layout.ts";
import { within } from "../view/numbers.ts";

export const baselineShare = (share = 0.5): number => within(share, 0.05, 0.95);

export const baselineY = (share: number | undefined, plotH: number): number =>
  PLOT_TOP + plotH * (1 - baselineShare(share));
