import { afterEach, expect, test, vi } from "vitest";
import { startCore } from "../../../test/core-runtime.ts";
import { begin } from "../../call/call.ts";
import { PAPER_RULES } from "../../risk/paper-account.ts";

afterEach(() => void vi.useRealTimers());

test("an AI's routine doesn't outwait the AI, unless it was scheduled; behind the lock it hands on a request, and waits for nobody", async () => {
  let locked = false;
  let typesUntil = Number.POSITIVE_INFINITY;
  const core = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, locked }),
      app: async () => {
        vi.setSystemTime(Date.now() + 25_000);
        return { stop: false, busy: Date.now() < typesUntil };
      },
    },
  });
  await core.terminal();
  const call = (tool: string, input: object, how?: { arranged: true }) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { ...input, name: "Gold" }), how);
  await call("save_routine", { steps: [{ do: "look", theme: "dark" }] });
  vi.useFakeTimers({ toFake: ["Date"] });
  expect(await call("run_routine", {})).toMatchObject({
    completed: false,
    error: expect.stringContaining("try again"),
  });
  typesUntil = Date.now() + 60_000;
  expect(await call("run_routine", {}, { arranged: true })).toMatchObject({ completed: true });
  typesUntil = Number.POSITIVE_INFINITY;
  locked = true;
  await expect(call("run_routine", {})).rejects.toThrow("locked with a PIN");
  await call("save_routine", { steps: [{ do: "ask_ai", prompt: "look after my stops" }] });
  expect(await call("run_routine", {})).toMatchObject({ completed: true });
  await core.stop();
});
