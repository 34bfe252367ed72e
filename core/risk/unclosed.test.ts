import { expect, onTestFinished, test, vi } from "vitest";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { outcomeOf } from "./outcome.ts";
import "../../test/owners-call.ts";

test("of positions that close together, the one that its broker doesn't close is told as open", async () => {
  const { guard, terminal, audit, stop } = await guardedTerminal();
  const told: unknown[] = [];
  Object.assign(guard.opts, { onTrouble: (trouble: unknown) => told.push(trouble) });
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() });
  const clock = setInterval(() => vi.setSystemTime(Date.now() + 1000), 20);
  onTestFinished(async () => {
    clearInterval(clock);
    vi.useRealTimers();
    await stop();
  });
  terminal.setSymbol("XAGUSD", { trade_allowed: false });
  const pair = ["XAUUSD", "XAGUSD"].map((symbol) =>
    terminal.open({ symbol, side: "BUY", volume: 0.01, own: true, comment: "ZUV grid 7" }),
  );
  const [gold, silver] = pair.map(({ ticket }) => ticket);
  const why = [{ code: "still_open", facts: { tickets: [silver] } }];

  const { confirm_token } = await guard.previewCloseMany([gold, silver]);
  expect(await guard.confirm(confirm_token)).toMatchObject({
    executed: true,
    fate: "unknown",
    result: { sent: [{ ticket: gold }], skipped: [{ ticket: silver, reason: "open" }], why },
  });
  expect(told).toEqual([{ event: "refused", symbol: "XAGUSD", why }]);
  expect(outcomeOf(audit, confirm_token)).toMatchObject({ ok: false, fate: "unknown", why });

  terminal.open({ symbol: "XAGUSD", side: "BUY", volume: 0.01, own: true, comment: "ZUV grid 7" });
  const grid = await guard.previewGridAction(7, "close");
  expect(await guard.confirm(grid.confirm_token)).toMatchObject({
    fate: "unknown",
    result: { done: 0, failed: 2, steps: [{ fate: "unknown", why: [{ code: "still_open" }] }] },
  });
});
