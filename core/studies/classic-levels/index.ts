/*
 * Gathers the studies of this folder, pivots ahead of fractals.
 */
import type { Study } from "../study.ts";
import { fractals } from "./fractals.ts";
import { pivots } from "./pivots.ts";

export const CLASSIC_LEVEL_STUDIES: readonly Study[] = [pivots, fractals];
