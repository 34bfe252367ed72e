import { expect, test } from "vitest";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import type { CutBracket } from "./cut-brackets.ts";
import "../../test/owners-call.ts";

test("entries that had gone when the program ended are told, and so is a break-even rule that was to come later", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  terminal.setPrice("XAUUSD", 2000);
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 1980, tps: [2010, 2020], be_trigger: 5 };
  const place = (more = {}) => first.call("place_bracket_order", { ...entry, ...more });
  // As if the program had been killed just before it noted the end.
  first.rt.audit.arrived = () => {};
  await place();
  const { legs } = await place({ type: "limit", price: 1990 });
  terminal.setPrice("XAUUSD", 1989);
  terminal.close(legs[0].result.order);
  await first.stop();

  const told: CutBracket[] = [];
  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { onBracketCut: async (cut) => void told.push(cut) },
  });
  const account = first.rt.active!;
  await expect.poll(() => second.rt.audit.brackets(account), { timeout: 20_000 }).toEqual([]);
  const entryWith = (first: string, rule?: string) => {
    const targets = [
      { tp: 2010, state: first },
      { tp: 2020, state: "open" },
    ];
    return { account, symbol: "XAUUSD", targets, rule };
  };
  expect(told).toEqual([entryWith("open"), entryWith("ended", "missing")]);
  await terminal.stop();
  await second.stop();
}, 30_000);
