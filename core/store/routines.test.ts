/*
 * Runs a RoutineStore against real SQLite files, with a new store for each case, so the counts and
 * orders below start from an empty table. One long test saves, reads, lists and removes under
 * changing spellings of a name. The table of refusals and the test of the full store cover what
 * save turns away.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { RoutineStep } from "../../shared/routines.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { RoutineStore } from "./routines.ts";

const CHART: RoutineStep = { do: "chart", timeframe: "h4" };
/**
 * The stray spaces and the line break are there to be tidied: this prompt must come back as "read
 * the chart".
 */
const ASK: RoutineStep = { do: "ask_ai", prompt: " read\n the  chart " };

const fresh = () => new RoutineStore(join(freshFolder(), "store.sqlite"));

test("a routine is stored tidied, and a save under its name in any case keeps what it leaves out", () => {
  const store = fresh();
  const steps: RoutineStep[] = [CHART, { do: "layout", slots: [{ timeframe: "d1" }, {}] }, ASK];
  const first = store.save(
    { name: " gold   morning ", steps, rules: " wait ", pinned: true },
    "mcp",
    "Iris",
    new Date(0),
  );
  expect(first).toMatchObject({ name: "gold morning", rules: "wait", last_run: null });
  expect(first.steps).toEqual([
    { do: "chart", timeframe: "H4" },
    { do: "layout", slots: [{ timeframe: "D1" }, {}] },
    { do: "ask_ai", prompt: "read the chart" },
  ]);

  // Rules and pin are left out here and must survive. The tidied prompt is unchanged too, so its
  // author and client stay those of the first save, while updated_by moves on.
  const second = store.save({ name: "GOLD MORNING", steps }, "user");
  const last = { updated_by: "user", updated_at: second.updated_at };
  expect(second).toEqual({ ...first, name: "GOLD MORNING", created_by: "mcp", ...last });
  expect(store.get(" Gold Morning ")).toEqual(second);
  // Looking up trims the ends but leaves inner spaces alone; save is what squeezes them.
  expect(store.get("gold  morning")).toBeUndefined();
  for (const rules of [null, "  "]) {
    // Puts the rules back for each round, as the round before has cleared them. Null and blanks
    // clear; leaving them out would keep them.
    store.save({ name: "gold morning", steps, rules: "wait" }, "user");
    expect(store.save({ name: "gold morning", steps, rules }, "user").rules).toBeNull();
  }

  for (const name of ["b", "C", "a"]) store.save({ name, steps }, "user");
  // The pinned one leads, then names follow without regard to case, so "C" comes after "b".
  expect(store.list().map(({ name }) => name)).toEqual(["gold morning", "a", "b", "C"]);
  expect([store.remove("c"), store.remove("c")]).toEqual([true, false]);
});

test.each<[string, object[], string]>([
  ["  ", [CHART], "a routine name has 1 to 40 characters"],
  ["a", [CHART, { do: "chart" }], "step 2 (chart) changes nothing"],
  ["a", [CHART, { do: "screen", screen: "news" }], 'step 2: unknown screen "news"; the screens are ringkasan, pasar,'],
  ["a", [{ do: "screen", screen: "Pasar", tab: "news" }], 'unknown Market tab "news"; the tabs are posisi,'],
  ["a", [CHART, ASK, CHART], "ask_ai can only be the last step"],
  ["a", [ASK, ASK], "ask_ai can only be the last step"],
  ["a", [{ do: "ask_ai", prompt: "       " }], "too_small"],
  ["a", [{ ...CHART, volume: 1 }], "unrecognized_keys"],
])("%j with %j is refused", (name, steps, refusal) => {
  const store = fresh();
  expect(() => store.save({ name, steps: steps as RoutineStep[] }, "user")).toThrow(refusal);
  // The checks run ahead of the write, so a refusal leaves no row behind.
  expect(store.list()).toEqual([]);
});

test("a full store takes no new name, but a change", () => {
  const store = fresh();
  const save = (name: string) => store.save({ name, steps: [CHART] }, "user");
  for (let n = 0; n < 50; n += 1) save(`r${n}`);
  expect(() => save("new")).toThrow("50 routines are already saved; delete one first");
  // "R7" finds r7, which makes it an update, and the limit counts for new names alone.
  expect(save("R7").name).toBe("R7");
});
