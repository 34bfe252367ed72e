import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { ChartViewAnswer } from "../../shared/chart-view.ts";
import { freshData } from "./data.ts";
import { openConnected, openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { ask, joinAi } from "./road.ts";

test("an AI moves the chart; the user divides it, and finds all as it was left", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
  await openTerminal({ port, suffix: "m" });
  const { page } = await openProgram(dataDir);
  await terminalConnected(page);
  const ai = await joinAi(dataDir);
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  const frame = (name: string) => page.getByRole("group", { name });
  const symbol = page.locator(".mk-toolbar .symbol-picker b");

  await expect(ask(ai, "get_chart_view")).rejects.toThrow("set_chart_view opens it");
  const TEN_DAYS = 864_000;
  await ask(ai, "set_chart_view", { symbol: "EURUSD", timeframe: "h7", back_seconds: TEN_DAYS });
  await expect
    .poll(async () => {
      const { symbol, timeframe, visible } = await ask<ChartViewAnswer>(ai, "get_chart_view");
      // Weekends have no candles, and some room is free on the right.
      return [symbol, timeframe, visible && Math.round((visible.to_unix - visible.from_unix) / TEN_DAYS)];
    })
    .toEqual(["EURUSDm", "H7", 1]);
  expect(await symbol.textContent()).toBe("EURUSD");

  await button(/^Chart layout/).click();
  await button("3 charts, layout 3").click();
  await frame("Chart 2")
    .getByRole("button", { name: /symbol/ })
    .click();
  await page.keyboard.type("gold");
  await page.getByRole("button", { name: /^XAUUSD/ }).waitFor();
  await page.keyboard.press("Enter");
  await frame("Chart 2: XAUUSD M5").locator("canvas").waitFor();
  expect(await symbol.textContent()).toBe("EURUSD");
  await frame("Chart 2").locator(".mk-frame-body").click();
  await frame("Chart 2").locator(".mk-plot canvas").waitFor();
  expect(await symbol.textContent()).toBe("XAUUSD");
  // However long something hangs on the user's pointer, no AI moves the chart from under it.
  await page.mouse.down();
  for (const [tool, args] of [
    ["set_chart_view", { chart: 1, timeframe: "D1" }],
    ["set_chart_layout", { charts: 1 }],
    ["add_chart_indicator", { type: "rsi" }],
    ["open_screen", { screen: "order" }],
  ] as const) {
    await expect(ask(ai, tool, args)).rejects.toThrow("the user is working");
  }
  await page.mouse.up();

  // The keys go with the active chart, and each keeps its zoom.
  const barsShown = async () =>
    Number(/(\d+) of/.exec((await frame("Chart 2").locator(".chart-surface").getAttribute("aria-label")) ?? "")?.[1]);
  const before = await barsShown();
  await page.keyboard.press("ArrowUp");
  await expect.poll(barsShown).toBeLessThan(before);
  const zoomed = await barsShown();
  for (const [key, next] of [
    ["Alt+ArrowRight", "Chart 3"],
    ["Alt+ArrowLeft", "Chart 2"],
  ]) {
    await page.keyboard.press(key);
    await frame(next).locator(".mk-plot .chart-surface:focus").waitFor();
    expect(await barsShown()).toBe(zoomed);
  }
  for (const next of ["Chart 3", "Chart 2"]) {
    await frame(next).locator(".mk-frame-body").click();
    await frame(next).locator(".mk-plot .chart-surface:focus").waitFor();
  }

  // The form for an alert opens at the first press, also from a chart that isn't the active one, and leads back there.
  await frame("Chart 3").locator(".chart-surface").focus();
  await page.keyboard.press("Alt+a");
  const alert = page.getByRole("dialog", { name: "Create an alert on EURUSD" });
  await alert.getByLabel("Open an AI Trading Team case").check();
  await alert.getByText("EURUSD is not allowed yet").waitFor();
  await frame("Chart 3").locator(".mk-plot").waitFor();
  // The first may be for the AI's bar, if that is still there.
  await expect.poll(async () => (await alert.count()) && page.keyboard.press("Escape")).toBe(0);
  await frame("Chart 3").locator(".mk-plot .chart-surface:focus").waitFor();
  await page.keyboard.press("Alt+ArrowLeft");
  await frame("Chart 2").locator(".mk-plot .chart-surface:focus").waitFor();

  await page.keyboard.press("Alt+Enter");
  await frame("Chart 1").waitFor({ state: "hidden" });
  await button("Show all charts").click();

  const divider = page.locator(".mk-divider").first();
  await divider.hover({ position: { x: 1, y: 80 } });
  await page.mouse.down();
  await page.mouse.move(1, 300, { steps: 3 });
  await page.mouse.up();
  await button(/^Chart layout/).click();
  await button("+ Save this layout").click();
  await page.keyboard.type("mine\n");
  await page.keyboard.press("Escape");
  await divider.dblclick({ position: { x: 1, y: 80 } });
  expect(await divider.getAttribute("aria-valuenow")).toBe("60");
  await frame("Chart 3").getByRole("button", { name: "Close this chart" }).click();

  await page.reload();
  await frame("Chart 2: XAUUSD M5").locator(".mk-plot").waitFor();
  await button("Chart layout: 2 charts").click();
  await button("mine").click();
  await frame("Chart 3: EURUSD M15").locator("canvas").waitFor();
  expect(await divider.getAttribute("aria-valuenow")).toBe("12");
  // Even the narrowest gets all the room.
  await frame("Chart 1").getByRole("button", { name: "Enlarge this chart" }).click();
  const widthOf = async (part: Locator) => (await part.boundingBox())?.width;
  await expect.poll(() => widthOf(frame("Chart 1"))).toBe(await widthOf(page.locator(".mk-grid")));
  await button("Show all charts").click();

  // An edit of the settings shows at once, and is gone with Escape; a template made of it stays.
  await button("Enlarge this chart").nth(1).click();
  const legendTitle = page.locator(".mk-plot .chart-legend b");
  await button("Chart settings").click();
  await page.keyboard.press("ArrowDown");
  await page.getByRole("tabpanel", { name: "Status line" }).getByRole("checkbox").first().uncheck();
  await legendTitle.waitFor({ state: "detached" });
  await button("Template").click();
  await page.getByLabel("New template name").pressSequentially("15 bare\n");
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await expect.poll(() => legendTitle.textContent()).toBe("XAUUSDm M5");
  await button("Chart settings").click();
  await button("Template").click();
  await button("15 bare").click();
  await button("Ok").click();
  await legendTitle.waitFor({ state: "detached" });
});

test("charts beside the active one keep their dates, scale and kind, and follow it to candles that they hadn't", async () => {
  const { page, dataDir } = await openConnected({ onboardingDone: true, language: "en" });
  const ai = await joinAi(dataDir);
  const frame = (chart: number) => page.getByRole("group", { name: `Chart ${chart}` });
  const lineOn = (chart: number) => frame(chart).locator(".dw-line").getAttribute("d");
  const activate = async (chart: number) => {
    await frame(chart).locator(".mk-frame-body").click();
    await frame(chart).locator(".mk-plot .dw-line").waitFor();
  };

  await ask(ai, "open_screen", { screen: "pasar" });
  const slots = ["H1", "M30"].map((timeframe) => ({ symbol: "XAUUSD", timeframe }));
  slots.push({ symbol: "EURUSD", timeframe: "H1" });
  await ask(ai, "set_chart_layout", { charts: 3, slots, active: 1, sync: { draw: true, time: true } });
  const days = { symbol: "XAUUSD", timeframe: "D1", count: 30 };
  const { rows } = (await ask<{ candles: { rows: [string, ...number[]][] } }>(ai, "get_candles", days)).candles;
  const points = [rows[1], rows[3]].map(([time, open]) => ({ t: Date.parse(`${time}Z`) / 1000, p: open }));
  await ask(ai, "save_chart_drawing", { symbol: "XAUUSD", kind: "trend", points });
  await ask(ai, "set_chart_view", { at: rows[0][0] });
  const apart = async () => {
    const [one, other] = (await Promise.all([1, 2].map(lineOn))).map((d) => d!.match(/[\d.]+/g)!.map(Number));
    return Math.max(...one.map((place, i) => Math.abs(place - other[i])));
  };
  await expect.poll(apart).toBeLessThan(2);

  await ask(ai, "set_chart_layout", { sync: { time: false } });
  await ask(ai, "set_chart_style", { kind: "heikin" });
  await activate(1);
  const upright = await lineOn(1);
  await page.keyboard.press("Alt+i");
  await expect.poll(() => lineOn(1)).not.toBe(upright);
  const inverted = await lineOn(1);
  for (const next of [2, 1]) {
    await activate(next);
    expect(await lineOn(1)).toBe(inverted);
  }

  // The legend has stepped down for the AI's bar, and goes up again with it, also under a pointer over the candles.
  const legendAt = async () => (await frame(1).locator(".chart-legend").boundingBox())!.y;
  const low = await legendAt();
  await page.keyboard.press("Escape");
  await page.locator(".ai-bar button").last().click();
  await frame(1).locator(".mk-frame-body").hover();
  await expect.poll(legendAt).toBeLessThan(low);

  // The note on another chart's symbol doesn't move that chart from under the pointer.
  const note = page.getByText("EURUSD is not allowed yet");
  const top = async () => (await frame(3).boundingBox())!.y;
  const before = await top();
  await frame(3).locator(".mk-frame-body").click();
  await note.waitFor({ state: "attached" });
  expect(await top()).toBe(before);
  // Nor does it ever move what stands beside the charts, as the lists of positions do.
  const beside = () => page.locator(".mk-body").boundingBox();
  const place = await beside();
  await page.mouse.move(5, 5);
  await note.waitFor();
  expect(await beside()).toEqual(place);
});

test("a chart keeps its date on another screen, among more charts and beside the active one", async () => {
  const { page, dataDir } = await openConnected({ onboardingDone: true, language: "en" });
  const ai = await joinAi(dataDir);
  const go = (screen: string) => ask(ai, "open_screen", { screen });
  const date = page.locator(".mk-date input").first();
  const visible = async () => (await ask<ChartViewAnswer>(ai, "get_chart_view")).visible?.from_unix;
  const keeps = async (seen: number | undefined) => {
    await page.locator(".mk-plot .chart-surface").waitFor();
    await expect.poll(visible).toBe(seen);
  };

  await go("pasar");
  const days = { symbol: "XAUUSD", timeframe: "D1", count: 10 };
  const { rows } = (await ask<{ candles: { rows: [string, ...number[]][] } }>(ai, "get_candles", days)).candles;
  await ask(ai, "set_chart_view", { symbol: "XAUUSD", timeframe: "M15", at: rows[0][0] });
  const seen = await visible();
  await go("order");
  await go("pasar");
  await keeps(seen);
  await ask(ai, "set_chart_layout", { charts: 2 });
  await keeps(seen);

  // A day's bars show that date beside the newest one.
  await ask(ai, "set_chart_view", { timeframe: "D1" });
  await date.fill(rows[0][0].slice(0, 10));
  await ask(ai, "set_chart_layout", { active: 2 });
  await expect.poll(() => date.inputValue()).toBe("");
  await ask(ai, "set_chart_layout", { active: 1 });
  await ask(ai, "set_chart_view", { timeframe: "M15" });
  await keeps(seen);
});
