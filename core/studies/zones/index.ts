/*
 * Gathers the studies of price zones and levels into one read-only list.
 */
import type { Study } from "../study.ts";
import { fibo } from "./fibo.ts";
import { fvg } from "./fvg.ts";
import { pd } from "./pd.ts";
import { sd } from "./sd.ts";
import { sessions } from "./sessions.ts";
import { sr } from "./sr.ts";

export const ZONE_STUDIES: readonly Study[] = [fvg, sd, pd, sr, fibo, sessions];
