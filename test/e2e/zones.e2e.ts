/*
 * Walks through the screens, menus, tabs and panes of the window and checks which zone each
 * control gives to an AI: allow, confirm with a kind, or deny. The page's own audit lists the
 * controls that are present at a given moment, and the auditor gathers these lists under their
 * route. A control therefore counts even if its menu has been closed since. Only when the walk is
 * over are the gathered records held against the general rules and the guarded table, so whatever
 * opens a new part of the window must come before that.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { openDevPage } from "./dev-page.ts";

/**
 * One control as the page's audit reports it. An unmarked control fails the test at the end, and
 * so does one in the confirm zone without a kind.
 */
interface Control {
  name: string;
  zone: string;
  kind?: string;
  marked: boolean;
  path: string;
}

/** Looks at the window again and again, and remembers every control that it saw. */
function auditor(page: Page) {
  // Keyed by route, path and name, so looking again replaces a record instead of adding one, and
  // the latest zone is the one checked.
  const seen = new Map<string, Control & { route: string }>();
  // The timeout set inside an animation frame runs after that frame, so the audit sees what the
  // last action has drawn.
  const painted = () => page.evaluate("new Promise((done) => requestAnimationFrame(() => setTimeout(done)))");

  // The default is worked out at each call: "#/pasar" gives "pasar". Settings pass a route of
  // their own, to keep their categories apart.
  async function look(route = new URL(page.url()).hash.slice(2)): Promise<void> {
    await painted();
    for (const control of await page.evaluate<Control[]>("__zuvUiAudit()")) {
      seen.set(`${route} ${control.path} ${control.name}`, { ...control, route });
    }
  }

  async function lookBehind(openers: Locator, close?: () => Promise<void>): Promise<void> {
    await openers.first().waitFor();
    // The handles are taken once, before the first click, so openers that appear during the walk
    // are not visited.
    for (const opener of await openers.elementHandles()) {
      // Sends the event straight to the element, without Playwright's wait for it to be visible
      // and uncovered, so an opener under another's menu is still reached.
      await opener.dispatchEvent("click");
      await look();
      await close?.();
    }
  }

  return { look, lookBehind, controls: () => [...seen.values()] };
}

/** What must never become looser: a screen, a part of the control's path or its name, and its zone. */
const GUARDED: [route: string, what: RegExp, zone: string][] = [
  ["ringkasan", /account-switcher|conn-chip/, "deny"],
  ["ringkasan", /entry-table/, "confirm position"],
  ["pasar", /quick-order/, "confirm order"],
  ["pasar", /positions-panel/, "confirm position"],
  ["pasar", /mk-zone-actions|chart-templates/, "deny"],
  ["pasar", /AI may move|Sell or Buy is clicked/, "deny"],
  ["pasar", /Show alert lines|Alert sound volume/, "confirm alert"],
  ["pasar", /^(Hide drawings|Lock all drawings)/, "confirm drawing"],
  ["pasar", /tm-split|tm-body|tm-add|tm-tab-x/, "confirm terminalInput"],
  ["pasar", /chat-input/, "deny"],
  ["pasar", /chat-manage/, "deny"],
  ["order", /order-single/, "confirm order"],
  ["alert", /al-ea-form/, "confirm alert"],
  ["jurnal", /journal-form/, "confirm journal"],
  ["otomasi", /^(?!Run now|Resume|Play).* in .*tbody > tr > td > div/, "confirm position"],
  ["otomasi", /^Turn on watch/, "deny"],
  ["otomasi", /^(Send order|Skip|Cancel order) in .*finding-card/, "deny"],
  ["bantuan", /\.help.* > (button|input)/, "allow"],
  ["tim", /\.team/, "deny"],
  ["pengaturan/order", /risk-limits/, "confirm risk"],
  ["pengaturan/order", /section\.settings-section/, "deny"],
  ["pengaturan/tampil", /^English/, "confirm language"],
  ["pengaturan/notif", /settings-line|^Delete token/, "deny"],
  ["pengaturan/ai", /settings-section/, "deny"],
];

test("every control of every screen has its zone", async () => {
  const page = await openDevPage("ringkasan", "alerts,auto,drawings,grid,news,telegram,ten,update");
  const { look, lookBehind, controls } = auditor(page);
  // A pattern may fit the path, the name, or both joined as "Skip in" and the path. The joined
  // form lets a row of the table pick one button within one kind of card.
  const guarded = (where: string, what: RegExp) =>
    controls().filter(
      ({ route, name, path }) => route === where && [path, name, `${name} in ${path}`].some((told) => what.test(told)),
    );
  /** Rows and panes come when their answers do: walks again until it has met all that is guarded there. */
  const untilMet = async (route: string, walk = () => look(route)) => {
    // Gives the rows of the table that have met no control yet, so a timeout names just what is
    // missing. A route without rows is done after one walk.
    const unmet = async () => {
      await walk();
      return GUARDED.filter(([where, what]) => where === route && guarded(where, what).length === 0);
    };
    await expect.poll(unmet).toEqual([]);
  };
  const dismiss = () => page.keyboard.press("Escape");
  const open = async (route: string) => {
    await page.evaluate(`location.hash = "/${route}"`);
    // Waits for a control outside the banner, which could be there before the screen's own
    // content.
    await page.locator(`[data-screen=${route}] > :not(.banner) :is(button, a, input)`).first().waitFor();
    await look();
  };

  // Read from the rail, so a screen that is added there is walked without a change here.
  const routes = await page
    .locator("a.rail-item")
    .evaluateAll((links) => links.map((link) => link.getAttribute("href")!.slice(2)));
  for (const route of [...routes, "semua-akun"]) {
    await open(route);
    // These two keep guarded controls behind tabs and panes, which a plain look doesn't open; each
    // gets its own walk further down.
    if (route !== "otomasi" && route !== "pasar") await untilMet(route);
  }
  await lookBehind(page.locator(".bar [aria-expanded]"), dismiss);

  await open("otomasi");
  const runNow = (row: RegExp) => page.getByRole("row", { name: row }).getByRole("button", { name: "Run now" });
  // The same button differs by row: what it starts decides the kind that has to be confirmed.
  expect(await runNow(/Lihat emas/).getAttribute("data-ai-kind")).toBe("terminalInput");
  expect(await runNow(/AI Trading Team, EURUSD/).getAttribute("data-ai-kind")).toBe("position");
  await untilMet("otomasi", () => lookBehind(page.locator(".automation > header [role=radio]")));
  const toChart = page.locator(".finding-card").first().getByRole("button", { name: "See on the chart" });
  expect(await toChart.getAttribute("data-ai-area")).toBe("chart");

  await open("pengaturan");
  await page.locator("#risk-limits input").first().waitFor({ state: "attached" });
  // Pairs the boxes with the navigation buttons by position, so both must stand in the same order.
  for (const [i, box] of (await page.locator("[data-set-cat]").all()).entries()) {
    await page.locator(".settings-nav > button").nth(i).dispatchEvent("click");
    await box.locator(":is(button, input):visible").first().waitFor();
    await untilMet(`pengaturan/${await box.getAttribute("data-set-cat")}`);
  }

  await open("pasar");
  await page.locator(".chart-surface").waitFor();
  // Kept as a function because it is walked twice: now, and again until all that is guarded on
  // this screen has been met.
  const lookAtPanes = () => lookBehind(page.locator(".mk-panel [role=tab], .mk-rail-tabs button"));
  await lookAtPanes();
  await lookBehind(page.locator(":is(.mk-toolbar, .drawing-rail) [aria-haspopup]:enabled"), dismiss);
  await page.getByRole("button", { name: /^Chart settings/ }).click();
  await lookBehind(page.locator(".chart-settings [role=tab]"));
  await dismiss();
  await page.locator(".chart-surface").click({ button: "right" });
  await look();
  await dismiss();
  // Nothing closes these afterwards: the terminal and the chat have to stay open for the steps
  // below.
  await lookBehind(page.locator(".rail-item[aria-pressed=false]:not(.mk-rail-tabs *), .chat-toggle"));
  await page.locator(".tm-split").waitFor();
  await page.locator(".chat-input textarea").waitFor();
  await look();
  await lookBehind(page.locator(".tm-head [aria-haspopup]"), dismiss);
  await page.locator(".chat-head [aria-pressed]").click();
  await page.locator(".chat-manage button").first().waitFor();
  // Comes last on this screen, since the table also names parts of the terminal, the chat and its
  // manage view, which are open only now. What was seen in closed menus is still on record.
  await untilMet("pasar", lookAtPanes);

  // What the user steers an AI with is in no map.
  await page.evaluate(`push("onChartRequest", 1, { op: "ui_note", line: "Looking" })`);
  await page.locator("[data-ai-overlay] button").first().waitFor();
  await look();

  const all = controls();
  // Turned into text so that a failure names the screen and the control.
  expect(all.filter(({ marked }) => !marked).map(({ route, name, path }) => `${route}: ${name} (${path})`)).toEqual([]);
  expect(all.filter(({ zone, kind }) => zone === "confirm" && !kind)).toEqual([]);
  expect(all.filter(({ path }) => path.includes(".ai-bar"))).toEqual([]);
  for (const [where, what, zone] of GUARDED) {
    // Zone and kind are joined, as in "confirm order", and the set must hold exactly the one
    // expected. A single match in another zone fails the row, and so does a row without matches.
    const zones = new Set(guarded(where, what).map(({ zone, kind }) => (kind ? `${zone} ${kind}` : zone)));
    expect.soft([...zones], `${where} ${what}`).toEqual([zone]);
  }
});
