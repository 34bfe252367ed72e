/*
 * Collects seven studies, of the categories volatility and volume, into one list that is read-only
 * to the type checker.
 */
import type { Study } from "../study.ts";
import { donchian } from "./donchian.ts";
import { envelopes } from "./envelopes.ts";
import { force } from "./force.ts";
import { keltner } from "./keltner.ts";
import { mfi } from "./mfi.ts";
import { obv } from "./obv.ts";
import { stddev } from "./stddev.ts";

export const CLASSIC_VOLATILITY_STUDIES: readonly Study[] = [keltner, donchian, envelopes, stddev, obv, mfi, force];
