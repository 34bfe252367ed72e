/*
 * Gathers the oscillator studies of this folder into one list, typed as read-only.
 */
import type { Study } from "../study.ts";
import { qqe } from "./qqe.ts";
import { squeeze } from "./squeeze.ts";
import { tdi } from "./tdi.ts";
import { vixfix } from "./vixfix.ts";
import { wavetrend } from "./wavetrend.ts";

export const SIGNAL_OSCILLATORS: readonly Study[] = [squeeze, wavetrend, qqe, vixfix, tdi];
