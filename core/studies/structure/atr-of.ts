import { wilder } from "../averages.ts";
import { type Bars, type Series, trueRange } from "../bars.ts";

/** How far the market moves in a bar these days: the yardstick by which structure is called near, wide or strong. */
export const atrOf = (bars: Bars): Series => wilder(trueRange(bars), 14);
