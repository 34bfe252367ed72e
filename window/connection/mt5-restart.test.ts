/*
 * Plays scripted looks at an expert through followRestart and checks only the step that the wait
 * ends in. Time is handed in as a number, so neither timers nor a rendered hook are needed.
 */
import { expect, test } from "vitest";
import { type ExpertState, followRestart, type Mt5RestartStep } from "./mt5-restart.ts";

const up: ExpertState = { connected: true, healthy: true };
const silent: ExpertState = { connected: true, healthy: false };
const away: ExpertState = { connected: false, healthy: false };

test.each([
  [
    "away and back",
    "done",
    [
      [1, up],
      [5, away],
      [12, silent],
      [15, up],
    ],
  ],
  [
    "an old status just after the restart proves nothing",
    "waiting",
    [
      [1, up],
      [19, up],
    ],
  ],
  [
    "never seen away, answering again later",
    "done",
    [
      [1, silent],
      [40, up],
    ],
  ],
  [
    "still away after two minutes",
    "late",
    [
      [5, away],
      [119, away],
      [120, away],
    ],
  ],
  [
    "there the whole time, as the last look shows",
    "done",
    [
      [1, up],
      [120, up],
    ],
  ],
] as const)("a restart: %s: %s", (_name, end, seen) => {
  // With `since` at 0, a look's second times 1000 is also the time passed: 19 gives 19,000 ms,
  // still under EARLIEST_MS, so "up" there leaves the step waiting.
  const begin: Mt5RestartStep = { at: "waiting", since: 0, sawDown: false };
  const last = seen.reduce<Mt5RestartStep>((step, [second, state]) => followRestart(step, state, second * 1000), begin);
  expect(last.at).toBe(end);
});
