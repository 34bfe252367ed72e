/*
 * Gathers the ten basic studies in the order in which the catalogue lists them, ahead of all other
 * folders. `drawcheck` is absent because the catalogue adds it itself, at the very end.
 */
import type { Study } from "../study.ts";
import { atr } from "./atr.ts";
import { bb } from "./bb.ts";
import { ema } from "./ema.ts";
import { macd } from "./macd.ts";
import { rsi } from "./rsi.ts";
import { sar } from "./sar.ts";
import { sma } from "./sma.ts";
import { stoch } from "./stoch.ts";
import { volume } from "./volume.ts";
import { vwap } from "./vwap.ts";

export const BASIC_STUDIES: readonly Study[] = [sma, ema, bb, vwap, sar, rsi, macd, stoch, atr, volume];
