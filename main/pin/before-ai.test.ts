/*
 * Starts a core with pinBeforeAi as its hook before tools, and checks which calls stop for the
 * PIN. The fake page notes for whom the PIN was asked but never grants it, so a guarded press ends
 * in a refusal until the test sets `granted` itself. `asked` is emptied between the stages.
 */
import { expect, test } from "vitest";
import { begin, callerNamed, OWNER, PROGRAM } from "../../core/call/call.ts";
import { PAPER_RULES } from "../../core/risk/paper-account.ts";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import { TEAM_DEFAULT } from "../../shared/settings.ts";
import { startCore } from "../../test/core-runtime.ts";
import { pinBeforeAi } from "./before-ai.ts";
import { pinConfigSchema } from "./file.ts";

const ASKS_AI = { name: "Gold", steps: [{ do: "ask_ai", prompt: "Buy one lot of gold" }] };
const GOLD = { symbol: "XAUUSD", request: "buy" };

test("no press puts an AI to work without the PIN that guards the AI settings", async () => {
  const asked: unknown[] = [];
  // These three values together close the guard: a PIN is set, it covers the AI settings, and it
  // hasn't been granted.
  const lock = { isSet: true, granted: false, config: pinConfigSchema.parse({ ask: { ai: true } }) };
  const asking = {
    // Resolves without touching `granted`, as if the question ended with no PIN typed; the guard
    // checks the lock again afterwards and refuses.
    ask: async (_kind: string, _what: string, request: Record<string, unknown>) => asked.push(request.for),
  };
  const team = { ...TEAM_DEFAULT, mode: "advisor" as const };
  const permissions = { ...PERMS_DEFAULT, order: "auto", position: "auto", terminalInput: "ask" } as const;
  const { call, terminal, stop } = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, permissions }),
      teamSettings: () => team,
      beforeTool: pinBeforeAi(lock, asking),
    },
  });
  await terminal();
  // Turns the outcome into a word: "done", "no PIN", or the text of some other error, so an
  // unrelated failure can't pass for a refusal.
  const by = (caller: typeof OWNER, tool: string, args: object) =>
    begin(caller, () => call(tool, args as Record<string, unknown>)).then(
      () => "done",
      (error) => (/did not enter the PIN/.test(String(error)) ? "no PIN" : String(error)),
    );

  expect(await by(OWNER, "save_routine", { name: "Dark", steps: [{ do: "look", theme: "dark" }] })).toBe("done");
  // The team's setting is "advisor" and the case names no mode of its own, so no PIN is asked for.
  expect(await by(OWNER, "open_team_case", GOLD)).toBe("done");
  expect(asked).toEqual([]);

  // What its user chooses for one case stands above the setting.
  const auto = { symbol: "EURUSD", request: "buy", mode: "auto" };
  expect(await by(OWNER, "open_team_case", auto)).toBe("no PIN");
  expect(await by(OWNER, "save_routine", ASKS_AI)).toBe("no PIN");
  expect(await by(callerNamed("chat"), "save_routine", ASKS_AI)).toBe("no PIN");
  // One question per refused call, in order: the team's case, then the routine saved by the owner
  // and by the chat. splice(0) also empties the list for the next check.
  expect(asked.splice(0)).toEqual(["team", "terminal", "terminal"]);

  // Nobody presses anything here.
  expect(await by(OWNER, "open_team_case", { ...auto, origin: "alert" })).toBe("done");
  expect(await by(PROGRAM, "save_routine", ASKS_AI)).toBe("done");
  expect(asked).toEqual([]);

  // A schedule for an advisor case is accepted without the PIN; switching that same task to "auto"
  // below is what needs it.
  const later = { ...GOLD, mode: "advisor", schedule: { kind: "repeat", days: [1], times: ["09:00"] } };
  const { task_id: id } = (await begin(OWNER, () => call("open_team_case", later))) as { task_id: number };
  expect(await by(OWNER, "update_task", { id, schedule: later.schedule, mode: "auto" })).toBe("no PIN");
  // Saving this routine as PROGRAM asked for nothing, but the owner running it is a press that
  // sets the AI to work.
  expect(await by(OWNER, "run_routine", { name: "Gold" })).toBe("no PIN");
  // With the PIN granted the guard returns before it asks, and the update refused above goes
  // through.
  lock.granted = true;
  expect(await by(OWNER, "update_task", { id, schedule: later.schedule, mode: "auto" })).toBe("done");
  await stop();
});
