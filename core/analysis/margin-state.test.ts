import { expect, test } from "vitest";
import { marginState } from "./margin-state.ts";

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
