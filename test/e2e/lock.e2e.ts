/*
 * Checks what a locked window refuses, what goes on behind it, and where keys end up around the
 * PIN. The first test sets an alert and a PIN in one run of the program, then starts another run
 * on the same data, which opens locked. There it tries the page's own API, an AI's trade and the
 * price alert before it types the PIN. The second test locks a running window over an AI's slip
 * and unlocks it again.
 */
import { expect, test } from "vitest";
import { API_TABLE, type WindowApi } from "../../shared/api.ts";
import { PROGRAM } from "../../sim/cli/install.ts";
import { until } from "../harness.ts";
import { expectNoErrors, openProgram, terminalConnected } from "./opened.ts";
import { ask, joinAi, ORDER, openRoad, prepare, slipOf } from "./road.ts";

declare const zuv: WindowApi;

const PIN = "271828";
/**
 * Taken from the table itself, so a request that is added later is tried behind the lock too.
 */
const REQUESTS = Object.entries(API_TABLE).flatMap(([name, [kind]]) => (kind === "request" ? [name] : []));

test("behind the lock, the page's own console neither reads nor changes; all that it waited for comes with the PIN", async () => {
  const { dataDir, program, page: first, terminal } = await openRoad();
  const alert = { symbol: "XAUUSD", condition: { op: "gt", value: 2355 } };
  // A window that is still opening answers nothing.
  await first.locator(".screen").first().waitFor();
  expect(await first.evaluate((args) => zuv.tool("set_alert", args), alert)).toMatchObject({ ok: true });
  // As its dialog would have it: the alert also puts the AI team to work.
  await first.evaluate(async () => {
    const kept = await zuv.keptTexts();
    // The stored alert is kept as it is but for one more entry under notify, the request that the
    // team will get when it fires.
    const [alert] = JSON.parse((kept as { data: Record<string, string> }).data["zuv.priceAlerts"]);
    const priceAlerts = JSON.stringify([{ ...alert, notify: { ...alert.notify, team: "Look for a setup" } }]);
    await zuv.keepTexts({ "zuv.priceAlerts": priceAlerts, "zuv.changes": "1000" });
  });
  expect(await first.evaluate((pin) => zuv.pinSet(pin), PIN)).toEqual({ ok: true });
  await program.stop();

  const { page } = await openProgram(dataDir, { ZUV_TEAM_CLI: PROGRAM });
  await expectNoErrors(page);
  await terminalConnected(page);
  await page.getByText("ZUV is locked").waitFor();
  // A print would still have what the lock covers.
  await page.emulateMedia({ media: "print" });
  expect(await page.locator("#root").isVisible()).toBe(false);
  await page.emulateMedia({ media: null });

  const answered = await page.evaluate(
    async (names) => {
      const api = zuv as unknown as Record<string, () => Promise<unknown>>;
      // Just a rejection named LockedError counts as refused. A request that fails in another way,
      // say for its missing arguments, counts as answered.
      const refused = (name: string) =>
        api[name]().then(
          () => false,
          (error: Error) => error.name === "LockedError",
        );
      const asked = await Promise.all(names.map(async (name) => [name, await refused(name)] as const));
      return asked.filter(([, isRefused]) => !isRefused).map(([name]) => name);
    },
    REQUESTS.filter((name) => name !== "tool"),
  );
  // The order is that of the API table, since neither the filters nor Promise.all change it. A new
  // request that answers behind the lock makes this list fail.
  expect(answered).toEqual([
    "getStatus",
    "getSettings",
    "keptTexts",
    "keepTexts",
    "pinState",
    "pinUnlock",
    "pinBio",
    "pinLockNow",
    "telegramSend",
  ]);

  const account = await page.evaluate(async () => (await zuv.getStatus()).activeAccount);
  // An error doesn't keep its class on the way out of the page, so its name is handed back in
  // place of a result.
  const call = (name: string, args?: object) =>
    page.evaluate(([name, args]) => zuv.tool(name, args).catch(({ name }: Error) => name), [
      name,
      { ...args },
    ] as const);
  // Calls that would trade, open a case or save something get a regular answer with the reason
  // "locked", while the reads below are rejected.
  for (const [name, args] of [
    ["preview_order", ORDER],
    ["quick_order", ORDER],
    ["open_team_case", { symbol: "XAUUSD", request: "buy" }],
    ["open_team_case", { symbol: "XAUUSD", request: "buy", origin: "alert", account }],
    ["set_preference", { key: "a", value: "b" }],
  ] as const)
    expect(await call(name, args), name).toMatchObject({ ok: false, fate: "refused", why: [{ code: "locked" }] });
  for (const name of ["get_positions", "ui:resume", "ui:undo"]) expect(await call(name), name).toBe("LockedError");
  // What alerts read.
  expect(await call("get_symbol_info", { symbol: "XAUUSD" })).toMatchObject({ ok: true });
  expect(terminal.sent).toBe(0);

  // What works behind the lock goes on.
  const ai = await joinAi(dataDir);
  const { confirm_token } = await prepare(ai);
  await ask(ai, "confirm_trade", { confirm_token });
  // Stands in for the browser's notifications and keeps the last one as a text that can be read
  // from here.
  await page.evaluate("Notification = function (title, { body }) { noted = title + ': ' + body }; noted = ''");
  // 2360 is above the alert's 2355, so its "gt" condition is met.
  terminal.setPrice("XAUUSD", 2360, 20);
  const note = await until("the alert's note", () => page.evaluate<string>("noted"));
  // The note names neither the symbol nor the price, as it can be seen while the window is locked.
  expect(note).toBe("Zuvara: There is a new notification. Open ZUV to see it.");
  // Until the case exists the question fails, and undefined makes the wait go on.
  const opened = () => ask<{ request: string }>(ai, "get_team_case", { id: 1 }).catch(() => undefined);
  const { request } = await until("the alert's case", opened);
  expect(request).toBe("Look for a setup (alert fired: XAUUSD 2355)");
  const row = page.locator("[data-ticket]");
  expect(await row.count()).toBe(0);

  await page.keyboard.type(PIN);
  await row.waitFor();
  expect(await call("get_positions")).toMatchObject({ ok: true });
});

test("no key for the lock answers the AI's slip behind it, nor does one that follows the PIN", async () => {
  const { dataDir, page } = await openRoad();
  const { keyboard } = page;
  expect(await page.evaluate((pin) => zuv.pinSet(pin), PIN)).toEqual({ ok: true });
  await prepare(await joinAi(dataDir));
  const slip = slipOf(page);
  // The slip must already take keys. Otherwise its own protection against early presses could hide
  // a lock that lets them through.
  await slip.locator(".slip-send:not([aria-disabled])").waitFor();
  const lock = page.getByRole("dialog", { name: "ZUV is locked" });
  const early = page.getByText("You pressed just as this slip appeared");

  await keyboard.press("Control+l");
  await lock.waitFor();
  for (const key of ["Enter", "Escape"]) await keyboard.press(key);
  await keyboard.type(PIN);
  // The PIN has already opened the lock by its last digit, so this is the Enter that people add
  // out of habit. It must not reach the slip.
  await keyboard.press("Enter");
  await page.locator(".slip:focus").waitFor();
  expect(await early.count()).toBe(0);

  // It is protected as when it appeared.
  await keyboard.press("Escape");
  await early.waitFor();
  await slip.locator(".slip-send:not([aria-disabled])").waitFor();
  await keyboard.press("Escape");
  await slip.waitFor({ state: "detached" });
});
