/*
 * Evaluates the page's API from its source text in an empty context, where a reference to anything
 * outside would throw, and records what it passes to a fake transport.
 */
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { PAGE_API } from "./api.ts";

test("the page's api needs nothing from outside, and sends what its handlers expect", async () => {
  const sent: unknown[] = [];
  const transport = {
    request: (channel: string, args: unknown[]) => sent.push([channel, args]),
    send: (channel: string, args: unknown[]) => sent.push([channel, args]),
    on: (channel: string, listener: () => void) => [channel, listener],
  };
  const build = runInNewContext(`(${PAGE_API})`);
  const zuv: WindowApi = build(transport, "en");
  expect([zuv.lang, build(transport, "xx").lang]).toEqual(["en", "id"]);
  void zuv.tool("get_positions");
  // Anything but a real boolean must not count as yes: the handler gets false.
  void zuv.chatModels("yes" as never);
  zuv.termWrite(1, "ls");
  // These arrays come from another context with its own prototypes; the JSON round trip rebuilds
  // them here for comparison.
  expect(JSON.parse(JSON.stringify(sent))).toEqual([
    ["tool:call", ["get_positions", {}]],
    ["chat:models", [false]],
    ["term:write", [1, "ls"]],
  ]);
  const listener = () => {};
  expect(Array.from(zuv.onStatus(listener) as never)).toEqual(["status:changed", listener]);
});
