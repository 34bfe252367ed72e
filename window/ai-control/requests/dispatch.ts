import { ACTING_OPS } from "../act/ops.ts";
import { GUIDE_OPS } from "../guide/ops.ts";
import { uiFind } from "../map/find.ts";
import { uiTree } from "../map/tree.ts";
import { CHART_VIEW_OPS } from "./chart-view.ts";
import { INDICATOR_OPS } from "./indicators.ts";
import { MARKET_OPS } from "./market.ts";
import type { Ops } from "./op.ts";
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
  ...ROUTINE_OPS,
  ...ACTING_OPS,
  ...GUIDE_OPS,
  ui_tree: uiTree,
  ui_find: uiFind,
};
