import { ACTING_OPS } from "../../ai-control/act/ops.ts";
import { GUIDE_OPS } from "../../ai-control/guide/ops.ts";
import { uiFind } from "../../ai-control/map/find.ts";
import { uiTree } from "../../ai-control/map/tree.ts";
import type { Ops } from "../../ai-control/op.ts";
import { ANALYTIC_OPS } from "./analytic.ts";
import { CHART_VIEW_OPS } from "./chart-view.ts";
import { INDICATOR_OPS } from "./indicators.ts";
import { MARKET_OPS } from "./market.ts";
import { PIN_OPS } from "./pin.ts";
import { ROUTINE_OPS } from "./routines.ts";
import { SCREEN_OPS } from "./screen.ts";
import { SNAPSHOT_OPS } from "./snapshot.ts";

/** All that can be asked about the screen. A group of operations is a file beside this one, and a line here. */
export const WINDOW_OPS: Ops = {
  ...SCREEN_OPS,
  ...CHART_VIEW_OPS,
  ...INDICATOR_OPS,
  ...MARKET_OPS,
  ...SNAPSHOT_OPS,
  ...ANALYTIC_OPS,
  ...ROUTINE_OPS,
  ...PIN_OPS,
  ...ACTING_OPS,
  ...GUIDE_OPS,
  ui_tree: uiTree,
  ui_find: uiFind,
};
