/*
 * Answers an AI's look at the screen: controls are collected under the current map root, narrowed
 * to the asked region, parted by whether they are in sight, cut to the limit and turned into
 * records. One region memo serves all these steps within a call.
 */
import type { UiMapAnswer } from "../../../shared/ui-control.ts";
import type { WindowRequest } from "../op.ts";
import { collectControls } from "./collect-controls.ts";
import { mapRoot } from "./dialogs.ts";
import { elementRecords, limitWithin, MAP_NOTE } from "./element-records.ts";
import { screenPlace } from "./refs.ts";
import { type RegionMemo, regionOf } from "./regions.ts";

const SCROLL_NOTE =
  "More controls are outside the visible part (long lists, lower page); ui_scroll brings them in, find_ui searches them too.";

/** The controls in sight, of the whole screen or of one region. */
export function uiTree(request: WindowRequest): UiMapAnswer {
  const { region, all, limit } = request;
  const started = performance.now();
  const place = screenPlace();
  const collected = collectControls(mapRoot().root, all === true);
  const memo: RegionMemo = new Map();
  // Controls without a region add no name. Those out of sight count too, so their region can be
  // asked for even if it then yields no elements.
  const regions = [...new Set(collected.flatMap(({ element }) => regionOf(element, memo) ?? []))];
  if (region && !regions.some((name) => name === region)) {
    throw new Error(`no region "${region}" on this screen; the regions here are ${regions.join(", ") || "none"}`);
  }
  const items = region ? collected.filter(({ element }) => regionOf(element, memo) === region) : collected;
  const inSight = items.filter(({ offscreen }) => !offscreen);
  // Cut only after the sight filter, so that scrolled-out controls take no place in the limit.
  const elements = elementRecords(inSight.slice(0, limitWithin(limit, 10, 300)), request, memo);
  const truncated = inSight.length > elements.length;
  // Counted apart from the cut: of 50 items with 40 in sight and 30 told, this is 10, and the hint
  // says 40.
  const outOfView = items.length - inSight.length;
  return {
    ...place,
    count: elements.length,
    truncated,
    ...(truncated && { hint: `${inSight.length} elements; narrow it with region or find_ui` }),
    ...(outOfView > 0 && { scrolled_out_of_view: outOfView, scroll_note: SCROLL_NOTE }),
    regions,
    note: MAP_NOTE,
    elements,
    took_ms: Math.round((performance.now() - started) * 10) / 10,
  };
}
