/*
 * Follows which expert is asked for ticks while the active account changes. A fake bridge notes
 * each request as account, command and symbol, and can refuse it, so the tests compare the order
 * of requests and the mode that the window is told.
 */
import { beforeEach, expect, test } from "vitest";
import { reasonOf } from "../core/bridge/expert-words.ts";
import { setLang } from "../shared/i18n/t.ts";
import { Refusal } from "../shared/refusals/refusals.ts";
import { Quotes } from "./quotes.ts";

beforeEach(() => setLang("id"));

function accounts(...connected: string[]) {
  const state = { active: "A" as string | undefined, refuse: "" };
  const sent: string[] = [];
  const bridge = {
    isConnected: (account: string) => connected.includes(account),
    async request<T>(account: string, command: string, params: object = {}) {
      // A stop has to carry an empty symbol, which trims down to "A quotes"; a missing one would
      // be spelled out as "undefined".
      sent.push(`${account} ${command} ${(params as { symbol: string }).symbol}`.trim());
      if (state.refuse) throw new Refusal([reasonOf(state.refuse)]);
      return undefined as T;
    },
  };
  return { state, sent, quotes: new Quotes({ bridge: () => bridge, active: () => state.active }) };
}

test("ticks follow the active account, and the old expert stops first", async () => {
  const { state, sent, quotes } = accounts("A", "B");
  expect(await quotes.watch("EURUSD")).toEqual({ mode: "push" });
  state.active = "B";
  await quotes.move();
  // A is no longer active, so its connection sends nothing, while B's repeats the request and
  // gives the second "B quotes EURUSD".
  quotes.connected("A");
  quotes.connected("B");
  await quotes.watch(null);
  expect(sent).toEqual(["A quotes EURUSD", "A quotes", "B quotes EURUSD", "B quotes EURUSD", "B quotes"]);
});

test("an expert that is asked while the next account becomes active is told to stop", async () => {
  const { state, sent, quotes } = accounts("A", "B");
  // Not awaited, so the account changes while A's request is still under way.
  const asked = quotes.watch("EURUSD");
  state.active = "B";
  await Promise.all([asked, quotes.move()]);
  expect(sent).toEqual(["A quotes EURUSD", "A quotes", "B quotes EURUSD"]);
});

test("where no ticks can come, the window is told why and asks for prices itself", async () => {
  const { state, quotes } = accounts("A");
  state.refuse = "Unknown command quotes";
  expect(await quotes.watch("EURUSD")).toMatchObject({ mode: "poll", reason: expect.stringContaining("(1.11)") });
  state.refuse = "no answer";
  expect(await quotes.watch("EURUSD")).toEqual({ mode: "poll", reason: "no answer" });
  state.active = "B";
  // The refusal is still set, but B was never connected, so that is the reason given instead.
  expect(await quotes.watch("EURUSD")).toEqual({ mode: "poll", reason: "EA belum terhubung." });
});
