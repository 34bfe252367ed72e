/*
 * Checks the list of studies on a chart through its public operations, and reads results back from
 * storage or the store of removed studies rather than from the class. Each test gets fresh storage
 * and a clock that stands still until the test moves it. `chartWith` opens a list and adds studies
 * by id, one undo step for each; the tests then edit, undo or remove, and compare the ids that are
 * left, in order.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeStorage } from "../../base/state/testing.ts";
import { findStudy } from "../definitions.ts";
import { loadPairStudies, removedStudies } from "./stored-lists.ts";
import { StudyList } from "./study-list.ts";

let storage: Map<string, string>;
beforeEach(() => {
  storage = fakeStorage();
  // Edits merge by `Date.now()`, so time must pass only where a test says so.
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

const types = (pair = "") =>
  loadPairStudies(pair)
    .map(({ type }) => type)
    .join(" ");
const removed = () =>
  removedStudies
    .get()
    .map(({ type }) => type)
    .join(" ");
/**
 * Read anew at each call: a change replaces the study's object, so one held from before would show
 * old values.
 */
const first = () => loadPairStudies("")[0];

/**
 * `open` stores the list without making a step. An empty `names` splits into one empty string,
 * which the filter drops before it is looked up.
 */
function chartWith(names: string, pair = ""): StudyList {
  const studies = new StudyList(pair);
  studies.open();
  for (const name of names.split(" ").filter(Boolean)) studies.add(findStudy(name)!);
  return studies;
}

test("a study that is added with its settings goes at one step back", () => {
  const studies = chartWith("rsi");
  studies.add(findStudy("ema")!, { inputs: { n: 50 } });
  expect(loadPairStudies("")[1].inputs).toMatchObject({ n: 50, src: "close" });
  studies.undo();
  expect(types()).toBe("rsi");
});

test("edits of one thing in quick succession are one step", () => {
  const studies = chartWith("rsi");
  const { uid } = first();
  // The first three edits are 1400 ms apart, under the limit of 1500, and each restarts the wait,
  // so they merge. The fourth comes after 1600 ms and starts a new step.
  for (const [height, wait] of [
    [140, 1400],
    [150, 1400],
    [160, 1600],
    [170, 0],
  ]) {
    studies.patch(uid, { height });
    vi.advanceTimersByTime(wait);
  }
  // Another tag, so a new step though no time has passed; it also parts the height of 180 from
  // that of 170.
  studies.patch(uid, { inputs: { n: 5 } });
  studies.patch(uid, { height: 180 });
  const heights = [1, 2, 3, 4].map(() => {
    studies.undo();
    return first().height;
  });
  expect(heights).toEqual([170, 170, 160, 130]);
});

test("a hundred steps are kept; what changes nothing, and folding, make none", () => {
  const studies = chartWith("rsi");
  const { uid } = first();
  // With the add that makes 101 steps, so the add falls off the far end. Were it kept, the last
  // undo would leave no study to look at.
  for (let i = 0; i < 100; i++) studies.act(uid, "hide");
  studies.act(uid, "up");
  studies.patch(uid, { height: 130 });
  studies.act(uid, "fold");
  for (let i = 0; i < 101; i++) studies.undo();
  expect(first()).toMatchObject({ hidden: false, collapsed: true });
});

test("the stamps tell which step is next, and a new change ends the way forward", () => {
  const studies = chartWith("sma rsi");
  const { newest } = studies.peek();
  studies.undo();
  // The stamp of the undo itself is `newest + 1`, so the next change gets `newest + 2`.
  expect(studies.peek()).toEqual({ undo: newest - 1, redo: newest + 1, newest });
  studies.hideAll();
  expect(studies.peek()).toEqual({ undo: newest + 2, redo: 0, newest: newest + 2 });
});

test("removed studies are remembered, five at most, until they are back", () => {
  const studies = chartWith("sma ema bb rsi macd atr");
  studies.removeAll();
  expect(removed()).toBe("sma ema bb rsi macd");
  studies.undo();
  expect(removed()).toBe("");
  const all = loadPairStudies("");
  studies.redo();
  studies.replace(all);
  expect(removed()).toBe("");
  studies.removeAll();
  studies.add(findStudy("rsi")!);
  studies.hideAll();
  studies.remove(first().uid);
  // The rsi added later takes the place of the remembered one, as equal type and inputs count as
  // the same study.
  expect(removed()).toBe("rsi sma ema bb macd");
  expect(studies.restore(removedStudies.get()[0].uid)).toBe(true);
  expect([types(), first().hidden, removed()]).toEqual(["rsi", false, "sma ema bb macd"]);
});

test("a full chart takes no more, and forgets nothing for it", () => {
  const studies = chartWith("rsi");
  const { uid } = first();
  studies.remove(uid);
  for (let i = 0; i < 30; i++) studies.add(findStudy("sma")!);
  // `restore` forgets a removed study only after it was appended, so a refusal leaves it there to
  // try again.
  expect([studies.add(findStudy("ema")!), studies.restore(uid), removed()]).toEqual([false, false, "rsi"]);
});

test("panes move among panes only", () => {
  const studies = chartWith("rsi sma macd");
  const [rsi, sma] = loadPairStudies("");
  // The sma is drawn on the price, not in a pane: it can't move, and the rsi then trades places
  // with the macd across it.
  studies.act(sma.uid, "down");
  studies.act(rsi.uid, "down");
  expect(types()).toBe("macd sma rsi");
});

test("a pair begins with the list of all pairs, and one that was emptied stays empty", () => {
  const shared = chartWith("sma");
  // Opening copies the shared list to the pair, so the rsi added afterwards reaches only pairs
  // without a list of their own.
  const own = chartWith("", "EURUSD");
  shared.add(findStudy("rsi")!);
  expect([types("EURUSD"), types("XAUUSD")]).toEqual(["sma", "sma rsi"]);
  own.removeAll();
  expect([types("EURUSD"), storage.get("zuv.studies:EURUSD")]).toEqual(["", "[]"]);
});

test.each([
  ["{", ""],
  ['{"uid":"a","type":"sma"}', ""],
  [
    '[{"uid":"a","type":"gone"},{"type":"sma"},7,{"uid":"b","type":"rsi","style":4},{"uid":"c","type":"script:9"}]',
    "rsi script:9",
  ],
])("of %s, what can be used is kept", (text, kept) => {
  // Fills the shared list, to show that unreadable text gives an empty list and not the shared
  // one.
  chartWith("ema");
  storage.set("zuv.studies:X", text);
  expect(types("X")).toBe(kept);
});

test("the study of a deleted script returns to its place with the script, and not once the user has removed it", () => {
  const studies = chartWith("rsi ema sma");
  const passes = (has: boolean) => studies.keepOnly(({ type }) => has || type !== "ema");
  // The second pass finds the ema already gone and must still carry its place over.
  for (const has of [false, false]) passes(has);
  expect(types()).toBe("rsi sma");
  passes(true);
  expect(types()).toBe("rsi ema sma");
  studies.remove(loadPairStudies("")[1].uid);
  passes(true);
  expect(types()).toBe("rsi sma");
});
