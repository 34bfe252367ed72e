/*
 * Takes the alert dialog's logic along its path without rendering it: a draft becomes choices, the
 * choices give a first form, typed rows are read into conditions, and submitAlertDialog checks,
 * stores and, where asked, copies the alert to the expert. Outcomes are read from the answer's
 * text, the calls to the mocked callTool and the shared priceAlerts store. Further tests cover the
 * questions before saving, and edits that were left and are taken up again. The current account
 * key is shared too, so tests that set it put it back.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { asActor } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { setCurrentAccountKey } from "../../base/state/account-key.ts";
import { isOvertaken, NO_EDITS, withTyped } from "../../base/state/edits.ts";
import { fakeStorage, fillStorage } from "../../base/state/testing.ts";
import { DEFAULT_ALERT_NOTIFY, type PriceAlert } from "../records.ts";
import { addAlert, patchAlert, priceAlerts } from "../store.ts";
import { alertWith, studySource } from "../testing.ts";
import { notStoredText } from "../words.ts";
import { type AlertDialogDraft, choicesOf, draftOfAlert } from "./draft.ts";
import {
  type AlertForm,
  eaCopyOf,
  farText,
  firstForm,
  hasHappened,
  previewSummary,
  submitAlertDialog,
  withPlaceholder,
} from "./form.ts";
import { leave, takeUp } from "./left.ts";
import { type ConditionRowForm, changeMainRow, EXTRA_ROW, firstRow, readConditionRow } from "./row-form.ts";

vi.mock("../../base/data/call-tool.ts", () => ({ callTool: vi.fn() }));
// The PIN is granted throughout, so no refusal in these tests comes from it.
vi.mock("../../pin/state.ts", () => ({ requireAiPin: async () => true }));

/**
 * Months count from zero: this is noon on 10 June, local time, so the typed date 2026-06-09 is
 * past wherever the tests run.
 */
const NOW = new Date(2026, 5, 10, 12).getTime();
const MACD = studySource("macd", "macd");
const GOLD = { symbol: "XAUUSD", tf: "H1", digits: 2, price: 2000, lines: [{ drawing: 7, name: "Trend" }] };
const gold = choicesOf(GOLD);
const euro = choicesOf({ symbol: "EURUSD", tf: "H1", digits: 5, price: 1.1, sources: [MACD] });

/**
 * Opens a form on the draft, lays the changes over it and submits. The changes replace whole
 * fields, so a new `main` must be a complete row. The bid of 1990 puts gold's level of 2000 above
 * the price.
 */
function save(draft: AlertDialogDraft, changes: Partial<AlertForm> = {}) {
  const choices = choicesOf(draft);
  return submitAlertDialog({ ...firstForm(choices), ...changes }, choices, {
    bid: 1990,
    telegramReady: false,
    now: NOW,
  });
}

// The store is cleared as well as the storage, since it lives in a module that all these tests
// share. After the reset callTool answers undefined until a test gives it an answer.
beforeEach(() => {
  fakeStorage();
  priceAlerts.clear();
  vi.mocked(callTool).mockReset();
});

// The reason given as `unwatched` takes the place of the sentence that the alert is being watched;
// the second answer is compared whole to show that.
test("an alert that nobody watches for now isn't told as watched", async () => {
  const saved = (unwatched?: string) =>
    submitAlertDialog(firstForm(gold), gold, { bid: undefined, telegramReady: false, now: NOW, unwatched });
  expect((await saved()).text).toContain("Dipantau selama aplikasi berjalan.");
  expect((await saved("MT5 is away.")).text).toBe("Alert dipasang: XAUUSD Melintas 2.000,00. MT5 is away.");
});

// Figures are read with a decimal comma or point, but "2.350" could be 2350 or 2.35 and is
// refused, while "2.350,50" is clear. Rounding to gold's two digits comes before the checks:
// 0,0001 becomes 0, which is no price, and 1999,999 becomes 2000, which leaves no room below the
// upper edge. A channel drops the line that the row followed, and 2.6 bars become 3.
test.each<[Partial<ConditionRowForm>, object | RegExp]>([
  [{ price: "1,5" }, { op: "cross", price: 1.5 }],
  [{ price: "2.350,50" }, { op: "cross", price: 2350.5 }],
  [{ price: "2.350" }, /^Angka ini tidak terbaca/],
  [{ price: "0,0001" }, /^Isi harga/],
  [
    { line: 7, price: "" },
    { op: "cross", price: 0, line: { drawing: 7, name: "Trend" } },
  ],
  [
    { op: "inside", price2: "1990", line: 7 },
    { op: "inside", price: 2000, price2: 1990 },
  ],
  [{ op: "inside", price2: "1999,999" }, /^Isi batas bawah/],
  [{ op: "inside" }, /^Isi batas bawah/],
  [
    { op: "move_up", price: "5", bars: "2.6" },
    { op: "move_up", price: 5, bars: 3 },
  ],
  [{ op: "move_up", price: "5", bars: "101" }, /^Isi jumlah bar/],
  [{ op: "move_up", price: "0" }, /^Isi jarak/],
])("a row on the price, %j", (typed, read) => {
  const row = { ...firstRow(gold), ...typed };
  // A refusal comes back as a string to show, a readable row as the condition itself.
  expect(readConditionRow(row, gold)).toEqual(read instanceof RegExp ? expect.stringMatching(read) : read);
});

// The row names its source by place, so the same row reads MACD in `euro` and OBV in `obv`.
// "12.500" is as unclear here as for a price; the decimal comma in "-12.500,00" settles it.
test("a study's value may be below zero, and keeps the study's digits", () => {
  const row = { ...firstRow(euro), src: 0, price: "-0,00042" };
  expect(readConditionRow(row, euro)).toEqual({ op: "cross", price: -0.00042, source: MACD });
  expect(readConditionRow({ ...row, price: " " }, euro)).toMatch(/^Isi nilai/);
  const obv = choicesOf({ ...GOLD, sources: [studySource("obv", "obv")] });
  expect(readConditionRow({ ...row, price: "12.500" }, obv)).toMatch(/^Angka ini tidak terbaca/);
  expect(readConditionRow({ ...row, price: "-12.500,00" }, obv)).toMatchObject({ price: -12_500 });
});

// A distance is no level, so neither may be carried over as the other: the 5 typed for the move
// gives way to the draft's 2000, with 1990 proposed below it.
test("the fields follow the kind: a move forgets the level, a channel proposes its lower edge", () => {
  const move = changeMainRow(firstRow(gold), { op: "move_up" }, gold);
  expect(move.price).toBe("");
  const channel = changeMainRow({ ...move, price: "5" }, { op: "enter" }, gold);
  expect(readConditionRow(channel, gold)).toEqual({ op: "enter", price: 2000, price2: 1990 });
});

// An emptied price falls back to the draft's 2000. A distance or a study's value has no such
// starting figure, so a dash stands for it.
test.each<[Partial<ConditionRowForm>, string]>([
  [{ price: "" }, "XAUUSD Melintas 2.000,00"],
  [{ op: "move_up", price: "" }, "XAUUSD Bergerak naik – dalam 3 bar"],
  [{ src: 0, price: "" }, "MACD Melintas –"],
])("the name that is suggested before there is a figure, %j: %s", (typed, name) => {
  const choices = choicesOf({ ...GOLD, sources: [{ ...MACD, name: "MACD" }] });
  expect(previewSummary({ ...firstForm(choices), main: { ...firstRow(choices), ...typed } }, choices)).toBe(name);
});

// Telegram is ticked in the last case but isn't ready in `save`, and the team's task is blank, so
// together they count as no way to be told.
test.each<[Partial<AlertForm>, RegExp]>([
  [{ extras: [EXTRA_ROW] }, /^Syarat tambahan: Isi harga/],
  [{ expiry: "date" }, /^Pilih tanggal/],
  [{ expiry: "date", date: "2026-06-09" }, /sudah lewat/],
  [
    { notify: { toast: false, sound: "", seconds: 0, system: false, telegram: true, team: " " } },
    /paling sedikit satu/,
  ],
])("nothing is stored of a form with %j", async (changes, refusal) => {
  expect(await save(GOLD, changes)).toEqual({ ok: false, text: expect.stringMatching(refusal) });
  expect(priceAlerts.get()).toEqual([]);
});

// The two figures are the bid when the condition was typed and the bid at saving. From 1995 to
// 2002 the price has passed 2000 upwards, which answers a plain crossing but not a crossing down;
// from 2000 to 1989 it has left the channel of 1990 to 2010. A followed line has no typed level to
// compare.
test.each<[Partial<ConditionRowForm>, number, number, boolean]>([
  [{}, 1995, 2002, true],
  [{}, 1995, 1999, false],
  [{ op: "cross_down" }, 1995, 2002, false],
  [{ op: "exit", price: "2010", price2: "1990" }, 2000, 1989, true],
  // They fire at once.
  [{ op: "gt" }, 1995, 2002, false],
  [{ line: 7 }, 1995, 2002, false],
])("what %j waits for, from %d to %d, has happened: %s", (typed, before, bid, happened) => {
  const form = { ...firstForm(gold), main: { ...firstRow(gold), ...typed } };
  expect(hasHappened(form, gold, before, bid)).toBe(happened);
});

// One far edge is enough for a channel: 2000 is near, but 10 is not. A level of 1100 passes
// without a question although it is 45% below the price.
test.each<[Partial<ConditionRowForm>, boolean]>([
  [{ op: "cross_down", price: "10" }, true],
  [{ op: "inside", price2: "10" }, true],
  [{ price: "1.100,00" }, false],
  // Distances; the second was meant as pips.
  [{ op: "move_down", price: "10" }, false],
  [{ op: "move_up", price: "500" }, true],
  [{ line: 7, price: "" }, false],
])("a figure that gold at 2000 seems never to reach is asked about, %j: %s", (typed, asks) => {
  const form = { ...firstForm(gold), main: { ...firstRow(gold), ...typed } };
  expect(farText(form, gold, 2000) !== undefined).toBe(asks);
  // The same row as a further condition must get the same answer.
  const extra = { ...firstForm(gold), extras: [form.main] };
  expect(farText(extra, gold, 2000) !== undefined).toBe(asks);
});

// The RSI runs from 0 to 100, so 700 and a lower edge of -5 are out of reach, while 100 itself is
// allowed. 0.3 lies inside the range and is still asked about. The MACD has no such range, so 700
// passes there.
test.each<[Partial<ConditionRowForm>, boolean]>([
  [{ price: "700" }, true],
  [{ price: "0.3" }, true],
  [{ op: "inside", price: "70", price2: "-5" }, true],
  [{ price: "100" }, false],
  [{ src: 1, price: "700" }, false],
])("a value that the RSI never comes to is asked about, also while no price is known, %j: %s", (typed, asks) => {
  const choices = choicesOf({ ...GOLD, sources: [studySource("rsi", "rsi"), MACD] });
  const form = { ...firstForm(choices), main: { ...firstRow(choices), src: 0, ...typed } };
  expect(farText(form, choices, undefined) !== undefined).toBe(asks);
});

// Typed anew, a level of 10 would be asked about, as the table for gold shows; here it is the
// alert's stored level, and the form is unchanged.
test("a far level that an alert already had isn't asked about again", () => {
  const choices = choicesOf(draftOfAlert(alertWith({ price: 10 })));
  expect(farText(firstForm(choices), choices, 2000)).toBeUndefined();
});

// The copy is asked for, yet no tool is called: storing comes first, and its failure ends the
// save.
test("an alert that can't be stored isn't told as set, nor copied to the expert", async () => {
  fillStorage();
  expect(await save(GOLD, { eaCopy: true })).toEqual({ ok: false, text: notStoredText() });
  expect(callTool).not.toHaveBeenCalled();
});

// The bid decides the direction: from 2010 the price must fall to 2000, hence price_below. At
// exactly 2000 there is no direction, and without an account no copy. With an account the same
// form gives a copy whose kind is still open. An alert for every firing, or one that follows a
// line, gets none.
test("the expert gets a copy of a plain level only, and its refusal leaves the alert set", async () => {
  const form = firstForm(gold);
  expect(eaCopyOf(form, gold, 2010)?.kind).toBe("price_below");
  expect(eaCopyOf(form, gold, 2000)).toBeUndefined();
  // It waits for the price to leave the level, or to come back; what holds already fires at once.
  const own = { ...gold, account: "mine" };
  expect(eaCopyOf(form, own, 2000)).toMatchObject({ kind: undefined });
  expect(eaCopyOf({ ...form, main: { ...form.main, op: "cross_up" } }, own, 2010)).toMatchObject({ kind: undefined });
  const above = { ...form, main: { ...form.main, op: "gt" } } as const;
  expect(eaCopyOf(above, own, 2010)).toBeUndefined();
  const forTeam = { ...above, notify: { ...form.notify, team: "Look" } };
  expect(eaCopyOf(forTeam, own, 2010)).toMatchObject({ kind: undefined });
  // Ticked while MT5 was there: it gets the copy once it is back.
  expect(eaCopyOf({ ...form, eaCopy: true }, own, undefined)).toMatchObject({ kind: undefined, value: 2000 });
  expect(eaCopyOf(form, own, undefined)).toBeUndefined();
  expect(eaCopyOf({ ...form, trigger: "every" }, gold, 2010)).toBeUndefined();
  expect(eaCopyOf({ ...form, main: { ...form.main, line: 7 } }, gold, 2010)).toBeUndefined();

  vi.mocked(callTool).mockResolvedValue({ ok: false, error: "too many" });
  // This message equals the suggested summary, so it is stored as empty. The bid of 1990 lies
  // below the level, which makes the copy a price_above.
  const saved = await save(GOLD, { eaCopy: true, message: "XAUUSD Melintas 2.000,00" });
  expect(saved).toEqual({ ok: true, text: expect.stringContaining("Di EA gagal dipasang: too many") });
  expect(callTool).toHaveBeenCalledWith("set_alert", { kind: "price_above", value: 2000, symbol: "XAUUSD" });
  expect(priceAlerts.get()).toMatchObject([{ price: 2000, message: "", state: "active" }]);
});

// choicesOf reads the current account once, at opening, so the switch to another before submitting
// changes nothing. For a change, the alert's own account wins.
test("an alert and its copy belong to the account on which the dialog was opened; a change leaves them there", async () => {
  vi.mocked(callTool).mockResolvedValue({ ok: true, data: [] as never });
  setCurrentAccountKey("mine");
  const choices = choicesOf(GOLD);
  setCurrentAccountKey("other");
  const circumstances = { bid: 1990, telegramReady: false, now: NOW };
  await submitAlertDialog({ ...firstForm(choices), eaCopy: true }, choices, circumstances);
  expect(callTool).toHaveBeenCalledWith("set_alert", expect.objectContaining({ account: "mine" }));
  await save(draftOfAlert(priceAlerts.get()[0]), { name: "New" });
  expect(priceAlerts.get()).toMatchObject([{ name: "New", account: "mine" }]);
  setCurrentAccountKey(undefined);
});

// The draft is taken before the firing, so its `edit` is out of date when saved. The count and
// time of the firing must come from the store. The lower edge goes with the old kind, and the week
// is counted anew from now.
test("a change keeps a firing that came while the dialog was open, and drops what the old condition had", async () => {
  const channel = alertWith({ op: "inside", price: 1.2, price2: 1.1, expiry: "week", expires: 5 });
  void addAlert(channel);
  void patchAlert("a", { state: "fired", count: 1, lastFired: 99 });
  await save(draftOfAlert(channel), { main: { ...EXTRA_ROW, price: "1.3" } });
  const changed = { op: "gt", price: 1.3, price2: undefined, expires: NOW + 7 * 86_400_000 };
  expect(priceAlerts.get()).toEqual([{ ...channel, ...changed, count: 1, lastFired: 99 }]);
});

// Only what was typed can be overtaken. The main row was typed, so a new level of 1.4 clashes with
// it; the message was not, and a firing changes no typed field.
test.each<[string, Partial<PriceAlert>, boolean]>([
  ["a firing and another text", { state: "fired", count: 1, lastFired: 99, message: "New" }, false],
  ["another level", { price: 1.4 }, true],
])("%s, with %j, overtakes a level that is being typed: %s", (_, changes, overtaken) => {
  const formOf = (edit: PriceAlert) => firstForm(choicesOf(draftOfAlert(edit)));
  const first = formOf(alertWith({ price: 1.2 }));
  const edits = withTyped(NO_EDITS, first, { main: { ...first.main, price: "1.3" } });
  expect(isOvertaken(formOf(alertWith({ price: 1.2, ...changes })), edits)).toBe(overtaken);
});

// What wasn't touched must not go through the typed checks again: 400 bars would be refused if
// typed, since 101 already is. An expiry at 11:59:59 must keep its exact time instead of being
// worked out again from its date.
test.each([
  alertWith({ op: "event", price: 0, event: "cross", source: studySource("macd", "") }),
  alertWith({ op: "move_down", price: 0.002, bars: 400, name: "n".repeat(80) }),
  alertWith({ price: 0, line: { drawing: 3, name: "Ray" }, and: [{ op: "lt", price: 0, source: MACD }] }),
  // Its end was chosen in another time zone.
  alertWith({ expiry: "date", expires: new Date(2026, 6, 1, 11, 59, 59).getTime(), notify: DEFAULT_ALERT_NOTIFY }),
])("saved untouched, an alert stays as it was: $op", async (alert) => {
  void addAlert(alert);
  expect((await save(draftOfAlert(alert))).ok).toBe(true);
  expect(priceAlerts.get()).toEqual([alert]);
});

test("an alert that its user has paused stays so when it is edited; a fired one is set again", async () => {
  void addAlert(alertWith({ state: "paused" }));
  // A function, so that each save starts from the alert as stored by then.
  const edited = () => draftOfAlert(priceAlerts.get()[0]);
  expect((await save(edited(), { message: "New" })).text).toMatch(/Masih dijeda\.$/);
  expect(priceAlerts.get()).toMatchObject([{ message: "New", state: "paused" }]);
  void patchAlert("a", { state: "fired" });
  await save(edited(), { message: "Newer" });
  expect(priceAlerts.get()).toMatchObject([{ message: "Newer", state: "active" }]);
});

test.each<[string, Partial<PriceAlert>, Partial<AlertForm>, boolean]>([
  ["without the team", {}, { notify: DEFAULT_ALERT_NOTIFY }, true],
  ["while it is paused", { state: "paused" }, {}, true],
  ["with the team", {}, {}, false],
])("what an alert saved %s tells of the case that it has opened", async (_, fields, changes, told) => {
  // "analysing" is not among the statuses with which caseGoesOnText stays silent, so the case
  // counts as still going on. Other tools fail here.
  vi.mocked(callTool).mockImplementation(async (name) =>
    name === "get_team_case" ? { ok: true, data: { id: 7, status: "analysing" } as never } : { ok: false, error: "" },
  );
  const notify = { ...DEFAULT_ALERT_NOTIFY, team: "Look" };
  const alert = alertWith({ state: "fired", account: "mine", case: 7, notify, ...fields });
  void addAlert(alert);
  const { ok, text } = await save(draftOfAlert(alert), changes);
  expect([ok, text.includes("#7")]).toEqual([true, told]);
});

test("a new alert that was left comes back whole over a later opening, and over no other account, symbol or price", () => {
  const rsi = studySource("rsi", "rsi");
  const choices = choicesOf({ ...GOLD, sources: [rsi, MACD] });
  const { main, notify } = firstForm(choices);
  const extras = [{ ...EXTRA_ROW, src: 1, price: "0" }];
  const typed = { main: { ...main, op: "gt", line: 7 }, extras, notify: { ...notify, team: "Look" } } as const;
  leave(choices, withTyped(NO_EDITS, firstForm(choices), typed), 1990);

  const later = { ...GOLD, tf: "M15", price: 2100, sources: [rsi], lines: [] };
  const back = takeUp(later);
  expect(back).toMatchObject({ restored: true, bid: 1990, choices: { tf: "H1", price: 2100 } });
  // For a new alert the whole form comes back, including fields that weren't touched.
  expect(back.edits.typed).toEqual({ ...firstForm(choices), ...typed });
  expect(readConditionRow(extras[0], back.choices)).toEqual({ op: "gt", price: 0, source: MACD });
  expect(readConditionRow(typed.main, back.choices)).toMatch(/^Garisnya sudah dihapus/);

  // A level chosen on the chart is a wish of its own, which older edits must not cover.
  for (const other of [{ isAtPrice: true }, { symbol: "XAGUSD" }]) {
    expect(takeUp({ ...later, ...other }).restored).toBe(false);
  }
  setCurrentAccountKey("other");
  expect(takeUp(later).restored).toBe(false);
  setCurrentAccountKey(undefined);
});

// For a change only the typed main row comes back; the new name is taken from the alert. The level
// was changed to 1.2 elsewhere, so the typed 1.3 no longer stands on what its user saw.
test("a change that was left comes back alone, and knows what was changed elsewhere since", () => {
  const choices = choicesOf(draftOfAlert(alertWith()));
  const { main } = firstForm(choices);
  leave(choices, withTyped(NO_EDITS, firstForm(choices), { main: { ...main, price: "1.3" } }), undefined);
  const back = takeUp(draftOfAlert(alertWith({ price: 1.2, name: "New" })));
  expect(back.edits.typed).toEqual({ main: { ...main, price: "1.3" } });
  expect(isOvertaken(firstForm(back.choices), back.edits)).toBe(true);
});

test("a line that the chart has lost must be replaced first", async () => {
  const edit = alertWith({ price: 0, line: { drawing: 3, name: "Ray" } });
  expect((await save({ ...GOLD, edit })).text).toMatch(/^Garisnya sudah dihapus/);
});

// `enterAlone` is the text to answer with when Enter was pressed without the button. It stops the
// save only where the alert has a task for the team.
test("Enter alone sets no alert that lets the team trade, and any other", async () => {
  const form = firstForm(gold);
  const byEnter = { bid: 1990, telegramReady: false, now: NOW, enterAlone: "Press the button" };
  const toTeam = { ...form, notify: { ...form.notify, team: "look for a setup" } };
  expect(await submitAlertDialog(toTeam, gold, byEnter)).toEqual({ ok: false, text: "Press the button" });
  expect(priceAlerts.get()).toEqual([]);
  expect((await submitAlertDialog(form, gold, byEnter)).ok).toBe(true);
});

// The caret stands right after "at", so a space is put in first: 2 + 1 + 9 characters leave it at
// 12, behind the placeholder. After "at " no second space is added.
test("a placeholder goes in at the caret, apart from the word before it", () => {
  expect(withPlaceholder("at now", 2, "{{harga}}")).toEqual({ text: "at {{harga}} now", caret: 12 });
  expect(withPlaceholder("at ", 3, "{{harga}}").text).toBe("at {{harga}}");
});

// The mark follows the latest save: it is set under the MCP actor and cleared when the user saves
// the alert again.
test("whoever saves the dialog stands for its words", async () => {
  await asActor({ source: "mcp" }, () => save(GOLD, { name: "Margin call" }));
  expect(priceAlerts.get()).toMatchObject([{ name: "Margin call", byAi: true }]);
  await save(draftOfAlert(priceAlerts.get()[0]), { name: "Mine" });
  expect(priceAlerts.get()).toMatchObject([{ name: "Mine", byAi: undefined }]);
});
