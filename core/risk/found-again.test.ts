/*
 * Runs a core against a simulated terminal, makes orders lose their levels, their answers or their
 * listing, and checks what the program finds out and tells afterwards. The restart tests stop one
 * core and start a second on the same folder and port, so that it reads the first one's log and
 * the terminal reconnects to it. The other tests mostly keep one core running and spoil a single
 * reply with `terminal.fault`. The looks run in the background, so results are polled for first;
 * exact comparisons of the warnings then show that nothing was told twice.
 */
import { expect, onTestFinished, test } from "vitest";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type SimulatedTerminal, startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { hasItsBroker } from "../broker/line.ts";
import { begin } from "../call/call.ts";
import { openDb, sql } from "../store/db.ts";
import { lookForLost } from "./found-again.ts";
import "../../test/owners-call.ts";

type Core = Awaited<ReturnType<typeof startCore>>;

const order = { symbol: "XAUUSD", side: "BUY", volume: 0.04, sl: 4000 };

/**
 * Reads the open positions at the moment of the call, so it must run after the orders have filled
 * and before positions are removed.
 */
const setLate = ({ account }: SimulatedTerminal) => [
  { code: "levels_set_late", facts: { tickets: [...account.positions.keys()] } },
];

/** As if the program had been killed before it set what the broker had left out. */
function takeLevelsOff({ account }: SimulatedTerminal): void {
  for (const position of account.positions.values()) Object.assign(position, { sl: 0, tp: 0 });
}

/**
 * One entry per warning event, each with its list of reasons: the length tells how often the user
 * was warned.
 */
async function warnings({ call }: Core): Promise<readonly Reason[][]> {
  const { events } = await call("get_events", { kind: "warning" });
  return events.map(({ data }: { data: { why: Reason[] } }) => data.why);
}

test.each([
  ["a single order", "preview_order", { type: "market", tp: 6000 }],
  ["an entry with several targets", "place_bracket_order", { tps: [5500, 6000] }],
  ["a grid", "preview_grid", { kind: "limit", orders: 2, step: 2, sl_mode: "price", tp_mode: "price", tp: 6000 }],
])(
  "what the broker left out of %s that the program's end has cut short is set, and its user hears of it",
  async (_, tool, more) => {
    const first = await startCore();
    // The second core has to listen on this same port, as the terminal keeps trying to reconnect
    // there.
    const port = Number(first.rt.bridge.address.split(":")[1]);
    const terminal = await startTerminal({ port, reconnectEvery: 20 });
    await expect.poll(() => first.rt.online().length).toBe(1);
    terminal.account.takesLevels = false;
    // As if the program had been killed before it noted or told any outcome.
    first.rt.audit.record = () => {};
    first.rt.audit.outgoing.arrived = () => {};
    // Without this the first core could already warn, and the single warning expected from the
    // second would prove nothing.
    Object.assign(first.rt.accounts.get(first.rt.active!)!.guard.opts, { onTrouble: undefined });
    const { confirm_token } = await first.call(tool, { ...order, ...more });
    // A tool that answers without a token has nothing left to confirm.
    if (confirm_token) await first.call("confirm_trade", { confirm_token });
    await first.stop();
    // Only after the stop, as a core that is still running could set the levels again.
    takeLevelsOff(terminal);

    // All three hooks push into this one list, so a bundle told of through two of them would show
    // up as two entries.
    const told: (readonly Reason[])[] = [];
    const tell = async ({ why }: { why: readonly Reason[] }) => void told.push(why);
    const second = await startCore({
      folder: first.folder,
      cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
      // The levels are set before anybody looks for what was cut short.
      hooks: {
        settledMs: 100,
        lostMs: 50,
        waitingOrdersMs: 100,
        onOrderCut: tell,
        onBracketCut: tell,
        onGridCut: tell,
      },
    });
    await expect.poll(() => told, { timeout: 20_000 }).toEqual([setLate(terminal)]);
    expect(await warnings(second)).toEqual([setLate(terminal)]);
    await terminal.stop();
    await second.stop();
  },
  40_000,
);

test("what it left out of an answered order whose position nobody has seen is set at the next start", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  terminal.account.takesLevels = false;
  // As if the program had been killed between the answer and the look.
  first.rt.audit.owed.seenLevels = () => {};
  Object.assign(first.rt.accounts.get(first.rt.active!)!.guard.opts, { onTrouble: undefined });
  for (const tp of [6000, 6100]) {
    const { confirm_token } = await first.call("preview_order", { ...order, type: "market", tp });
    await first.call("confirm_trade", { confirm_token });
  }
  // A Map yields its keys in the order of insertion, so `closed` is the ticket of the order with
  // target 6000 and `open` that of the one with 6100.
  const [closed, open] = terminal.account.positions.keys();
  terminal.account.positions.delete(closed);
  await first.stop();
  takeLevelsOff(terminal);

  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { settledMs: 100 },
  });
  await expect.poll(() => warnings(second), { timeout: 20_000 }).toHaveLength(1);
  expect(await warnings(second)).toEqual([[{ code: "levels_set_late", facts: { tickets: [open] } }]]);
  // The closed position has to leave this list too, though no warning names it: `lookForLost` goes
  // through whatever is still in it.
  await expect.poll(() => second.rt.audit.owed.unseenLevels(second.rt.active!)).toEqual([]);
  await second.stop();
  await terminal.stop();
}, 40_000);

// Once the line breaks after the trade, once it holds and only the answer is unreadable. A pause
// of 60_000 ms outlasts the 20-second poll below, so in the first case the warning has to come
// without such a pause having passed.
test.each([
  ["with the line", { drop: "after" }, 60_000],
  ["alone", { garbage: "{" }, 1],
] as const)(
  "so is what it left out where an answer was lost %s, and an AI that looks hears of it",
  async (_, fault, lostMs) => {
    const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
    const terminal = await core.terminal({ reconnectEvery: 20 });
    terminal.account.takesLevels = false;
    const { guard } = core.rt.accounts.get(core.rt.active!)!;
    Object.assign(guard.opts, { lostMs });
    // The preview's dry run must get through, so the fault matches only the real trade, and only
    // once.
    terminal.fault("trade", { ...fault, times: 1, match: ({ dry }) => dry === "0" });
    const thread = {};
    const asAi = (tool: string, input = {}) =>
      begin({ kind: "ai", client: "mcp" }, () => core.call(tool, input), { thread });
    const { confirm_token } = await asAi("preview_order", { ...order, type: "market", tp: 6000 });
    await expect(asAi("confirm_trade", { confirm_token })).rejects.toThrow("MAY");
    await expect.poll(() => warnings(core), { timeout: 20_000 }).toEqual([setLate(terminal)]);
    expect(await asAi("get_positions")).toMatchObject({ warning: expect.stringContaining("the app has set them now") });
    // `takeUntold` has already handed out this ticket, so one more look finds the position but no
    // news.
    await lookForLost(guard);
    expect(await warnings(core)).toHaveLength(1);
    await core.stop();
  },
  40_000,
);

test("an order whose answer was lost is soon told as sent and closed again, or as never sent", async () => {
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
  onTestFinished(core.stop);
  // A slow reconnect leaves time to close the position before the core can see it in a list. It is
  // then found only through its entry deal in the history.
  const terminal = await core.terminal({ reconnectEvery: 300 });
  const [{ guard, key }] = core.rt.accounts.values();
  const ai = { kind: "ai", client: "chat" } as const;
  const preview = () => begin(ai, () => core.call("preview_order", { ...order, type: "market" }), { thread: {} });
  const { confirm_token: token } = await preview();
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await expect(core.call("confirm_trade", { confirm_token: token })).rejects.toThrow("MAY have been executed");
  const [ticket] = terminal.account.positions.keys();
  terminal.close(ticket);
  await expect
    .poll(() => core.rt.outcomeOf(token), { timeout: 5000 })
    .toMatchObject({
      data: { fate: "sent", result: { order: ticket, filled_volume: 0.04, why: [{ code: "lost_order_closed" }] } },
    });
  // A new conversation has nothing to look for.
  const { confirm_token: other } = await preview();

  // This order is only written into the log and never sent, so no look can find it at the broker.
  const request = { ...order, action: "open", comment: "zuv-other" };
  // `noteAbsent` is given only orders that count as late, hence a time one minute back.
  const at = Date.now() - 60_000;
  guard.audit.record("unknown", {
    token: other,
    action: "open",
    symbol: "XAUUSD",
    request,
    detail: { error: "No answer" },
    account: key,
    at,
  });
  // Each preview has a thread of its own, and still the open question about the other order holds
  // it up.
  await expect(preview()).rejects.toThrow("you have not looked everywhere since");
  // The terminal stays connected but has no broker, so its empty lists prove nothing: even a last
  // look must leave the fate unknown.
  terminal.brokerUp(false);
  await expect.poll(() => hasItsBroker(guard.broker)).toBe(false);
  await lookForLost(guard, true);
  expect(core.rt.outcomeOf(other)).toMatchObject({ fate: "unknown" });
  terminal.brokerUp(true);
  await lookForLost(guard, true);
  expect(core.rt.outcomeOf(other)).toMatchObject({ fate: "refused", why: [{ code: "lost_order_absent" }] });
  expect(await preview()).toHaveProperty("confirm_token");
  // The newest comes first, and the array must match in length, so each order was told of once.
  expect(await warnings(core)).toMatchObject([[{ code: "lost_order_absent" }], [{ code: "lost_order_closed" }]]);

  // After a restart neither is under way or news.
  await core.stop();
  const next = await startCore({ folder: core.folder });
  await next.terminal();
  expect(next.rt.accounts.get(key)?.guard.unsure.any).toBe(false);
  await next.stop();
});

test("what became of an order whose answer was lost, alone or in a grid, tells as much as its answer would have", async () => {
  const core = await startCore({ hooks: { settledMs: 100, lostMs: 50 } });
  onTestFinished(core.stop);
  const terminal = await core.terminal({ reconnectEvery: 20 });
  // With these values a buy fills at 4840.2, the price expected below.
  terminal.setPrice("XAUUSD", 4840, 20);
  // Half of 0.04 lots is filled, which gives the 0.02 in `part`.
  Object.assign(terminal.account, { filledPart: 0.5, takesLevels: false });
  const lose = async (tool: string, more: object) => {
    const { confirm_token } = await core.call(tool, { ...order, ...more });
    terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
    // The confirmation of a single order may reject once its answer is lost, while a grid still
    // answers; the catch lets both go on.
    return { token: confirm_token, answer: await core.call("confirm_trade", { confirm_token }).catch(() => {}) };
  };
  const part = { code: "filled_in_part", facts: { filled: 0.02, volume: 0.04 } };

  const { token } = await lose("preview_order", { type: "market" });
  const fill = { deal: expect.any(Number), fill_price: 4840.2, filled_volume: 0.02 };
  await expect
    .poll(() => core.rt.outcomeOf(token), { timeout: 10_000 })
    .toMatchObject({ data: { result: { ...fill, why: [...setLate(terminal), part] } } });

  // `setLate` is called again for the grid and must not name the first order's ticket.
  terminal.account.positions.clear();
  const grid = await lose("preview_grid", { kind: "limit", orders: 2, step: 2, sl_mode: "price" });
  const steps = [{ filled_volume: 0.02 }, {}];
  const told = { result: { done: 2, failed: 0, steps, why: [...setLate(terminal), part] } };
  // No polling here: the grid's own answer already has to hold what was found out about its lost
  // step.
  expect(grid.answer).toMatchObject(told);
  expect(core.rt.outcomeOf(grid.token)).toMatchObject({ data: told });
  // One partial fill from the single order and one from the grid; a third entry would mean that
  // one was told twice.
  const parts = (await warnings(core)).flat().filter(({ code }) => code === part.code);
  expect(parts).toEqual([part, part]);
  // The next start tells of neither.
  const noted = () => sql(openDb(core.rt.cfg.auditDb), "SELECT token FROM outgoing").all();
  // `tellLookedFor` drops a token only after a pause and once its confirmation is no longer under
  // way, so the table empties a little later.
  await expect.poll(noted).toEqual([]);
});
