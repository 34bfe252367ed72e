/*
 * Checks the way from stored watch to form and back, together with the rules that stop a save.
 * Most cases start from `filled`, a valid new watch, and change just the fields in question. They
 * cover the schedule, number input, the entry in effect, the team's exceptions and the choice of
 * model.
 */
import { beforeEach, expect, test } from "vitest";
import { setLang } from "../../../shared/i18n/t.ts";
import { watchConfig } from "../../../shared/watch.ts";
import {
  configOf,
  entryFields,
  entryOf,
  firstForm,
  formProblem,
  nextRounds,
  type WatchForm,
  weeklyRounds,
  weekOf,
} from "./form.ts";
import { modelChoice } from "./models.ts";
import { withCopiedDay, withoutSlot, withSlot } from "./week.ts";

// The expected messages are Indonesian, so the language must be set before each test.
beforeEach(() => setLang("id"));

/**
 * 1.5 differs from the fallback of 1 percent in `sizeFields`, so a lost size would show.
 */
const USUAL = { mode: "risk", percent: 1.5 } as const;
const filled = (more?: Partial<WatchForm>): WatchForm => ({
  ...firstForm(undefined, USUAL),
  ...{ name: "Emas", symbols: ["XAUUSD"], brief: "Cari pullback.", ...more },
});

test("a new watch looks every quarter hour on weekday afternoons", () => {
  // 5 days of 9 hours with 4 rounds an hour make 180; a round at 22:00 itself would make it 185.
  expect(weeklyRounds(filled())).toBe(180);
  // Fields left out here are filled in by the schema, so the form's own defaults must agree with
  // it.
  expect(configOf(filled(), "haiku")).toEqual(
    watchConfig.parse({
      ...{ symbols: ["XAUUSD"], timeframe: "M15", every_min: 15, brief: "Cari pullback.", sizing: USUAL },
      schedule: { kind: "simple", days: [1, 2, 3, 4, 5], all_day: false, from: "13:00", to: "22:00" },
    }),
  );
});

test("the hours that were typed for all days are each day's until one is changed", () => {
  const form = filled({ hours: "weekly", days: [1, 2], from: "07:00", to: "15:00" });
  const day = [{ from: "07:00", to: "15:00" }];
  expect(configOf(form, "haiku").schedule).toEqual({ kind: "weekly", days: { 1: day, 2: day } });
  // Once the week holds a changed day, the new `from` no longer counts: day 1 keeps 07:00, and the
  // emptied day 2 is gone.
  const changed = { ...form, week: withoutSlot(weekOf(form), 2, 0), from: "08:00" };
  expect(configOf(changed, "haiku").schedule).toEqual({ kind: "weekly", days: { 1: day } });
});

test.each<Partial<WatchForm>>([
  { hours: "all_day", days: [6, 0], dailyLimit: "3", skip_quiet: true, manage: false },
  { hours: "weekly", week: { 1: [{ at: "08:00" }] }, sizeMode: "lot", size: "0,125", manualExits: true },
])("a watch that is opened and saved stays as it was: %j", (fields) => {
  const config = watchConfig.parse(configOf(filled(fields), "opus"));
  // The usual size differs from both rows on purpose: a size taken from it and not from the config
  // would fail.
  expect(configOf(firstForm({ name: "Emas", config }, { mode: "lot", lot: 1 }), "opus")).toEqual(config);
});

// The first row also lacks a name, which fixes the order: the unknown symbol is reported first.
// "1.000" must not pass as one lot, though "15.0" and "3,0" pass as whole numbers.
test.each<[Partial<WatchForm>, string | undefined]>([
  [{ typedSymbol: "EMAS ", symbolKnown: false, name: "" }, "Simbol EMAS tidak ada"],
  [{ name: " " }, "Beri pantauan"],
  [{ name: " euro  PAGI" }, "Nama itu sudah dipakai"],
  [{ symbols: [] }, "Isi paling sedikit"],
  [{ symbols: [], typedSymbol: "XAUUSD" }, undefined],
  [{ every: "" }, "Jarak antar"],
  [{ brief: " buy  " }, "Tulis apa"],
  [{ days: [] }, "Jadwalnya belum"],
  [{ hours: "weekly", addingTo: 6 }, "Jam baru untuk Sab belum dipakai"],
  [{ size: "100" }, "Isi risiko"],
  [{ sizeMode: "lot", size: "1.000" }, "Isi lot"],
  [{ sizeMode: "lot", size: "101" }, "Isi lot per entry, paling besar 100"],
  [{ entry: "team", size: "" }, undefined],
  [{ dailyLimit: "0" }, "Batas entry"],
  [{ dailyLimit: "3/5" }, "Batas entry"],
  [{ dailyLimit: "3,0", every: "15.0" }, undefined],
])("%j: %s", (fields, problem) => {
  // A row with undefined demands that there is no problem at all.
  expect(formProblem(filled(fields), ["Euro pagi"])).toEqual(problem && expect.stringContaining(problem));
});

test("the team's watch keeps its size and its stops", () => {
  const form = filled({ entry: "team", manualExits: true, sizeMode: "lot", size: "3" });
  // The typed lot of 3 is dropped for `firstSizing`, which `filled` took from `USUAL`.
  expect(configOf(form, "haiku")).toMatchObject({ sizing: USUAL, exits: "ai" });
});

test("a brief that wants no order has its watch ask first, unless its user chose automatic entry over these words", () => {
  const brief = "Tanpa order: kabari saya bila emas naik";
  expect(configOf(filled({ brief }), "haiku").entry).toBe("ask");
  const config = watchConfig.parse(configOf(filled({ brief, ...entryFields("auto", brief) }), "haiku"));
  const again = firstForm({ name: "Emas", config }, USUAL);
  expect([config.entry, entryOf(again)]).toEqual(["auto", "auto"]);
  // Reopening records the saved brief as overruled, so "auto" lasts until other words that want no
  // order replace it.
  expect(entryOf({ ...again, brief: "Minggu ini jangan beli emas dulu" })).toBe("ask");
});

test("hours by day are kept in order, and an emptied day is not saved", () => {
  // Copying the empty day 3 onto day 1 empties it, after day 0 got both times.
  const week = withCopiedDay(withCopiedDay(withSlot({ 1: [{ at: "09:00" }] }, 1, { at: "08:00" }), 1, 0), 3, 1);
  const form = filled({ hours: "weekly", week });
  expect(configOf(form, "haiku").schedule.days).toEqual({ 0: [{ at: "08:00" }, { at: "09:00" }] });
  const next = nextRounds(form, Date.parse("2026-01-04T01:30Z"), 3);
  // The expected times are those of UTC+7: on Sunday 08:00 has passed at 01:30Z, so 09:00 comes
  // first, then both a week later.
  expect(next).toEqual(["2026-01-04T02:00Z", "2026-01-11T01:00Z", "2026-01-11T02:00Z"].map(Date.parse));
});

test("a model that the list lacks is kept, and shown as typed once the list has come", () => {
  const form = filled({ model: "own", typedModel: "own" });
  const list = { models: [{ value: "small", name: "Small", resolved: "" }], live: true };
  expect(modelChoice(form, undefined)).toMatchObject({ typed: false, model: "own" });
  expect(modelChoice(form, list)).toMatchObject({ typed: true, model: "own" });
  // A blank typed model falls back to the first of the list.
  expect(modelChoice({ ...form, typedModel: " " }, list).model).toBe("small");
});
