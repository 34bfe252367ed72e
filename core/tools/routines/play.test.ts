import { afterEach, expect, test, vi } from "vitest";
import { startCore } from "../../../test/core-runtime.ts";
import { begin } from "../../call/call.ts";
import { PAPER_RULES } from "../../risk/paper-account.ts";

afterEach(() => void vi.useRealTimers());

test("an AI's routine doesn't outwait the AI; behind the lock it hands on a request, and waits for nobody", async () => {
  let locked = false;
  const core = await startCore({
    hooks: {
      rules: () => ({ ...PAPER_RULES, locked }),
      app: async () => {
        vi.setSystemTime(Date.now() + 25_000);
        return { stop: false, busy: true };
      },
    },
  });
  await core.terminal();
  const call = (tool: string, input: object) =>
    begin({ kind: "ai", client: "mcp" }, () => core.call(tool, { ...input, name: "Gold" }));
  await call("save_routine", { steps: [{ do: "look", theme: "dark" }] });
  vi.useFakeTimers({ toFake: ["Date"] });
  expect(await call("run_routine", {})).toMatchObject({
    completed: false,
    error: expect.stringContaining("try again"),
  });
  locked = true;
  await expect(call("run_routine", {})).rejects.toThrow("locked with a PIN");
  await call("save_routine", { steps: [{ do: "ask_ai", prompt: "look after my stops" }] });
  expect(await call("run_routine", {})).toMatchObject({ completed: true });
  await core.stop();
});
