/*
 * Runs the tool gate against a real UiPolicy, with the asking of the user replaced by a recorder,
 * and checks the words and the withdrawal of questions on their own. A call carries its source
 * through `begin`, not through the gate's arguments. The gate answers undefined to let a tool
 * through and a text to refuse it, so the tests compare that answer with the recorded lines of
 * what was asked and what was written.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { begin, callerNamed } from "../../core/call/call.ts";
import { setLang } from "../../shared/i18n/t.ts";
import type { UiPermission } from "../../shared/settings.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { settingsOf } from "../settings/in-force.ts";
import { askWords, makeAskUser, uiLabel } from "./ask-user.ts";
import { makeToolGate } from "./tool-gate.ts";
import { UiPolicy } from "./ui-policy.ts";

// The question words expected below are Indonesian, and the language is set for the whole module,
// so each test starts from the same one.
beforeEach(() => setLang("id"));

/**
 * `permission` applies to the journal only; the other kinds keep what `settingsOf` gives for no
 * settings. An undefined source in `call` is the user.
 */
function gate(permission: UiPermission, { holdsAiOrders = false, allows = true, terminalSends = true } = {}) {
  const perms = { ...settingsOf({ settings: undefined }).aiUiPermissions, journal: permission };
  const policy = new UiPolicy({
    locked: () => false,
    mode: () => "act",
    paused: () => false,
    perms: () => perms,
    scheduledAt: () => 0,
    now: Date.now,
  });
  const said: string[] = [];
  const pass = makeToolGate({
    policy,
    pin: { holdsAiOrders },
    terminalSends: () => terminalSends,
    // A refusal is a throw, as the gate expects from its asker, and it is recorded before that, so
    // `said` shows the question either way.
    askUser: async (source, kind, tool) => {
      said.push(`${source} asks: ${kind} ${tool}`);
      if (!allows) throw new Error("the user refused");
    },
    noteDataWrite: (source, tool) => said.push(`${source} ${tool}`),
  });
  const call = (source: string | undefined, tool: string, args = {}) =>
    begin(callerNamed(source), () => pass({ tool, account: "A", args }));
  // `perms` is the very object that the policy reads at each look, so a test can change a
  // permission between two calls.
  return { call, said, perms };
}

test("the user passes untouched, an AI within what its owner allows", async () => {
  const never = gate("never", { holdsAiOrders: true });
  expect(await never.call(undefined, "add_journal_note")).toBeUndefined();
  expect(await never.call(undefined, "preview_order")).toBeUndefined();
  expect(await never.call("chat", "add_journal_note")).toContain("does not let AI write or delete journal notes");
  expect(never.said).toEqual([]);

  const ask = gate("ask");
  expect(await ask.call("mcp", "add_journal_note")).toBeUndefined();
  // The order counts: the question comes first, and the write is noted only after the yes.
  expect(ask.said).toEqual(["mcp asks: journal add_journal_note", "mcp add_journal_note"]);
  // The thrown message comes back as the gate's answer; the call itself doesn't reject.
  expect(await gate("ask", { allows: false }).call("mcp", "add_journal_note")).toBe("the user refused");
});

test("the chat, which sends no orders, has the terminal's AI send none either without its user's yes", async () => {
  const task = { prompt: "Buy one lot of gold" };
  const routine = {
    name: "Morning",
    steps: [
      { do: "look", theme: "dark" },
      { do: "ask_ai", ...task },
    ],
  };
  const { call, said, perms } = gate("auto");
  await call("chat", "schedule_task", task);
  await call("chat", "save_routine", routine);
  // Cut to its first step, the routine has no `ask_ai` left and raises no question, which is why
  // two of the chat's three calls ask.
  await call("chat", "save_routine", { ...routine, steps: routine.steps.slice(0, 1) });
  await call("mcp", "schedule_task", task);
  expect(said.filter((line) => line.includes("asks"))).toEqual([
    "chat asks: task schedule_task",
    "chat asks: task save_routine",
  ]);
  expect(askWords("task", "schedule_task", task)).toContain('bisa mengirim order: "Buy one lot of gold"');
  expect(await gate("auto", { allows: false }).call("chat", "schedule_task", task)).toBe("the user refused");
  // The user would refuse here, so undefined proves that they weren't asked: with `terminalSends`
  // false there is no order to agree to.
  expect(
    await gate("auto", { allows: false, terminalSends: false }).call("chat", "schedule_task", task),
  ).toBeUndefined();

  // Empties the array in place, since the recorder keeps pushing to this same one.
  said.length = 0;
  perms.terminalInput = "auto";
  await call("chat", "schedule_task", task);
  expect(said).toEqual(["chat schedule_task"]);
});

test("a locked window holds new orders of every AI, and lets them protect positions", async () => {
  // The journal permission "auto" plays no part: the hold alone refuses the preview of a new
  // order, while closing a position passes for the same sources.
  const { call } = gate("auto", { holdsAiOrders: true });
  for (const source of ["chat", "team:risk:4", "watch:2"]) {
    expect(await call(source, "preview_order")).toContain("ZUV is locked with a PIN");
    expect(await call(source, "preview_close_position")).toBeUndefined();
  }
});

test("the question names what it is about, and who asks", () => {
  expect(askWords("watchlist", "save_watchlist", { name: "Swing" })).toBe('Ubah watchlist "Swing"');
  expect(askWords("watchlist", "delete_watchlist", {})).toBe("Hapus watchlist");
  // A long name is cut to 40 characters, so 50 letters come out as 40.
  expect(askWords("alert", "set_alert", { symbol: "X".repeat(50) })).toBe(`Pasang atau ubah alert "${"X".repeat(40)}"`);
  // A tool without words of its own is asked about by its bare name.
  expect(askWords("order", "ui_click", {})).toBe("ui_click");

  const folder = freshFolder();
  expect(uiLabel("terminal", folder)).toBe("AI di Terminal");
  // The name is read from this file, and its trailing line break mustn't reach the label. Without
  // the file, as above, the general label stands.
  writeFileSync(join(folder, "terminal-agent"), "codex\n");
  expect(uiLabel("terminal", folder)).toBe("Codex");
});

test("a question whose AI is stopped is taken back", async () => {
  const asked: unknown[][] = [];
  const ask = async (_: unknown, __: unknown, { op, work }: { op: string; work?: unknown }) => {
    asked.push([op, work]);
    if (op === "ui_ask") await new Promise(() => {});
  };
  const userData = freshFolder();
  const askUser = makeAskUser({ asking: { ask }, userData, cursor: () => "off", scheduledAllowed() {} });
  const stop = new AbortController();
  const chat = { kind: "ai", client: "chat" } as const;
  // Not awaited, because its "ui_ask" never settles. The question must be out by the time `begin`
  // returns, as the abort and the look at `asked` follow without a pause.
  void begin(chat, () => askUser("chat", "journal", "add_journal_note", {}), { signal: stop.signal });
  stop.abort();
  const work = asked[0][1];
  // Without this, two undefined values would match below and prove nothing about both messages
  // naming the same question.
  expect(work).toBeDefined();
  expect(asked).toEqual([
    ["ui_ask", work],
    ["ui_give_up", work],
  ]);
  // The signal is already aborted here, so the call has to reject without an answer from the user.
  const late = begin(chat, () => askUser("chat", "alert", "set_alert", {}), { signal: stop.signal });
  await expect(late).rejects.toThrow("stopped");
});
