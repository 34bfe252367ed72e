/*
 * Lets an AI client trade through the running program and checks what holds it back: the user's
 * no, the pause, the risk limits, and doubt about an order whose answer never came. openGate sets
 * up the window, the terminal and the client. From then on an order takes two steps: a preview
 * hands out a confirm_token, and confirm redeems it. What happens between the two is what most
 * steps here are about. The second test also counts its orders towards an hourly limit, so an
 * order more or less changes its end.
 */
import { once } from "node:events";
import { connect } from "node:net";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { TradePreview } from "../../shared/orders.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { until } from "../harness.ts";
import { openProgram, terminalConnected } from "./opened.ts";
import { ask, auditOf, joinAi, ORDER, openRoad, prepare, slipOf } from "./road.ts";

declare const zuv: WindowApi;

/**
 * The field arrives as text. A fault with this match leaves requests with any other value alone.
 */
const isReal = ({ dry }: Record<string, string>) => dry === "0";

/** In LIVE with these limits, and an AI client that confirms what it has prepared. */
async function openGate(limits: Partial<RiskLimits>) {
  const road = await openRoad();
  // The function runs in the page and can't see the test's variables, so the limits go in as its
  // argument. They are spread last and win over both the saved ones and the 10 entries. If the
  // saved ones can't be read, the result has no ok and the check below fails.
  const saved = await road.page.evaluate(async (own) => {
    const before = await zuv.riskGet();
    return before.ok && before.data && zuv.riskSave({ ...before.data, max_assistant_entries: 10, ...own });
  }, limits);
  expect(saved).toMatchObject({ ok: true });
  const ai = await joinAi(road.dataDir);
  const confirm = ({ confirm_token }: TradePreview) =>
    ask<{ result: { order: number } }>(ai, "confirm_trade", { confirm_token });
  return { ...road, ai, confirm };
}

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();

test("the user's no holds against an AI: on its slip, and with the emergency stop", async () => {
  const { page, ai, confirm, terminal } = await openGate({});
  for (const sayNo of [() => press(page, "Cancel"), () => page.keyboard.press("Escape")]) {
    const declined = await prepare(ai);
    // Neither counts before the hand has rested.
    await slipOf(page).locator(".slip-send").click({ trial: true });
    await sayNo();
    await slipOf(page).waitFor({ state: "detached" });
    await expect(confirm(declined)).rejects.toThrow("the user declined this request");
  }
  // Their time to answer begins once the next slip stands there.
  const next = await prepare(ai);
  // A trial waits until Send could be clicked, but doesn't click it.
  await slipOf(page).locator(".slip-send").click({ trial: true });
  // The space before the digit keeps out longer waits: " 7 s from now" matches, " 12 s from now"
  // doesn't.
  await expect(confirm(next)).rejects.toThrow(/ [1-9] s from now/);
  await page.setViewportSize({ width: 1440, height: 900 });
  // A line that comes above them brings Send to where the emergency stop was.
  const placeOf = async (name: string) => (await slipOf(page).locator(name).boundingBox())!;
  const [send, stop] = [await placeOf(".slip-send"), await placeOf(".slip-pause")];
  const at = [stop.x + stop.width - 5, stop.y + 5] as const;
  await page.mouse.move(...at, { steps: 3 });
  await page.waitForTimeout(500);
  terminal.setPrice("XAUUSD", 2353, 20);
  // Only once Send has moved does the click at the old point test anything. Earlier it would hit
  // the emergency stop itself.
  await expect.poll(async () => (await placeOf(".slip-send")).y).toBeGreaterThan(send.y);
  await page.mouse.click(...at);
  await slipOf(page).getByText("That click did nothing").waitFor();
  await press(page, "Cancel");
  await slipOf(page).waitFor({ state: "detached" });

  await page.locator(".ai-pill").click();
  await page.getByRole("link", { name: "Go to pausing AI orders" }).click();
  await page.keyboard.press("Escape");
  // The second click lands where the first has just paused. It must not resume, so "Paused by you"
  // has to stand afterwards.
  await page.getByRole("button", { name: "Pause AI orders" }).dblclick({ delay: 100 });
  await page.getByText("Paused by you").waitFor();
  await expect(prepare(ai)).rejects.toThrow("trading by AI is paused");
  await expect(ask(ai, "resume_trading")).rejects.toThrow("only the user can resume");
  // A second press of the hand that has just paused would do nothing there.
  await page.getByRole("button", { name: "Resume AI orders" }).press("Enter");
  await page.getByText("Paused by you").waitFor({ state: "detached" });
  expect(terminal.sent).toBe(0);

  // While the order is out it is too late for a no: the slip doesn't ask any more, and says what came of it.
  terminal.setPrice("BTCUSD", 60_000, 1000);
  const late = await prepare(ai, { symbol: "BTCUSD", side: "BUY", volume: 0.01 });
  terminal.fault("trade", { silent: true, match: isReal });
  const before = terminal.sent;
  // The expectation is attached now and awaited after the drop. The order has to stay open while
  // the slip is looked at, and its failure needs a handler by the time it comes.
  const lost = expect(confirm(late)).rejects.toThrow("MAY have been executed");
  // Dropped before this, the connection would be lost with no order out, and nothing would be in
  // doubt.
  await until("the order at the terminal", () => terminal.sent > before);
  await slipOf(page).getByRole("button", { name: "Sending…" }).waitFor();
  terminal.drop();
  await lost;
  await slipOf(page).getByText("The order MAY have been sent").waitFor();
  const jobs = await page.evaluate(() => zuv.aiActivity());
  expect(jobs.ok && jobs.data?.[0].steps.at(-1)).toMatchObject({ unsure: true });
});

test("the limits hold against paired changes, a terminal that lies, a stranger and a kill", async () => {
  const limits = { max_risk_per_trade_usd: 15, max_daily_loss_usd: 100, max_orders_per_hour: 3 };
  const { ai, confirm, terminal, program, dataDir } = await openGate(limits);
  const waiting = await confirm(await prepare(ai, { ...ORDER, type: "limit", price: 2330, sl: 2329 }));
  const change = (to: object) => ask<TradePreview>(ai, "preview_modify_order", { ticket: waiting.result.order, ...to });
  // Both are previewed against the order as it stands, at 2330 with its stop at 2329. Each alone
  // puts 10 between price and stop, which is under the limit of 15. Together they make 2339 − 2320
  // = 19, so the second has to be reckoned anew when it is confirmed.
  const [price, stop] = [await change({ price: 2339 }), await change({ sl: 2320 })];
  await confirm(price);
  await expect(confirm(stop)).rejects.toThrow("loss at the stop is 19 USD");

  const { result } = await confirm(await prepare(ai));
  // The account arrives without its server time. That bars new orders, while positions can still
  // be listed and closed.
  const undo = terminal.fault("snapshot", { bend: (all) => ({ ...(all as object), account: { currency: "USD" } }) });
  const broken = { profit: null, time: undefined };
  terminal.fault("positions", { bend: (all) => (all as object[]).map((one) => ({ ...one, ...broken })) });
  expect(await ask(ai, "get_positions")).toMatchObject({ positions: [{ ticket: result.order }] });
  await expect(prepare(ai)).rejects.toThrow("account.server_time cannot be read");
  await confirm(await ask(ai, "preview_close_position", { ticket: result.order }));
  undo();

  const { port, login, server } = terminal.options;
  // Without resume() nothing would read what the socket receives, and its close might never be
  // reported.
  const stranger = connect(port, "127.0.0.1").resume();
  stranger.write(`zuvara\tother\t${login}\t${server}\t5320\t1.27\n`);
  await once(stranger, "close");
  await until("the log's line", () => program.output().includes("the account is connected with another token"));

  const out = await prepare(ai);
  const before = terminal.sent;
  terminal.fault("trade", { silent: true, match: isReal });
  // The kill comes before any answer. The empty catch keeps the failed call from being reported as
  // an unhandled rejection.
  confirm(out).catch(() => {});
  await until("the order at the terminal", () => terminal.sent > before);
  await program.stop("SIGKILL");
  await terminalConnected((await openProgram(dataDir)).page);
  const again = await joinAi(dataDir);
  await expect(prepare(again)).rejects.toThrow("you have not looked everywhere since");
  for (const look of ["get_positions", "get_trade_history"]) await ask(again, look);
  // The limit order, the market order and the one cut off by the kill make three. The changed
  // price and the close are not counted, or the third would have been refused already.
  await expect(prepare(again)).rejects.toThrow("3 orders were sent in the last hour");
  expect(auditOf(dataDir, out.confirm_token).map(({ outcome }) => outcome)).toEqual(["previewed", "unknown"]);
});
