/*
 * Gathers the studies of this folder into one list, from which other code can take them together.
 */
import type { Study } from "../study.ts";
import { ac } from "./ac.ts";
import { ao } from "./ao.ts";
import { cci } from "./cci.ts";
import { demarker } from "./demarker.ts";
import { momentum } from "./momentum.ts";
import { osma } from "./osma.ts";
import { bears, bulls } from "./powers.ts";
import { rvi } from "./rvi.ts";
import { stochrsi } from "./stochrsi.ts";
import { trix } from "./trix.ts";
import { wpr } from "./wpr.ts";

/**
 * Importing a study is not enough: it has to stand in this array too. The readonly type forbids
 * changes at compile time only.
 */
export const CLASSIC_MOMENTUM_STUDIES: readonly Study[] = [
  stochrsi,
  cci,
  wpr,
  momentum,
  ao,
  ac,
  osma,
  demarker,
  rvi,
  trix,
  bulls,
  bears,
];
