/*
 * Checks how the copies of alerts at an expert follow the alerts here, against a fake expert whose
 * whole state is the list `kept`. Every test starts with one alert "a" and its copy at 1.1,
 * changes the alert or the expert, lets the queued work finish and then compares that list.
 * Switches such as `isAway`, `refuses` and `losesAnswer` decide how the fake answers, and
 * `beforeEach` sets them back. Firing and offering to take back are mocked, so their calls can be
 * read.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { actorNow, asActor, touchAs } from "../../base/data/actor.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { offerTakeBack } from "../../base/widgets/take-back.tsx";
import { fireAlert } from "../monitor/fire.ts";
import { alertToasts } from "../monitor/toasts.ts";
import { AlertWatcher } from "../monitor/watcher.ts";
import { patchAlert, priceAlerts, removeAlert, returnAlert } from "../store.ts";
import { alertWith } from "../testing.ts";
import { startWatching, stopWatching } from "../watching.ts";
import {
  awaitCopy,
  copiesAmong,
  copyStaysText,
  forgetCopies,
  handOverCopies,
  placeCopy,
  setDueCopies,
  settleCopies,
  takeBackCopies,
  takeUpCopies,
} from "./copies.ts";
import { offerEaAlertBack } from "./offer-back.ts";
import { copiesOwed } from "./owed.ts";

// Vitest lifts these mocks above the imports, so the code under test gets them as well.
vi.mock("../../base/data/call-tool.ts", () => ({ callTool: vi.fn() }));
vi.mock("../monitor/fire.ts", () => ({ fireAlert: vi.fn() }));
vi.mock("../../base/widgets/take-back.tsx", () => ({ offerTakeBack: vi.fn() }));

/** The alerts' EURUSD, as their broker calls it. */
const OWN = "EURUSD.pro";
/**
 * An alert of the expert's own that is no copy and has to outlast whatever is done to the copies.
 * Its number makes the first copy number 10.
 */
const OTHER = { id: 9, kind: "price_above", symbol: OWN, threshold: 1.5, state: "active" };
const HOUR = 3_600_000;
/**
 * Names the symbol differently from `OWN`, so a copy is found again only if the expert's name for
 * it was noted.
 */
const PLACE = { account: "mine", symbol: "EURUSD" };
let kept: (typeof OTHER)[];
/**
 * While this is set every tool fails; without `hasPrice` only the symbol's info does, and alerts
 * can still be listed and deleted.
 */
let isAway: boolean;
let hasPrice: boolean;
let bid: number;
/** The next copy is set, but nobody hears of it. */
let losesAnswer: boolean;
/** The tool that the expert refuses. */
let refuses: string | undefined;
/** How far the bid went in each of the last minutes, the newest last. */
let highs: number[];

/**
 * A time by the broker's clock: `serverTime(9 * HOUR)` reads as six hours ago here, and is nine
 * hours ago only once the three hours are taken off.
 */
const serverTime = (ago: number) => new Date(Date.now() + 3 * HOUR - ago).toISOString();

/** An expert that numbers its alerts as they come. */
function expertAnswers(name: string, { which, value, ...fields }: Record<string, unknown>) {
  if (isAway) return { ok: false, error: "away" };
  // Refused before anything is done, so the list stays as it was.
  if (name === refuses) return { ok: false, error: "busy" };
  if (name === "get_symbol_info" && !hasPrice) return { ok: false, error: "no price" };
  if (name === "get_symbol_info") return { ok: true, data: { symbol: OWN, bid } };
  // This is the list itself, which a later `push` changes. A test that needs it as it was before
  // takes its own copy.
  if (name === "list_alerts") return { ok: true, data: kept };
  // The broker's clock is three hours ahead.
  if (name === "get_account_summary") return { ok: true, data: { server_time: serverTime(0) } };
  if (name === "get_candles") {
    // One candle a minute: with four highs they begin 4, 3, 2 and 1 minutes ago.
    const candles = highs.map((high, i) => ({
      ...{ time: serverTime((highs.length - i) * 60_000), high },
      ...{ low: bid, close: bid },
    }));
    return { ok: true, data: { candles } };
  }
  if (name === "delete_alert") kept = kept.filter(({ id }) => id !== which);
  if (name !== "set_alert") return { ok: true, data: {} };
  const { kind } = fields as typeof OTHER;
  // Counts on from the last one in the list, so a number comes back once its alert is gone: with 9
  // and 10 kept, and 10 removed, the next is 10 again. The list must never be empty here.
  const set = { id: kept.at(-1)!.id + 1, kind, symbol: OWN, threshold: Number(value), state: "active" };
  kept.push(set);
  // The alert is in the list by now, and only the answer fails, once.
  if (losesAnswer) {
    losesAnswer = false;
    return { ok: false, error: "lost" };
  }
  return { ok: true, data: set };
}

// The alert has to be in the store before its copy is placed, since the note of a copy also
// records what its alert waits for. With the bid at 1, the level 1.1 lies above it.
beforeEach(async () => {
  vi.stubGlobal("reportError", vi.fn());
  fakeStorage();
  isAway = false;
  hasPrice = true;
  bid = 1;
  losesAnswer = false;
  refuses = undefined;
  highs = [];
  kept = [OTHER];
  alertToasts.set([]);
  vi.mocked(callTool).mockImplementation(async (name, args) => expertAnswers(name, { ...args }) as never);
  priceAlerts.set([alertWith({ account: "mine" })]);
  await placeCopy("a", PLACE, { kind: "price_above", value: 1.1 });
});

/**
 * Lets the pending work finish, then compares the whole list in the order of arrival, with the
 * expert's own alert first. It doesn't look at states, so one that has rung counts too.
 */
async function keeps(...levels: string[]) {
  await settleCopies("mine");
  expect(kept.map(({ kind, threshold }) => `${kind} ${threshold}`)).toEqual(["price_above 1.5", ...levels]);
}

test("an expert's copy goes where its alert goes", async () => {
  await keeps("price_above 1.1");
  await patchAlert("a", { price: 0.9 });
  await keeps("price_below 0.9");
  await patchAlert("a", { state: "paused" });
  await keeps();
  await patchAlert("a", { state: "active" });
  await keeps("price_below 0.9");
  // The expert would ring at the level alone.
  await patchAlert("a", { and: [{ op: "gt", price: 0.8 }] });
  await keeps();
  await patchAlert("a", { and: undefined });
  await keeps("price_below 0.9");
  const [alert] = priceAlerts.get();
  // Without a price the expert can't tell its name for the symbol, so the copy is found by the
  // name noted when it was set.
  hasPrice = false;
  await removeAlert("a");
  await keeps();
  // Deleting did without a price, but setting needs the bid to tell from which side the level will
  // be reached.
  hasPrice = true;
  await returnAlert(alert);
  await keeps("price_below 0.9");
});

test("a copy goes by the window's own doing, also after an AI's press", async () => {
  vi.stubGlobal("addEventListener", vi.fn());
  touchAs({ source: "mcp" }, () => {});
  // The touch would otherwise outlast this test and mark the calls of later ones.
  onTestFinished(() => touchAs(undefined, () => {}));
  const asked: unknown[] = [];
  vi.mocked(callTool).mockImplementation(async (name, args) => {
    asked.push(actorNow());
    return expertAnswers(name, { ...args }) as never;
  });
  await removeAlert("a");
  await keeps();
  // The actor is put aside before the expert is first asked anything, not just before the
  // deletion.
  expect(asked[0]).toBeUndefined();
});

test("an alert for one way has no copy while the price stands beyond its level", async () => {
  for (const [op, back, copy] of [
    ["cross_down", 1.2, "price_below 1.1"],
    ["cross_up", 1, "price_above 1.1"],
  ] as const) {
    // The copy that it has waits for the other way.
    await patchAlert("a", { op });
    await keeps();
    // The bid is still on the wrong side, so this pass must find nothing due.
    await setDueCopies("mine", () => bid);
    expect(kept).toEqual([OTHER]);
    bid = back;
    await setDueCopies("mine", () => bid);
    // Looked at before `keeps`, which settles too and would set the copy itself if this pass had
    // not.
    expect(kept).toHaveLength(2);
    await keeps(copy);
  }
});

test("a new alert's copy can wait for the price, and one that its user deletes at the expert isn't set again", async () => {
  priceAlerts.set([alertWith({ id: "b", account: "mine", op: "cross_up", price: 0.9 }), ...priceAlerts.get()]);
  awaitCopy("b", PLACE);
  await keeps("price_above 1.1");
  bid = 0.8;
  await setDueCopies("mine", () => bid);
  await keeps("price_above 1.1", "price_above 0.9");
  const [, , { id }] = kept;
  // Taken before the alert goes: `forgetCopies` finds whose copy was deleted by looking in the
  // list that still has it.
  const listed = [...kept] as unknown as Parameters<typeof forgetCopies>[2];
  kept.pop();
  await forgetCopies("mine", [id], listed);
  // With its note gone, "b" isn't given a copy at the new level either, while "a" below still gets
  // its own.
  await patchAlert("b", { price: 0.95 });
  await setDueCopies("mine", () => bid);
  await keeps("price_above 1.1");
  await patchAlert("a", { price: 1.2 });
  await keeps("price_above 1.2");
});

test("a copy that an AI has deleted belongs to its alert again once its user puts it back", async () => {
  const listed = [...kept];
  const [copy] = kept.splice(1);
  await forgetCopies("mine", [copy.id], listed);
  await keeps();
  expect(copiesAmong("mine", listed)).toEqual([]);
  await patchAlert("a", { price: 1.2 });
  await keeps();
  // It comes back under another number at the old level 1.1. That level is how it is recognised;
  // it is then replaced by one at 1.2, where its alert has gone since.
  kept.push({ ...copy, id: 20 });
  await takeBackCopies("mine", [kept[1]]);
  await keeps("price_above 1.2");
  expect(copiesAmong("mine", kept)).toEqual([{ ea: kept[1].id, app: "a" }]);
});

test("one that its user has deleted at the expert can be put back, unless it has rung, and is its alert's copy again", async () => {
  const listed = [...kept] as unknown as [never, never];
  const [copy] = kept.splice(1);
  offerEaAlertBack({ ...copy, state: "fired" } as never, "mine");
  expect(offerTakeBack).not.toHaveBeenCalled();
  offerEaAlertBack(listed[1], "mine");
  await forgetCopies("mine", [copy.id], listed);
  await keeps();
  // Does what a press on the offer would do; the expert then sets the alert anew, and the copy is
  // taken up from there.
  await vi.mocked(offerTakeBack).mock.lastCall?.[0].back?.();
  await keeps("price_above 1.1");
  expect(copiesAmong("mine", kept)).toEqual([{ ea: kept[1].id, app: "a" }]);
});

test("who stops an alert is told of its copy while the terminal is away, and only then", async () => {
  const [alert] = priceAlerts.get();
  const isTold = () => copyStaysText(alert) !== undefined;
  startWatching("mine");
  expect(isTold()).toBe(false);
  stopWatching("mine");
  expect(isTold()).toBe(true);
  await removeAlert("a");
  // Once the expert has deleted it there is nothing left to warn of, even though the account is
  // still unwatched.
  await keeps();
  expect(isTold()).toBe(false);
});

test("a copy is changed once its terminal is back, and another alert that has its number now is left", async () => {
  isAway = true;
  await removeAlert("a");
  await keeps("price_above 1.1");
  isAway = false;
  // The same number now stands at 1.3, not at the noted 1.1, so it isn't taken for the copy and
  // must not be deleted.
  kept[1] = { ...kept[1], threshold: 1.3 };
  await keeps("price_above 1.3");
});

test("a copy that a new expert got again under another number still goes with its alert", async () => {
  // The number no longer fits, but symbol and level do, and that is enough while the alert still
  // waits there.
  kept[1].id = 4;
  await removeAlert("a");
  await keeps();
});

test("the main process isn't left to set a copy again that its expert has lost, and whose alert is gone", async () => {
  // The deletion is asked for by this number although the expert no longer lists it.
  const [{ id: which }] = kept.splice(1);
  await removeAlert("a");
  await keeps();
  expect(callTool).toHaveBeenCalledWith("delete_alert", { which, account: "mine" });
});

test("one that its expert has lost is given up before the new one can get its number", async () => {
  const [{ id: which }] = kept.splice(1);
  // Leaves out the calls that placed the first copy, so the order below is that of the change
  // alone.
  vi.mocked(callTool).mockClear();
  await patchAlert("a", { price: 1.2 });
  await keeps("price_above 1.2");
  const asked = vi.mocked(callTool).mock.calls.flatMap(([name]) => (/^(set|delete)/.test(name) ? name : []));
  expect(asked.slice(0, 2)).toEqual(["delete_alert", "set_alert"]);
  // The new copy has got the number of the lost one. Deleting that number afterwards would have
  // taken the new copy away.
  expect(kept[1].id).toBe(which);
});

test("the copy of an alert that has fired is left to ring", async () => {
  // The bid stands right at the level, so the copy may be about to ring as well.
  bid = 1.1;
  await patchAlert("a", { state: "fired" });
  await keeps("price_above 1.1");
  // Firing has cut the tie between alert and copy, so removing the alert no longer reaches it.
  await removeAlert("a");
  await keeps("price_above 1.1");
});

test.each(["has left", "was taken out"])("it doesn't ring later, where the price %s", async (how) => {
  // Read first, because one of the two cases replaces the list.
  const which = kept[1].id;
  // The main process would set it again.
  if (how === "was taken out") [kept, bid] = [[OTHER], 1.2];
  await patchAlert("a", { state: "fired" });
  await keeps();
  expect(callTool).toHaveBeenCalledWith("delete_alert", { which, account: "mine" });
});

test("an alert that is set again after it has fired gets a copy again", async () => {
  bid = 1.1;
  await patchAlert("a", { state: "fired" });
  await keeps("price_above 1.1");
  kept[1].state = "fired";
  bid = 1;
  await patchAlert("a", { state: "active" });
  await settleCopies("mine");
  // Only active copies are deleted, so the one that rang stays listed beside the new one at the
  // same level.
  expect(kept.map(({ threshold, state }) => `${threshold} ${state}`)).toEqual([
    "1.5 active",
    "1.1 fired",
    "1.1 active",
  ]);
});

describe("what the expert refuses is tried again while it is connected, and told until it takes that:", () => {
  beforeEach(() => {
    // Only the date is faked, so promises and timers still run while a test moves the clock. The
    // account is watched because refusals are told for watched accounts only.
    vi.useFakeTimers({ toFake: ["Date"] });
    startWatching("mine");
  });
  afterEach(() => {
    stopWatching("mine");
    vi.useRealTimers();
  });

  /** The watcher's next passes. */
  async function later(): Promise<void> {
    // A refused copy rests for a while before it is tried again; a minute on, it is due.
    vi.setSystemTime(Date.now() + 60_000);
    await setDueCopies("mine", () => bid);
  }
  const levels = () => kept.slice(1).map(({ threshold }) => threshold);
  const told = () => alertToasts.get().map(({ text }) => text);

  test("a copy at another level, for which the one before stays until then", async () => {
    refuses = "set_alert";
    await patchAlert("a", { price: 1.2 });
    await settleCopies("mine");
    // The first refusal isn't told yet. It takes a later try that fails too, and success then
    // replaces that text.
    expect(told()).toEqual([]);
    await setDueCopies("mine", () => bid);
    await patchAlert("a", { price: 1.3 });
    await settleCopies("mine");
    await later();
    expect(levels()).toEqual([1.1]);
    expect(told()).toEqual([expect.stringMatching(/^Belum terpasang di EA MetaTrader.*alert di 1,10000.*busy$/)]);
    refuses = undefined;
    await later();
    expect(levels()).toEqual([1.3]);
    expect(told()).toEqual(["Juga dipasang di EA MetaTrader."]);
  });

  test("that the one before is deleted, or that of an alert that is gone", async () => {
    refuses = "delete_alert";
    await patchAlert("a", { price: 1.2 });
    await settleCopies("mine");
    await patchAlert("a", { price: 1.3 });
    await settleCopies("mine");
    // Each new level was set although the old one couldn't be deleted, so 1.1 and 1.2 are both
    // still owed a deletion, and one pass sees to both.
    expect(levels()).toEqual([1.1, 1.2, 1.3]);
    refuses = undefined;
    await later();
    expect(levels()).toEqual([1.3]);
    refuses = "delete_alert";
    await removeAlert("a");
    await settleCopies("mine");
    await later();
    // The alert is gone and with it its digits, so the price is written with the decimals that the
    // level itself has.
    expect(told()[0]).toMatch(/^EA masih menyimpan alert di 1,3 /);
    refuses = undefined;
    await later();
    expect(levels()).toEqual([]);
  });

  test("a new alert's copy, but none that an AI has asked for: its user may have refused that", async () => {
    for (const [id, actor] of [["b", undefined] as const, ["c", { source: "mcp" }] as const]) {
      priceAlerts.set([alertWith({ id, account: "mine", price: 1.4 }), ...priceAlerts.get()]);
      refuses = "set_alert";
      await asActor(actor, () => placeCopy(id, PLACE, { kind: "price_above", value: 1.4 }));
      refuses = undefined;
      await later();
      // The same in both rounds: the copy of "b" comes on the next try, and that of "c" is given
      // up. The 1.4 already there isn't mistaken for the one asked for "c", since it was noted as
      // standing there before.
      expect(levels()).toEqual([1.1, 1.4]);
    }
  });

  test("a copy at a new level, where its user has deleted the old one to make room", async () => {
    refuses = "set_alert";
    await patchAlert("a", { price: 1.2 });
    await settleCopies("mine");
    const listed = [...kept] as unknown as Parameters<typeof forgetCopies>[2];
    const { id } = kept.pop()!;
    // The deleted copy was already to make way for 1.2, so only the old one is forgotten and the
    // new level still comes.
    await forgetCopies("mine", [id], listed);
    refuses = undefined;
    await later();
    expect(levels()).toEqual([1.2]);
  });
});

test("a copy whose answer was lost is found again, and stays the only one", async () => {
  losesAnswer = true;
  await patchAlert("a", { price: 1.2 });
  // The first pass sets 1.2 but hears nothing, so 1.1 stays. The second finds 1.2 in the list,
  // takes it as the copy and lets 1.1 go.
  await keeps("price_above 1.1", "price_above 1.2");
  await keeps("price_above 1.2");
  losesAnswer = true;
  // The same level as the expert's own alert, which was there before the question and so must be
  // neither adopted nor deleted with "b".
  priceAlerts.set([alertWith({ id: "b", account: "mine", price: 1.5 }), ...priceAlerts.get()]);
  expect(await placeCopy("b", PLACE, { kind: "price_above", value: 1.5 })).toMatchObject({ ok: false });
  await keeps("price_above 1.2", "price_above 1.5");
  await removeAlert("b");
  await keeps("price_above 1.2");
});

test.each([
  ["cross_up", "price_above", "fired", 1],
  // Set while the bid was above the level, it has rung on the way down.
  ["cross_up", "price_below", "active", 0],
] as const)("a %s alert whose copy rang as %s while nobody watched is %s", async (op, kind, state, told) => {
  await patchAlert("a", { op, notify: { ...priceAlerts.get()[0].notify, team: "look" } });
  // Changes the expert's record in place, as if the copy had rung nine hours ago.
  Object.assign(kept[1], { kind, state: "fired", changed: serverTime(9 * HOUR) });
  vi.mocked(fireAlert).mockClear();
  await takeUpCopies("mine");
  // Hearing the same news twice must not fire or count it again.
  await takeUpCopies("mine");
  expect(priceAlerts.get()[0]).toMatchObject({ state, count: told });
  // Its user reads that the team was left out.
  expect(priceAlerts.get()[0].noTeam).toBe(told ? true : undefined);
  expect(vi.mocked(fireAlert).mock.calls.map(([{ late }]) => late?.includes("Tim Trading AI tidak dimulai"))).toEqual(
    Array(told).fill(true),
  );
  expect(vi.mocked(fireAlert).mock.calls.map(([{ notify }]) => notify.team)).toEqual(Array(told).fill(undefined));
  const hoursAgo = vi.mocked(fireAlert).mock.calls.map(([{ at }]) => Math.round((Date.now() - at!) / HOUR));
  expect(hoursAgo).toEqual(Array(told).fill(9));
  // An alert that goes on gets a fresh copy beside the expert's own alert, which makes two; one
  // that has fired leaves only the latter.
  expect(kept.filter((one) => one.state === "active")).toHaveLength(2 - told);
});

test.each([
  ["before", 9, "fired", 1],
  ["only after", 7, "expired", 0],
] as const)(
  "an alert whose copy rang %s its end, while the program was closed, is told so",
  async (when, ago, state, told) => {
    // An account of its own for each case: which experts have been heard is remembered for as long
    // as the module lives, and "mine" has been heard in earlier tests.
    const place = { ...PLACE, account: when };
    priceAlerts.set([alertWith({ account: when, expires: Date.now() - 8 * HOUR })]);
    await placeCopy("a", place, { kind: "price_above", value: 1.1 });
    Object.assign(kept.at(-1)!, { state: "fired", changed: serverTime(ago * HOUR) });
    vi.mocked(fireAlert).mockClear();
    const watcher = new AlertWatcher(when);
    // Until the expert is heard, it is open whether the copy rang before the end eight hours ago.
    // The second pass comes when that is known.
    await watcher.pass();
    await takeUpCopies(when);
    await watcher.pass();
    expect(priceAlerts.get()[0].state).toBe(state);
    expect(fireAlert).toHaveBeenCalledTimes(told);
  },
);

test.each([
  ["has reached since", [1, 1.1, 1.25, 1.3], "fired", 2],
  ["had reached only before", [1.3, 1, 1, 1], "active", undefined],
])(
  "the program ended before the expert heard of a new level, which the price %s",
  async (_, went, state, minutesAgo) => {
    // The change has to date from before `performance.timeOrigin`, as if an earlier run had made
    // it. At 3.5 minutes it falls within the oldest of the four candles: a 1.3 there doesn't
    // count, while the 1.25 that began two minutes ago is the first to reach 1.2.
    vi.useFakeTimers({ toFake: ["Date"], now: performance.timeOrigin - 3.5 * 60_000 });
    onTestFinished(() => void vi.useRealTimers());
    isAway = true;
    await patchAlert("a", { price: 1.2 });
    await settleCopies("mine");
    vi.setSystemTime(performance.timeOrigin);
    [isAway, highs] = [false, went];
    vi.mocked(fireAlert).mockClear();
    await takeUpCopies("mine");
    expect(priceAlerts.get()[0].state).toBe(state);
    const at = vi.mocked(fireAlert).mock.calls.map(([fired]) => Math.round((Date.now() - fired.at!) / 60_000));
    expect(at).toEqual(minutesAgo === undefined ? [] : [minutesAgo]);
    await keeps(...(state === "active" ? ["price_above 1.2"] : []));
  },
);

test("a program that closes waits for what an expert has yet to hear, also where it has just refused that", async () => {
  startWatching("mine");
  onTestFinished(() => stopWatching("mine"));
  await settleCopies("mine");
  expect(copiesOwed.get()).toBe(false);
  refuses = "set_alert";
  await patchAlert("a", { price: 1.2 });
  const asked = settleCopies("mine");
  // Read before the work is awaited: it has to count as owed from the moment it is queued.
  expect(copiesOwed.get()).toBe(true);
  await asked;
  // The work is over, but the refused copy is still to be tried again.
  expect(copiesOwed.get()).toBe(true);
  refuses = undefined;
  await handOverCopies();
  expect(kept.map(({ threshold }) => threshold)).toEqual([1.5, 1.2]);
  expect(copiesOwed.get()).toBe(false);
});

test("an alert that still holds when the program opens is told as its copy rang: with that time, at its level", async () => {
  const [alert] = priceAlerts.get();
  // With the bid at 1 this condition already holds, so the watcher's first pass fires the alert
  // itself.
  priceAlerts.set([{ ...alert, op: "lt", notify: { ...alert.notify, team: "look" } }]);
  Object.assign(kept[1], { kind: "price_below", state: "fired", changed: serverTime(9 * HOUR) });
  vi.mocked(fireAlert).mockClear();
  await new AlertWatcher("mine").pass();
  // The pass doesn't wait for the expert to tell when the copy rang, so the call can come after
  // it.
  await vi.waitUntil(() => vi.mocked(fireAlert).mock.calls.length > 0);
  const [{ at, price, late, notify }] = vi.mocked(fireAlert).mock.calls[0];
  // The price is the level, not the bid of 1, and the team stays on, unlike where only the copy's
  // ringing is taken up.
  expect([Math.round((Date.now() - at!) / HOUR), price, notify.team]).toEqual([9, 1.1, "look"]);
  expect(late).toContain("saat ZUV tidak memantau");
  expect(priceAlerts.get()[0]).toMatchObject({ state: "fired", lastFired: at });
});
