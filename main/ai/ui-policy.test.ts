/*
 * Exercises `UiPolicy` against a fake clock and a mutable state, so that limits of time and of
 * steps are reached by assignment instead of waiting. The hooks handed over before each test read
 * `state` and `now` at the moment of a call, which lets a test change the mode, the permissions or
 * the clock between two calls on the same policy. The order of calls matters: a check that passes
 * may open or renew the session and add to the counted steps, and later expectations build on
 * that.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import type { UiControl, UiPermissions } from "../../shared/settings.ts";
import { UiPolicy } from "./ui-policy.ts";

let now: number;
let state: { locked: boolean; mode: UiControl; paused: boolean; scheduledAt: number; perms: UiPermissions };
let policy: UiPolicy;

beforeEach(() => {
  now = 1_000_000;
  state = { locked: false, mode: "act", paused: false, scheduledAt: 0, perms: PERMS_DEFAULT };
  policy = new UiPolicy({
    locked: () => state.locked,
    mode: () => state.mode,
    paused: () => state.paused,
    perms: () => state.perms,
    scheduledAt: () => state.scheduledAt,
    now: () => now,
  });
});

/**
 * Starts from the defaults each time, so a second call within one test drops what the first one
 * set.
 */
const allow = (perms: Partial<UiPermissions>) => {
  state.perms = { ...PERMS_DEFAULT, ...perms };
};

describe("who is held back, and from what", () => {
  // One operation for each level of need, in the order of the refusal columns: view, guide, act,
  // and one that `NEEDS` lacks and that therefore passes in every row.
  const OPS = ["ui_tree", "ui_highlight", "ui_click", "notify"];
  test.each<[string, Partial<typeof state>, string | undefined, (string | undefined)[]]>([
    ["the user", { mode: "off", locked: true, paused: true }, undefined, [undefined, undefined, undefined, undefined]],
    ["a team role", { mode: "off", locked: true }, "team:risk:4", [undefined, undefined, undefined, undefined]],
    ["an AI in the mode off", { mode: "off" }, "chat", ["Mati", "Mati", "Mati", undefined]],
    ["an AI that may look", { mode: "view" }, "mcp", [undefined, "Lihat saja", "Lihat saja", undefined]],
    ["an AI that may point", { mode: "guide" }, "terminal", [undefined, undefined, "Tunjukkan", undefined]],
    ["an AI that may act", {}, "mcp", [undefined, undefined, undefined, undefined]],
    ["any AI while locked", { locked: true }, "mcp", ["PIN", "PIN", "PIN", undefined]],
    ["any AI while paused", { paused: true }, "mcp", [undefined, undefined, "paused", undefined]],
  ])("%s", (_, changes, caller, refusals) => {
    Object.assign(state, changes);
    for (const [i, op] of OPS.entries()) {
      const check = () => policy.check(op, caller);
      if (refusals[i]) expect(check).toThrow(refusals[i]);
      else expect(check).not.toThrow();
    }
  });

  test("a refusal says what is set, what it takes and what is left", () => {
    state.mode = "view";
    expect(() => policy.check("ui_click", "mcp")).toThrow(
      'app control by AI is set to "Lihat saja" for outside apps (Claude Desktop, Claude Code) (Settings > AI > Kendali aplikasi oleh AI); this needs "Kerjakan". You may read the screen and describe it, not point or act. Tell the user what to do themselves, or that they can change the setting.',
    );
  });
});

test("one AI at a time operates the window, until 30 s after its last step; others may look", () => {
  // Pointing opens a session as well, though it counts as no step.
  policy.check("ui_highlight", "chat");
  now += 29_999;
  expect(() => policy.check("ui_click", "terminal")).toThrow("another AI (AI Chat) is operating the app right now");
  expect(policy.check("ui_wait", "mcp")).toEqual({});
  // At exactly 30,000 ms the session is over, as its age must be less than `SESSION_MS`. Neither
  // the refused click nor the look in between has renewed it.
  now += 1;
  expect(policy.check("ui_click", "terminal")).toEqual({ fresh: true });
  expect(policy.check("ui_click", "terminal")).toEqual({});
});

test("steps a minute: the one too many ends the session, and a minute makes room again", () => {
  allow({ stepsPerMinute: 3 });
  // Steps at 0, 1000 and 2000 ms leave the clock at 3000, where all three still count.
  for (let step = 0; step < 3; step += 1) {
    policy.check("ui_click", "mcp");
    now += 1000;
  }
  expect(() => policy.check("ui_click", "mcp")).toThrow(/^3 actions in the last minute .* control stopped\./);
  // This makes 59,999 ms since the first step, which still takes one of the three places; one more
  // millisecond frees it. The refused tries were not counted, and the limit has ended the session,
  // hence `fresh` at the end.
  now += 56_999;
  expect(() => policy.check("ui_click", "mcp")).toThrow("control stopped");
  now += 1;
  expect(policy.check("ui_click", "mcp")).toEqual({ fresh: true });
});

test("steps a session: the user may let the AI go on, in the same session", () => {
  allow({ stepsPerSession: 2 });
  expect([policy.check("ui_key", "chat"), policy.check("ui_key", "chat")]).toEqual([{ fresh: true }, {}]);
  expect(() => policy.check("ui_key", "chat")).toThrow(/^2 actions in this session/);
  // Sets the session's count to 1, not 0: the next step isn't fresh, and with a limit of 2 just
  // one more fits before the refusal.
  policy.resume();
  expect(policy.check("ui_key", "chat")).toEqual({});
  expect(() => policy.check("ui_key", "chat")).toThrow("control stopped");
  now += 30_000;
  expect(policy.check("ui_key", "chat")).toEqual({ fresh: true });
});

test("each kind of change follows its own permission", () => {
  allow({ look: "ask", language: "never", chart: "ask", journal: "never" });
  expect(policy.check("settings_set", "chat", { patch: { theme: "dark" } })).toEqual({ ask: "look", fresh: true });
  expect(() => policy.check("settings_set", "chat", { patch: { language: "en" } })).toThrow("change the language");
  expect(policy.check("layout_set", "chat")).toEqual({ ask: "chart" });
  expect(policy.check("ui_click", "chat")).toEqual({});
  allow({ look: "ask", language: "ask" });
  // A look value other than undefined or null counts, even `false`. That gives look and language,
  // and the first kind that asks is the one answered.
  expect(policy.check("settings_set", "chat", { patch: { language: "en", notifications: false } })).toEqual({
    ask: "look",
  });
  allow({ look: "never", journal: "never" });
  expect(policy.check("settings_set", "chat", { patch: { language: "en", theme: undefined } })).toEqual({});
  // The permission of each kind is looked up before one is picked, so a forbidden look refuses the
  // whole patch although the language alone would pass.
  expect(() => policy.check("settings_set", "chat", { patch: { language: "en", theme: "dark" } })).toThrow("looks");
  expect(() => policy.tool("log_decision", "terminal")).toThrow("journal notes");
  expect(() => policy.tool("add_journal_note", "mcp")).toThrow(
    "the user does not let AI write or delete journal notes (Settings > AI > Kendali aplikasi oleh AI). Tell them how to do it themselves.",
  );
  allow({ journal: "ask" });
  expect(policy.tool("add_journal_note", "mcp")).toEqual({ ask: "journal" });
  expect(policy.tool("add_journal_note", undefined)).toEqual({});
  // The permission is looked up before the list of tools that never ask, so "never" refused this
  // tool above, while "ask" is dropped here.
  expect(policy.tool("log_decision", "terminal")).toEqual({});
  expect(policy.tool("get_positions", "mcp")).toEqual({});
});

test("a scheduled run is asked about once, and only in its first ten minutes", () => {
  allow({ scheduled: "ask", chart: "ask" });
  state.scheduledAt = now;
  expect(policy.check("layout_set", "chat")).toMatchObject({ ask: "chart" });
  // Without this the chat's session would still be live, and the terminal would be refused instead
  // of asked.
  policy.end();
  expect(policy.check("layout_set", "terminal")).toMatchObject({ ask: "scheduled" });
  policy.scheduledAllowed();
  expect(policy.check("layout_set", "terminal")).toMatchObject({ ask: "chart" });
  // The yes is remembered by the time of the prompt, so a later prompt counts as another run and
  // is asked about again.
  now += 5000;
  state.scheduledAt = now;
  expect(policy.check("ui_click", "terminal")).toMatchObject({ ask: "scheduled" });
  now += 600_000;
  expect(policy.check("ui_click", "terminal")).toEqual({ fresh: true });
});
