import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { startCore } from "../../../test/core-runtime.ts";
import { begin, OWNER } from "../../call/call.ts";
import { PAPER_RULES } from "../../risk/paper-account.ts";

const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
const JUST_DECLINED = /^the user has just declined this/;
const HELD = "the user has just declined your BUY order of XAUUSD";
const told = ({ warnings = [] }: { warnings?: string[] }) => warnings.filter((text) => JUST_DECLINED.test(text)).length;

const { permissions } = PAPER_RULES;
let core: Awaited<ReturnType<typeof startCore>>;
let terminal: Awaited<ReturnType<typeof core.terminal>>;
beforeAll(async () => {
  core = await startCore({ hooks: { rules: () => ({ ...PAPER_RULES, permissions: asked ?? permissions }) } });
  terminal = await core.terminal();
});
afterAll(() => core.stop());

/** What its user allows the AI, where that isn't the usual. */
let asked: typeof permissions | undefined;
let name = "";
let count = 0;
beforeEach(() => {
  name = `Model ${++count}`;
});

const call = (tool: string, input: Record<string, unknown>, by = name, client: "mcp" | "chat" = "mcp") =>
  begin({ kind: "ai", client, session: by, name: by }, () => core.call(tool, input), { thread: {} });
const decline = ({ confirm_token }: { confirm_token: string }) => begin(OWNER, () => core.rt.decline(confirm_token));

test("an AI that asks again after its user's no is told so, until the same is sent after all", async () => {
  decline(await call("preview_order", buy));
  expect(told(await call("preview_order", buy, "Other"))).toBe(0);
  expect(told(await call("preview_order", { ...buy, side: "SELL" }))).toBe(0);
  expect(told(await call("preview_grid", { ...buy, kind: "limit", orders: 3, step: 2 }))).toBe(1);
  const again = await call("preview_order", { ...buy, volume: 0.02 });
  expect(told(again)).toBe(1);
  await call("confirm_trade", { confirm_token: again.confirm_token });
  expect(told(await call("preview_order", buy))).toBe(0);
});

test("what its user pressed no to before they could read it, only they send", async () => {
  const { confirm_token } = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(confirm_token, "unread"));
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("the user pressed no just as the slip");
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);
  const { guard } = core.rt.accounts.get(core.rt.active!)!;
  const clock = vi.spyOn(guard, "now").mockReturnValue(guard.now() + 10_000);
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);
  clock.mockRestore();
  expect(await begin(OWNER, () => core.call("confirm_trade", { confirm_token }))).toMatchObject({ executed: true });
});

test.each([
  [undefined, "the user declined this request"],
  ["refused", "this preview no longer holds"],
] as const)("what they were to answer once more isn't waited for once they can't (%s)", async (how, why) => {
  const { confirm_token } = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(confirm_token, "unread"));
  begin(OWNER, () => core.rt.decline(confirm_token, how));
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow(why);
});

test.each([
  [undefined, "the user declined this request"],
  ["replaced", "a later slip of yours took this one's place"],
  ["over", "this preview no longer holds"],
] as const)("the audit log tells why an order wasn't sent (%s)", async (how, why) => {
  const { confirm_token } = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(confirm_token, how));
  const { entries } = await call("get_audit_log", { limit: 1 });
  expect(entries).toMatchObject([{ outcome: "rejected", detail: { reasons: [expect.stringContaining(why)] } }]);
});

test("the same holds for closing and changing a position, and not for an AI whose orders only its user sends", async () => {
  const held = { symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, sl: 1 } as const;
  const [{ ticket }, other] = [terminal.open(held), terminal.open(held)];
  decline(await call("preview_close_position", { ticket }));
  expect(told(await call("preview_close_position", { ticket }))).toBe(1);
  expect(told(await call("preview_close_position", { ticket: other.ticket }))).toBe(0);
  const tickets = [ticket, other.ticket];
  expect(told(await call("preview_close_positions", { tickets }))).toBe(1);
  decline(await call("preview_modify_position", { ticket, sl: 0 }));
  expect(told(await call("preview_bulk_action", { action: "clear_sl", tickets }))).toBe(1);
  decline(await call("preview_order", buy, name, "chat"));
  expect(told(await call("preview_order", buy, name, "chat"))).toBe(0);
});

test("another AI of the same name that was held back by a no doesn't free the first one's order", async () => {
  const { guard } = core.rt.accounts.get(core.rt.active!)!;
  for (const ticket of terminal.account.positions.keys()) terminal.close(ticket);
  const as = (session: string, tool: string) =>
    begin({ kind: "ai", client: "mcp", session, name }, () => core.call(tool, { ...buy }));
  decline(await as("a", "preview_order"));
  await expect(as("b", "quick_order")).rejects.toThrow(HELD);
  const later = guard.now() + 10_000;
  const clock = vi.spyOn(guard, "now").mockReturnValue(later);
  await expect(as("a", "quick_order")).rejects.toThrow(HELD);
  clock.mockRestore();
});

test("a no to a slip that had run out counts, also once the gate has dropped its preview", async () => {
  const { guard } = core.rt.accounts.get(core.rt.active!)!;
  for (const ticket of terminal.account.positions.keys()) terminal.close(ticket);
  const late = await call("preview_order", buy);
  const later = guard.now() + 400_000;
  const clock = vi.spyOn(guard, "now").mockReturnValue(later);
  await call("preview_order", { symbol: "EURUSD", side: "SELL", volume: 0.01 });
  decline(late);
  await expect(call("confirm_trade", { confirm_token: late.confirm_token })).rejects.toThrow("after it had expired");
  await expect(call("quick_order", buy)).rejects.toThrow(HELD);
  clock.mockRestore();
});

test("what its slip has called unsent is sent by no AI either", async () => {
  const { confirm_token } = await call("preview_order", buy);
  begin(OWNER, () => core.rt.decline(confirm_token, "refused"));
  await expect(call("confirm_trade", { confirm_token })).rejects.toThrow("this preview no longer holds");
  expect(told(await call("preview_order", buy))).toBe(0);
});

test.each([
  ["quick_order", {}],
  ["place_bracket_order", { sl: -20, tps: [20] }],
  ["set_conditional_order", { condition: "price_above", level: 20, sl: -20 }],
])("%s is held after a no, also when called twice at once, until its AI has had time to ask", async (tool, levels) => {
  const { guard } = core.rt.accounts.get(core.rt.active!)!;
  for (const ticket of terminal.account.positions.keys()) terminal.close(ticket);
  const refused = await call("preview_order", buy);
  const from = Math.round(refused.entry_price);
  const near = Object.entries(levels).map(([key, by]) => [
    key,
    typeof by === "number" ? from + by : Array.isArray(by) ? by.map((one) => from + one) : by,
  ]);
  const input = { ...buy, ...Object.fromEntries(near) };
  decline(refused);
  const both = await Promise.allSettled([call(tool, input), call(tool, input)]);
  for (const one of both) expect(one).toMatchObject({ reason: { message: expect.stringContaining(HELD) } });
  const later = guard.now() + 10_000;
  const clock = vi.spyOn(guard, "now").mockReturnValue(later);
  await expect(call(tool, input)).resolves.toMatchObject({ mode: "LIVE" });
  clock.mockRestore();
});

/** A click of the same AI in the window, whose user lets AIs click there unasked, or is asked. */
const click = async (tool: string, input: Record<string, unknown>, granted = "position") => {
  const by = { kind: "ai", client: "mcp", session: name, name, click: { granted } } as const;
  const press = <T>(work: () => T) => begin(by, work, { thread: {} });
  const { confirm_token } = await press(() => core.call(tool, input));
  return press(() => core.call("confirm_trade", { confirm_token }));
};

test("what was declined is held whichever way its AI takes, and what protects is not", async () => {
  for (const ticket of terminal.account.positions.keys()) terminal.close(ticket);
  const hold = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true, sl: 1 }).ticket;
  const [ticket, other] = [hold(), hold()];
  const open = () => [...terminal.account.positions.keys()];
  const held = `the user has just declined this for ${ticket} in your slip`;
  const tickets = [ticket, other];

  const before = await call("preview_close_positions", { tickets });
  decline(await call("preview_close_position", { ticket }));
  for (const way of [
    () => call("close_all_now", {}),
    () => call("confirm_trade", { confirm_token: before.confirm_token }),
    () => click("preview_close_position", { ticket }),
    () => click("preview_close_positions", { tickets }),
  ]) {
    await expect(way()).rejects.toThrow(held);
  }
  expect(open()).toEqual(tickets);

  decline(await call("preview_modify_position", { ticket, sl: 0 }));
  await expect(click("preview_modify_position", { ticket, sl: 0 })).rejects.toThrow(held);
  const order = await call("preview_order", buy);
  const sl = Math.round(order.entry_price) - 50;
  await expect(click("preview_modify_position", { ticket, sl })).resolves.toMatchObject({ executed: true });

  decline(order);
  await expect(click("preview_order", buy, "order")).rejects.toThrow(HELD);
  await expect(call("open_team_case", { symbol: "XAUUSD", request: "buy now" })).rejects.toThrow(HELD);
  // The user is asked for this very click, and then has read on a new preview that this was declined.
  asked = { ...permissions, position: "ask" };
  await click("preview_close_position", { ticket });
  asked = undefined;
  decline(await call("preview_close_position", { ticket: other }));
  const { confirm_token } = await call("preview_close_position", { ticket: other });
  await call("confirm_trade", { confirm_token });
  expect(open()).toEqual([]);
});
