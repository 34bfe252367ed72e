/*
 * Gathers the signal-stop studies of this folder into one read-only list, in a fixed order.
 */
import type { Study } from "../study.ts";
import { atrts } from "./atrts.ts";
import { chandelier } from "./chandelier.ts";
import { halftrend } from "./halftrend.ts";
import { ssl } from "./ssl.ts";

export const SIGNAL_STOPS: readonly Study[] = [atrts, halftrend, ssl, chandelier];
