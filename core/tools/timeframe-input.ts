import { z } from "zod";
import { TIMEFRAMES } from "../../shared/timeframes.ts";

export const timeframeInput = z.enum(TIMEFRAMES).default("H1");

/** Timeframes that are looked at side by side. */
export const timeframesInput = z.array(z.enum(TIMEFRAMES)).min(1).max(4);
