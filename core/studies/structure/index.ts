/*
 * Gathers the market structure studies of this folder into one read-only list, in a fixed order.
 */
import type { Study } from "../study.ts";
import { eqhl } from "./eqhl.ts";
import { ms } from "./ms.ts";
import { ob } from "./ob.ts";
import { srbreak } from "./srbreak.ts";
import { sweep } from "./sweep.ts";

export const STRUCTURE_STUDIES: readonly Study[] = [ms, ob, sweep, eqhl, srbreak];
