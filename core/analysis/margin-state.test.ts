/*
 * Checks the states for a limit in percent and for one in money, at and around the edges where
 * they change.
 */
import { expect, test } from "vitest";
import { equityState, marginState } from "./margin-state.ts";

test.each([
  [150, 100, "percent", "caution"],
  [100, 100, null, "danger"],
  [201, 100, "percent", "ok"],
  [50, 100, "money", "ok"],
  [50, null, "percent", "ok"],
  [0, 100, "percent", "ok"],
] as const)(
  "margin level %s%% with a margin call at %s (%s): %s",
  (margin_level_pct, margin_call_level, mode, state) => {
    expect(marginState({ margin_level_pct, margin_call_level, stop_out_mode: mode })).toBe(state);
  },
);

// With a limit of 4500 caution reaches to 9000, so 8000 is caution and 9001 ok. Without a margin
// level even 3082 is ok.
test.each([
  [3082, 246, 4500, "money", "danger"],
  [8000, 246, 4500, "money", "caution"],
  [9001, 246, 4500, "money", "ok"],
  [3082, null, 4500, "money", "ok"],
  [90, 246, 100, "percent", "ok"],
] as const)(
  "equity %s at a margin level of %s with a margin call at %s (%s): %s",
  (equity, margin_level_pct, margin_call_level, stop_out_mode, state) => {
    expect(equityState({ equity, margin_level_pct, margin_call_level, stop_out_mode })).toBe(state);
  },
);
