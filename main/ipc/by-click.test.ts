import { expect, test } from "vitest";
import { sourceOf } from "../../core/call/call.ts";
import { attributed } from "./by-click.ts";
import "../../test/owners-call.ts";

function windowCalls(terminalSends = true) {
  const ran: string[] = [];
  const noted: string[] = [];
  const call = attributed(
    async (name) => {
      ran.push(`${name} for ${sourceOf() ?? "the user"}`);
      return { ok: true, data: name === "preview_order" ? { confirm_token: `of ${sourceOf() ?? "the user"}` } : {} };
    },
    {
      called({ source, tool, ok }) {
        noted.push(`${source} ${tool} ${ok}`);
        throw new Error("the log is full");
      },
      terminalSends: () => terminalSends,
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

test.each([
  ["its own preview", { source: "mcp", granted: "order" }, "of mcp", true],
  ["the user's preview", { source: "mcp", granted: "order" }, "of the user", false],
  ["another AI's preview", { source: "chat", granted: "order" }, "of mcp", false],
  ["its own, from a control of another kind", { source: "mcp", granted: "chart" }, "of mcp", false],
  ["its own, while the user reviews its orders", { source: "terminal", granted: "order" }, "of terminal", false],
])("an AI's click confirms %s: %o", async (_, hand, confirm_token, sent) => {
  const { call, ran } = windowCalls(false);
  for (const by of [undefined, { source: "mcp" }, { source: "terminal" }]) await call("preview_order", {}, by);
  const answer = await call("confirm_trade", { confirm_token }, hand);
  expect(answer).toMatchObject(sent ? { ok: true } : { ok: false, fate: "refused" });
  expect(ran.slice(3)).toEqual(sent ? [`confirm_trade for ${hand.source}`] : []);
});
