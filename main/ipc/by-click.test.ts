import { expect, test } from "vitest";
import { sourceOf } from "../../core/call/call.ts";
import { attributed } from "./by-click.ts";
import "../../test/owners-call.ts";

function windowCalls() {
  const ran: string[] = [];
  const noted: string[] = [];
  const call = attributed(
    async (name) => {
      ran.push(`${name} for ${sourceOf() ?? "the user"}`);
      return { ok: true, data: {} };
    },
    {
      called({ source, tool, ok }) {
        noted.push(`${source} ${tool} ${ok}`);
        throw new Error("the log is full");
      },
      log: () => {},
    },
  );
  return { call, ran, noted };
}

test("whatever an AI's click changes is that AI's call; what only reads, and the user's own, are the user's", async () => {
  const { call, ran, noted } = windowCalls();
  const changing = ["schedule_task", "update_task", "open_team_case", "run_routine", "resume_trading", "delete_watch"];
  for (const name of [...changing, "get_positions"]) await call(name, {}, { source: "chat" });
  await call("delete_watch", {}, null);
  expect(ran).toEqual([
    ...changing.map((name) => `${name} for chat`),
    "get_positions for the user",
    "delete_watch for the user",
  ]);
  expect(noted).toEqual(["chat delete_watch true"]);
  await expect(call("delete_watch", {}, { source: "nobody" })).rejects.toThrow();
});
