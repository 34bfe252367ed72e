/*
 * Exercises `UiSteps` with a fake clock and replaceable permissions, each call running inside
 * `begin` so that the class finds out by itself who is calling. The session, the steps of the last
 * minute, the changes made by each AI and the marks of a stop or a limit live on in one instance,
 * so each expectation depends on the calls before it.
 */
import { beforeEach, expect, test } from "vitest";
import { begin, type Caller, callerNamed } from "../../core/call/call.ts";
import { PAPER_RULES } from "../../core/risk/paper-account.ts";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import type { UiPermissions } from "../../shared/settings.ts";
import { UiSteps } from "./ui-steps.ts";

let now: number;
let scheduledAt: number;
let permissions: UiPermissions;
let steps: UiSteps;

beforeEach(() => {
  now = 1_000_000;
  scheduledAt = 0;
  permissions = PERMS_DEFAULT;
  // Built anew at each call, so permissions replaced in the middle of a test apply from the next
  // step on.
  const rules = () => ({ ...PAPER_RULES, permissions });
  steps = new UiSteps({ rules, scheduledAt: () => scheduledAt, now: () => now });
});

const step = (op: string, source: string) => begin(callerNamed(source), () => steps.begin(op));
const allow = (perms: Partial<UiPermissions>) => {
  permissions = { ...PERMS_DEFAULT, ...perms };
};

test("one AI at a time operates the window, until 30 s after its last step; others may look", () => {
  step("ui_highlight", "chat");
  now += 29_999;
  expect(() => step("ui_click", "terminal")).toThrow("another AI (AI Chat) is operating the app right now");
  expect(step("ui_wait", "mcp")).toEqual({});
  now += 1;
  expect(step("ui_click", "terminal")).toEqual({ fresh: true });
  expect(step("ui_click", "terminal")).toEqual({});
});

test("two AIs from outside are told apart by their names, and not by their connections", () => {
  const click = (name: string, session: string) => {
    const by: Caller = { kind: "ai", client: "mcp", name, session };
    return begin(by, () => steps.begin("ui_click"));
  };
  expect(click("careful", "1")).toEqual({ fresh: true });
  expect(click("careful", "2")).toEqual({});
  expect(() => click("sloppy", "3")).toThrow("another AI (“careful”) is operating the app right now");
  // Also ends the session, as it belongs to this AI; that is why the other one gets in at once,
  // without the 30 s.
  steps.stopped("mcp:careful");
  expect(() => click("careful", "4")).toThrow("the user stopped it");
  expect(click("sloppy", "3")).toEqual({ fresh: true });
});

test("an AI that its user stopped is kept out for 20 s, and no other one is", () => {
  step("ui_click", "mcp");
  steps.stopped("mcp");
  expect(() => step("ui_click", "mcp")).toThrow("the user stopped it");
  expect(() => begin(callerNamed("mcp"), () => steps.checkMayChange())).toThrow("the user stopped it");
  // Looking returns before the check for a stop, so it still works.
  expect(step("ui_wait", "mcp")).toEqual({});
  expect(step("ui_click", "chat")).toEqual({ fresh: true });
  // The chat's session would be only 20 s old after the next line and would keep the other AI out.
  steps.end();
  now += 20_000;
  expect(step("ui_click", "mcp")).toEqual({ fresh: true });
});

test("steps a minute: the one too many ends the session, and a minute makes room again", () => {
  allow({ stepsPerMinute: 3 });
  for (let i = 0; i < 3; i += 1) {
    step("ui_click", "mcp");
    now += 1000;
  }
  expect(() => step("ui_click", "mcp")).toThrow(/^3 actions in the last minute .* control stopped\./);
  now += 56_999;
  expect(() => step("ui_click", "mcp")).toThrow("control stopped");
  now += 1;
  expect(step("ui_click", "mcp")).toEqual({ fresh: true });
});

test("steps a session: whoever has reached the limit goes on only when the user lets that AI, in the same session", () => {
  allow({ stepsPerSession: 2 });
  const click = () => step("ui_key", "chat");
  const write = () => begin(callerNamed("chat"), () => steps.checkMayChange());
  expect([click(), click()]).toEqual([{ fresh: true }, {}]);
  // Two of two steps are made, but writing is held back only once a step has been refused at the
  // limit.
  write();
  expect(click).toThrow(/^2 actions in this session/);
  // To its user it has stopped, so it writes nothing either.
  expect(write).toThrow("control stopped");
  steps.resume("chat");
  write();
  // Clearing the count gives two full steps again, and neither is fresh because the session itself
  // was kept.
  expect([click(), click()]).toEqual([{}, {}]);

  // Neither a wait nor a stop lets it go on, nor a yes to another one, which is held back by none of this.
  for (const pass of [() => {}, () => steps.stopped("chat"), () => steps.resume("mcp")]) {
    // An hour outlasts the session, the last minute and the hold after a stop, so what refuses
    // here is the count of 2 that stays with this AI.
    pass();
    now += 3_600_000;
    expect(click).toThrow("control stopped");
  }
  expect(step("ui_key", "mcp")).toEqual({ fresh: true });
  now += 30_000;
  steps.resume("chat");
  expect(click()).toEqual({ fresh: true });
  // The count stood at 1, below the limit, so a new session starts it over at 1. Were it carried
  // on, the second click would be the third step and fail.
  now += 30_000;
  expect([click(), click()]).toEqual([{ fresh: true }, {}]);
});

test("a scheduled run is asked about once, and only in its first ten minutes", () => {
  allow({ scheduled: "ask", chart: "ask" });
  scheduledAt = now;
  expect(step("layout_set", "chat")).toMatchObject({ ask: "chart" });
  // Frees the window from the chat, whose live session would refuse the terminal.
  steps.end();
  expect(step("layout_set", "terminal")).toMatchObject({ ask: "scheduled" });
  steps.scheduledAllowed();
  expect(step("layout_set", "terminal")).toMatchObject({ ask: "chart" });
  now += 5000;
  scheduledAt = now;
  expect(step("ui_click", "terminal")).toMatchObject({ ask: "scheduled" });
  // At exactly 600,000 ms the run no longer counts as scheduled, and the session is long over, so
  // the click is fresh and asks nothing.
  now += 600_000;
  expect(step("ui_click", "terminal")).toEqual({ fresh: true });
});
