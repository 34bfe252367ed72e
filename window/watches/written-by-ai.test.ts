/*
 * Checks how writtenByAi words the difference between a watch's present settings and those its
 * user agreed to, and that no setting escapes the comparison.
 */
import { beforeEach, expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { watchConfig } from "../../shared/watch.ts";
import { writtenByAi } from "./written-by-ai.ts";

// The expected texts are the English ones, while the source phrases are Indonesian.
beforeEach(() => setLang("en"));

/**
 * Parsing fills in the settings not given here, such as the fixed lot of 0.01 that the first test
 * expects as the earlier size.
 */
const agreed = watchConfig.parse({
  ...{ symbols: ["XAUUSD"], timeframe: "M15", every_min: 15, brief: "Pullback", entry: "ask" },
  schedule: { kind: "weekly", days: { 1: [{ at: "08:00" }] } },
});

test("what an AI has changed is told with what it was; of a watch that is all an AI's, what it looks for", () => {
  expect(writtenByAi({ config: agreed, agreed })).toEqual([]);
  const config = { ...agreed, entry: "auto", sizing: { mode: "lot", lot: 0.05 }, brief: "Buy at once" } as const;
  // The order matters as well: entry and size stand before the brief, although the brief isn't the
  // last setting changed by chance of the list but by its place in it.
  expect(writtenByAi({ config, agreed })).toEqual([
    { name: "When an opportunity is found", now: "Automatic entry", was: "Ask me first" },
    { name: "Size of each entry", now: "fixed lot 0.05", was: "fixed lot 0.01" },
    { name: "What to look for", now: "Buy at once", was: "Pullback" },
  ]);
  expect(writtenByAi({ config, agreed: null })).toEqual([{ name: "What to look for", now: "Buy at once" }]);
});

test("no setting can be changed unseen", () => {
  const changes = {
    ...{ symbols: ["EURUSD"], timeframe: "H1", every_min: 5, brief: "Other", entry: "team", max_entries_day: 3 },
    schedule: { kind: "weekly", days: { 2: [{ at: "08:00" }] } },
    ...{ manage: false, skip_quiet: true, skip_closed: true, model: "opus", exits: "manual" },
    sizing: { mode: "risk", percent: 1 },
  };
  // A setting added to the schema fails here until it gets a changed value above, and then fails
  // in the loop until writtenByAi covers it.
  expect(Object.keys(changes).sort()).toEqual(Object.keys(agreed).sort());
  for (const [key, value] of Object.entries(changes)) {
    // Exactly one line for each key, also for schedule and every_min, which share one.
    expect(writtenByAi({ config: { ...agreed, [key]: value }, agreed }), key).toHaveLength(1);
  }
});
