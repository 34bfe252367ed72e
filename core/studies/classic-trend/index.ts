/*
 * Gathers ten studies into one list, read-only to the type checker. Importing a study is not
 * enough: it must also stand in the array to be listed.
 */
import type { Study } from "../study.ts";
import { adx } from "./adx.ts";
import { alligator } from "./alligator.ts";
import { aroon } from "./aroon.ts";
import { dema } from "./dema.ts";
import { hma } from "./hma.ts";
import { ichimoku } from "./ichimoku.ts";
import { supertrend } from "./supertrend.ts";
import { tema } from "./tema.ts";
import { wma } from "./wma.ts";
import { zigzag } from "./zigzag.ts";

export const CLASSIC_TREND_STUDIES: readonly Study[] = [
  wma,
  hma,
  dema,
  tema,
  ichimoku,
  supertrend,
  adx,
  alligator,
  aroon,
  zigzag,
];
