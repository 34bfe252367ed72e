import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import type { WindowApi } from "../../shared/api.ts";
import type { UiMapAnswer, UiScrollAnswer, UiWaitAnswer } from "../../shared/ui-control.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { until } from "../harness.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { ask, joinAi, openRoad } from "./road.ts";

declare const zuv: WindowApi;

const boxOf = (what: Locator) => until("a box", () => what.boundingBox());

/** How far two things are apart; below 0 where one lies over the other. */
async function gap(one: Locator, other: Locator): Promise<number> {
  const [a, b] = [await boxOf(one), await boxOf(other)];
  return Math.max(a.x - b.x - b.width, b.x - a.x - a.width, a.y - b.y - b.height, b.y - a.y - a.height);
}

async function underCursor(page: Page) {
  const { x, y } = await boxOf(page.locator(".ai-cursor"));
  return page.evaluate(`document.elementFromPoint(${x}, ${y}).labels?.[0].textContent`);
}

test.each([
  {
    language: "en",
    wish: "Show me where I limit my risk",
    control: "Max risk per order (USD)",
    sentence: "Here you set the most that one order may lose.",
    bar: "AI Chat is pointing",
  },
  {
    language: "id",
    wish: "Tunjukkan di mana saya membatasi risiko",
    control: "Risiko per order maks. (USD)",
    sentence: "Di sini Anda mengatur rugi terbesar untuk satu order.",
    bar: "AI Chat sedang menunjukkan",
  },
])("asked where risk is limited ($language), an AI points at the limit and says so beside it", async (texts) => {
  const { language, wish, control, sentence, bar } = texts;
  const { dataDir, port } = await freshData({ onboardingDone: true, language });
  await openTerminal({ port });
  let waits: string[] = [];
  const model = await new SimulatedAnthropic([
    { tools: [{ name: "open_screen", input: { screen: "pengaturan", tab: "order" } }] },
    { tools: [{ name: "wait_for_ui", input: { text: control } }] },
    // Its user's own words in the chat aren't what they wait for.
    { tools: [{ name: "wait_for_ui", input: { text: wish, timeout_s: 0.2 } }] },
    ({ body }) => {
      waits = body.messages.flatMap(
        (message: unknown) => JSON.stringify(message).match(/met\W+(true|false)/)?.[1] ?? [],
      );
      return { tools: [{ name: "find_ui", input: { query: control } }] };
    },
    ({ body }) => {
      const [, ref] = JSON.stringify(body.messages.at(-1)).match(/"ref\W+(\w+)/) ?? [];
      return { tools: [{ name: "highlight_ui", input: { ref, text: sentence } }] };
    },
    { text: "Ok." },
  ]).listen();
  onTestFinished(() => model.close());
  const { page } = await openProgram(dataDir, { ZUV_ANTHROPIC_BASE_URL: model.url, ZUV_FAKE_CRYPT: "1" });
  await terminalConnected(page);

  await page.getByRole("button", { name: "AI Chat", exact: true }).click();
  const chat = page.getByRole("complementary", { name: "AI Chat" });
  await chat.getByLabel("API key").fill(`sk-ant-${"secret".repeat(5)}`);
  await page.keyboard.press("Enter");
  await chat.locator("textarea").fill(wish);
  await page.keyboard.press("Enter");
  await chat.getByText("Ok.", { exact: true }).waitFor();
  expect(waits).toEqual(["true", "false"]);

  await expect.poll(() => underCursor(page)).toBe(control);
  const note = page.getByRole("note").filter({ hasText: sentence });
  const apart = await gap(note, page.getByLabel(control));
  expect(apart).toBeGreaterThan(0);
  expect(apart).toBeLessThan(24);
  await page.getByRole("status").filter({ hasText: bar }).waitFor();

  // Its bar takes nothing away from under the pointer when it goes, before that leaves or has rested for some seconds.
  await page.locator("#content").hover();
  const place = await page.getByLabel(control).boundingBox();
  await page.keyboard.press("Escape");
  await note.waitFor({ state: "detached" });
  expect(await page.getByLabel(control).boundingBox()).toEqual(place);
  const rests = language === "id";
  if (!rests) await page.mouse.move(1, 1);
  const isBack = expect.poll(() => page.getByLabel(control).boundingBox(), { timeout: rests ? 15_000 : 4000 });
  await isBack.not.toEqual(place);
});

test("the guide waits and scrolls, keeps out of the user's way, and obeys nobody but the user", async () => {
  const { page, dataDir } = await openRoad({ aiCursor: "fast", aiUiPermissions: { ...PERMS_DEFAULT, alert: "ask" } });
  const ai = await joinAi(dataDir);
  const refOf = (query: string, role?: string) =>
    until(query, async () => (await ask<UiMapAnswer>(ai, "find_ui", { query, role })).elements.at(0)?.ref);
  const bar = page.locator(".ai-bar");
  const button = (name: string) => page.getByRole("button", { name, exact: true });

  // Above a screen the bar has room of its own.
  await ask(ai, "open_screen", { screen: "pengaturan", tab: "order" });
  await page.locator("[data-risk-lot]").waitFor();
  const scroll = (direction: string) => ask<UiScrollAnswer>(ai, "ui_scroll", { direction });
  expect(await scroll("bottom")).toMatchObject({ at_top: false, at_bottom: true });
  expect((await scroll("top")).scrolled_px).toBeLessThan(0);
  expect(await gap(bar, page.locator("#content"))).toBeGreaterThan(0);

  // A script's click is not the user's.
  const ref = await refOf("Search settings");
  const search = page.getByLabel("Search settings");
  await ask(ai, "highlight_ui", { ref, text: "Look for it here.", step: 1, of: 2 });
  expect(await gap(bar, page.getByRole("note").filter({ hasText: "Look for it" }))).toBeGreaterThan(0);
  const waitWhile = async (click: () => Promise<void>, timeout_s: number) => {
    let answer: UiWaitAnswer | undefined;
    const waiting = ask<UiWaitAnswer>(ai, "wait_for_ui", { ref, timeout_s }).then((it) => (answer = it));
    await until("the wait's end", () => click().then(() => answer));
    return waiting;
  };
  expect(await waitWhile(() => search.dispatchEvent("click"), 0.5)).toMatchObject({ met: false });
  expect(await waitWhile(() => search.click(), 10)).toMatchObject({ met: true, clicked: "Search settings" });

  // It floats over the charts, off Sell and Buy, and is on no picture of them.
  await ask(ai, "open_screen", { screen: "pasar" });
  await page.locator(".mk-charts canvas").first().waitFor();
  await ask(ai, "highlight_ui", { ref: await refOf("Indicators", "button"), text: "Add one here." });
  for (const mark of [bar, page.locator(".ai-callout")]) {
    expect(await gap(mark, page.locator(".quick-order"))).toBeGreaterThan(0);
  }
  await expect.poll(() => gap(bar, page.locator(".chart-legend-list"))).toBeGreaterThan(0);
  await page.evaluate(`new MutationObserver(() => (window.seen ??= []).push(
    getComputedStyle(document.querySelector(".work-bars")).opacity)).observe(document.body, { attributeFilter: ["class"] })`);
  await ai.callTool({ name: "get_chart_screenshot" });
  expect(await page.evaluate("seen")).toEqual(["0", "1"]);

  // "Press it" is for the lots that stood there, in the note and in the bar.
  const sell = { ref: await refOf("Sell", "button"), text: "Press it, as agreed." };
  await ask(ai, "highlight_ui", sell);
  const noted = page.getByText(sell.text);
  await expect.poll(() => noted.count()).toBeGreaterThan(0);
  const lot = page.getByLabel("Lot for quick orders");
  await lot.fill("0.37");
  await expect.poll(() => noted.count()).toBe(0);
  expect(await page.locator(".ai-cursor").count()).toBe(0);
  await expect(ask(ai, "highlight_ui", sell)).rejects.toThrow("Now it is 0.37 lot");
  await lot.blur();

  // No script answers a question, and Tab leads from a dialog to the bar.
  await page.keyboard.press("Alt+a");
  const clicking = ask(ai, "ui_click", { ref: await refOf("Add condition", "button") }).then(() => "done", String);
  await button("Allow").click({ trial: true });
  for (const name of ["Allow", "Always let every AI do things like this", "Stop"])
    await button(name).dispatchEvent("click");
  await button("Decline").click();
  expect(await clicking).toContain("the user declined");
  await until("Tab to reach the bar", () => page.keyboard.press("Tab").then(() => bar.locator(":focus").count()));

  await page.evaluate(() => zuv.pinSet("482913").then(() => zuv.pinLockNow()));
  await bar.waitFor({ state: "detached" });
});
