/*
 * Gathers the volume studies into one list, typed as read-only.
 */
import type { Study } from "../study.ts";
import { vp } from "./vp.ts";
import { vwapb } from "./vwapb.ts";

export const VOLUME_STUDIES: readonly Study[] = [vp, vwapb];
