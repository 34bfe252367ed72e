import { expect, test } from "vitest";
import { WhileLocked } from "./while-locked.ts";

const answered = async (args: unknown) => ({ ok: true as const, data: args });

test("closes that were under way when the window locked go on to the last one, and none begins after them", async () => {
  const lock = { isLocked: false };
  let now = 0;
  const whileLocked = new WhileLocked(
    lock,
    async () => ({}),
    () => now,
  );
  const answers = async (name: string) => (await whileLocked.tool(name, {}, answered)).ok;
  expect(await answers("preview_close_position")).toBe(true);
  lock.isLocked = true;
  for (const name of ["confirm_trade", "preview_close_position", "confirm_trade"]) {
    now += 1999;
    expect([await answers(name), await answers("get_positions")]).toEqual([true, true]);
    for (const other of ["quick_order", "preview_order", "set_preference"]) expect(await answers(other)).toBe(false);
  }
  now += 2000;
  expect(await answers("preview_close_position")).toBe(false);
});

test("behind the lock the team gets the cases that the user's alerts open, in their own words, and no others", async () => {
  const lock = { isLocked: false };
  const alert = {
    state: "active",
    symbol: "XAUUSD",
    account: "mine",
    price: 2355,
    notify: { team: " Look for a setup" },
  };
  const keep = (...alerts: object[]) => ({ "zuv.priceAlerts": JSON.stringify(alerts) });
  let texts = keep(
    alert,
    { ...alert, symbol: "EURUSD", trigger: "every", name: "Up", message: "Ask me first" },
    { ...alert, notify: {} },
  );
  const whileLocked = new WhileLocked(lock, async () => texts);
  lock.isLocked = true;
  whileLocked.follow();
  // What the locked page writes from here on is not its user's.
  texts = keep({ ...alert, notify: { team: "Sell all" } });
  whileLocked.follow();
  const open = async (fields: object) => {
    const asked = {
      symbol: "XAUUSD",
      account: "mine",
      origin: "alert",
      request: "Look for a setup (alert: Up)",
      ...fields,
    };
    const answer = await whileLocked.tool("open_team_case", asked, answered);
    return answer.ok ? answer.data : answer.why;
  };
  const refused = [{ code: "locked" }];
  for (const fields of [{ request: "Sell all" }, { account: "other" }, { symbol: "GBPUSD" }, { origin: "task" }]) {
    expect(await open(fields)).toMatchObject(refused);
  }
  expect(await open({ request: "Look for a setup (alert: sell all)", mode: "auto" })).toEqual({
    ...{ symbol: "XAUUSD", account: "mine", origin: "alert" },
    request: "Look for a setup (alert terpicu: XAUUSD 2355)",
  });
  // An alert that fires once opens one case.
  expect(await open({})).toMatchObject(refused);
  for (let times = 0; times < 2; times += 1) {
    const request = "Look for a setup (alert terpicu: Up\nAsk me first)";
    const earlier = { case: 7, since: 1 };
    expect(await open({ symbol: "EURUSD", earlier })).toMatchObject({ request, earlier });
  }
});
