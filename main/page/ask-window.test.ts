/*
 * Drives AskWindow with a push that records what the page would be told, while the test plays the
 * page through heard(), reply() and begin(). Fake timers let the limits run out at once. The
 * numbers in the expected pushes matter: they count up from 1 in each new AskWindow, and an answer
 * is matched by them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { AskWindow } from "./ask-window.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * With `hears` false the page isn't listening yet, so pushes queue up until the test calls heard()
 * itself.
 */
function window({ open = true, hears = true } = {}) {
  const sent: unknown[][] = [];
  const push = (...values: unknown[]) => void sent.push(values);
  const asking = new AskWindow({ push, open: () => open });
  if (hears) asking.heard();
  return { asking, sent };
}

test("answers find their questions in any order", async () => {
  const { asking, sent } = window();
  const [alerts, chart] = [asking.appAlerts({ op: "list" }), asking.ask("chart", "screen", { op: "ui" })];
  expect(sent).toEqual([
    ["onAlertRequest", 1, { op: "list" }],
    ["onChartRequest", 2, { op: "ui" }],
  ]);
  // The second question is answered first, so matching by order of asking would swap the two
  // results.
  asking.reply(2, { ok: true, data: "chart" });
  asking.reply(1, { ok: true, data: "alerts" });
  expect(await Promise.all([alerts, chart])).toEqual(["alerts", "chart"]);
});

test.each([
  [{ ok: false, error: "no chart is open" }, "no chart is open"],
  [{ ok: false }, "the app window could not handle the alert request"],
  [null, "the app window could not handle the alert request"],
])("a refusal reaches the asker: %j", async (reply, message) => {
  const { asking } = window();
  const answer = asking.ask("chart", "screen", { op: "rect" });
  asking.reply(1, reply);
  await expect(answer).rejects.toThrow(message);
});

test("what is asked while the page loads waits for it to listen, and nothing is asked twice", async () => {
  const { asking, sent } = window({ hears: false });
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when the timer fires.
  const early = expect(asking.ask("chart", "chart", { op: "view_set" }, 1000)).rejects.toThrow("in time");
  await vi.advanceTimersByTimeAsync(1000);
  await early;
  // The question that ran out of time took number 1 and left the queue with its timer, so these
  // two are 2 and 3.
  const asked = [asking.appAlerts({ op: "set" }), asking.ask("chart", "screen", { op: "ui" })];
  asking.tell("onNavigate", "pasar");
  expect(sent).toEqual([]);
  const heard = [
    ["onAlertRequest", 2, { op: "set" }],
    ["onChartRequest", 3, { op: "ui" }],
    ["onNavigate", "pasar"],
  ];
  asking.heard();
  expect(sent).toEqual(heard);
  // Both questions were heard by the page that is now gone, so they fail instead of being put to
  // the next one.
  asking.begin();
  for (const one of asked) await expect(one).rejects.toThrow("MAY have been done");
  asking.heard();
  expect(sent).toEqual(heard);
});

test("a question to the user is over with its page, and one that waits for the next page isn't", async () => {
  const { asking, sent } = window();
  const questions = ["ui_ask", "pin_ask"].map((op) => asking.ask("chart", "screen", { op }));
  asking.begin();
  for (const question of questions) await expect(question).rejects.toThrow("ask again if it is still wanted");
  // Asked after begin() and before heard(), this one is still in the queue, so the second begin()
  // leaves it waiting.
  const next = asking.ask("chart", "screen", { op: "ui_ask" });
  asking.begin();
  asking.heard();
  expect(sent.at(-1)).toEqual(["onChartRequest", 3, { op: "ui_ask" }]);
  asking.reply(3, { ok: true });
  await next;
});

test("a closed or silent window is told, and a late answer changes nothing", async () => {
  await expect(window({ open: false }).asking.appAlerts({ op: "list" })).rejects.toThrow(
    "The Zuvara window is closed, so its alerts cannot be reached. Open the window and try again.",
  );
  const { asking } = window();
  const late = expect(asking.ask("chart", "chart", { op: "view_set" }, 12_000)).rejects.toThrow(
    "the app window did not answer the request for its chart in time; try again",
  );
  await vi.advanceTimersByTimeAsync(12_000);
  await late;
  // Number 1 is no longer waiting, so this reply returns early.
  asking.reply(1, { ok: true });
});
