/*
 * Draws on the chart of the running program with mouse and keys, and compares what the page shows
 * with what the program has stored. Most tests start a program and a simulated terminal, call
 * openChart for gestures in chart pixels, and read the result through stored. Storing follows the
 * gesture with a delay, so most checks poll. The pixel positions count on the window size that
 * openChart sets, and the texts are Indonesian unless a test asks for English.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { type ChartDrawing, DRAWING_KINDS, isFreehandKind, POINTS } from "../../shared/drawings.ts";
import { until } from "../harness.ts";
import { openConnected, openProgram } from "./opened.ts";
import { ask, joinAi } from "./road.ts";

/**
 * This exists in the page and not in the test's process, so it may be used only inside functions
 * given to page.evaluate.
 */
declare const zuv: WindowApi;

const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * The extra text is joined to the selector, so "[data-kind=rect]" narrows the same element and
 * doesn't look inside it.
 */
const shown = (page: Page, more = "") => page.locator(`.dw[data-drawing]${more}`);

async function stored(page: Page): Promise<ChartDrawing[]> {
  const answer = await page.evaluate(() => zuv.tool("list_chart_drawings"));
  // A refused call must fail loudly; otherwise it could pass for a chart without drawings.
  if (!answer.ok) throw new Error(answer.error);
  return (answer.data as { drawings: ChartDrawing[] }).drawings;
}

/** Answers the pointer's ways over the chart, in pixels from its corner. */
async function openChart(page: Page) {
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.evaluate('location.hash = "#/pasar"');
  // The corner is measured once. After a restart or a return to the chart, openChart has to be
  // called again, or the gestures go by the old place.
  const corner = await until("the chart", () => page.locator(".chart-surface").boundingBox());
  const at = ([x, y]: number[]): [number, number] => [corner.x + x, corner.y + y];
  return {
    click: (spot: number[], button: "left" | "right" = "left") => page.mouse.click(...at(spot), { button }),
    async drag(from: number[], to: number[]) {
      await page.mouse.move(...at(from));
      await page.mouse.down();
      // The way is cut into three moves, so the page sees the pointer travel between press and
      // release.
      await page.mouse.move(...at(to), { steps: 3 });
      await page.mouse.up();
    },
  };
}

test("every kind is drawn from the rail, and is there again after a restart", async () => {
  const { page, program, dataDir } = await openConnected({ onboardingDone: true });
  const chart = await openChart(page);
  // Groups and entries stand in the order of the rail and its menus, because their indexes pick
  // the buttons below. A kind added to the rail has to be added here at the same place.
  const flyouts = [
    ["trend", "ray", "extended", "hline", "hray", "vline"],
    ["channel", "pitchfork"],
    ["fib", "fibext"],
    ["avwap"],
    ["xabcd", "elliott", "hs"],
    ["zone", "rect", "arrow", "brush", "marker"],
    ["long", "short"],
    ["note", "pnote", "icon"],
  ] as const;
  let made = 0;
  for (const [group, kinds] of flyouts.entries()) {
    for (const [entry, kind] of kinds.entries()) {
      const offer = page.locator(".dw-group").nth(group).getByRole("button").first();
      // A right click opens the group's menu. A group of one kind is taken with a plain click and
      // no menu.
      await offer.click({ button: kinds.length > 1 ? "right" : "left" });
      if (kinds.length > 1) await page.getByRole("menuitemradio").nth(entry).click();
      // Six drawings fit in a row, and odd points lie 45 pixels higher so that the points don't
      // fall on one line. For the eighth drawing (made = 7) point 1 is at x 40 + 140 + 18 = 198
      // and y 160 + 70 - 45 = 185.
      const spot = (i: number) => [40 + (made % 6) * 140 + i * 18, 160 + Math.floor(made / 6) * 70 - (i % 2) * 45];
      // The two trade plans are placed with a single click, whatever POINTS says of them.
      const clicks = kind === "long" || kind === "short" ? 1 : POINTS[kind];
      // The drag runs from point 0 to point 3, which is 54 pixels to the right and 45 up.
      if (isFreehandKind(kind) || clicks === 2) await chart.drag(spot(0), spot(3));
      else for (let i = 0; i < clicks; i++) await chart.click(spot(i));
      // The line break at the end is typed as Enter, which finishes the note.
      if (kind === "note") await page.getByLabel("Isi catatan").pressSequentially("retest\n");
      await shown(page, `[data-kind=${kind}][data-selected]`).waitFor({ state: "attached" });
      if (kind === "long") {
        // A dot before three digits could mean 1.5 or 1500; the field answers that it can't read
        // the number.
        await page.getByLabel("Risiko USD").fill("1.500");
        await page.getByText("Angka ini tidak terbaca.").waitFor();
      }
      made += 1;
    }
  }
  // Both lists are sorted, so the order of drawing doesn't count, but a kind that is missing or
  // stored twice fails.
  await expect.poll(async () => (await stored(page)).map(({ kind }) => kind).sort()).toEqual(DRAWING_KINDS.toSorted());

  await program.stop();
  const again = (await openProgram(dataDir)).page;
  await openChart(again);
  await expect.poll(() => shown(again).count()).toBe(DRAWING_KINDS.length);
  // The vertical line was the last kind taken from the first group, and a button still carries its
  // name after the restart.
  await button(again, "Garis vertikal").waitFor();
});

test("a drawing is moved, styled, copied, locked and undone, by mouse and by keys", async () => {
  const { page } = await openConnected({ onboardingDone: true });
  const chart = await openChart(page);
  const { keyboard } = page;
  const first = async () => (await stored(page))[0];

  // Held, the button opens its flyout and takes no tool.
  await button(page, "Fibonacci retracement").click({ delay: 450 });
  await page.getByRole("menu", { name: "Fibonacci" }).waitFor();
  await keyboard.press("Escape");
  // No capture layer means that no tool is waiting for points on the chart.
  expect(await page.locator(".dw-capture").count()).toBe(0);

  // The magnet would pull points to the candles, and the later clicks go by the pixels of the
  // drag.
  await button(page, "Magnet").click();
  await keyboard.press("Alt+KeyL");
  await keyboard.press("Alt+KeyI");
  await keyboard.press("Alt+KeyF");
  // The hint tells that the tool is ready; a drag before that might not draw.
  await page.getByText("level 0 ada di titik akhir. Esc untuk batal.").waitFor();
  await chart.drag([200, 150], [400, 350]);
  const drawn = await until("the retracement", first);
  // The drag went 200 pixels down the screen and yet ended at a higher price, so the scale stands
  // upside down. The arrow key check below counts on that.
  expect(drawn.points[1].p).toBeGreaterThan(drawn.points[0].p);

  // The drag ended at y 350, so level 0 lies there from x 200 to 400. Pressing at x 330 takes that
  // line and moves the whole drawing.
  await chart.drag([330, 350], [430, 390]);
  await expect.poll(async () => (await first()).points[0].t).toBeGreaterThan(drawn.points[0].t);
  await keyboard.press("Control+z");
  // Undo has to restore both points exactly, not merely bring them near.
  await expect.poll(async () => (await first()).points).toEqual(drawn.points);

  await chart.click([330, 350]);
  await keyboard.press("Shift+ArrowDown");
  // On the turned scale, down means a higher price.
  await expect.poll(async () => (await first()).points[0].p).toBeGreaterThan(drawn.points[0].p);
  await button(page, "Merah").click();
  await button(page, "Level").click();
  const levels = page.getByLabel("Level Fibonacci, dipisah spasi");
  // These levels are refused: the field is marked invalid, and the drawing must not take them
  // over.
  await levels.fill("0 20");
  await keyboard.press("Enter");
  expect(await levels.getAttribute("aria-invalid")).toBe("true");
  // A comma is read as a decimal sign and the levels are put in order: "1 0,5 0" is stored as "0
  // 0.5 1".
  await levels.fill("1 0,5 0");
  await keyboard.press("Enter");
  await button(page, "Kunci gambar ini").click();
  // The drawing is locked by now, so Delete must leave it alone. The copy that Control+d makes is
  // unlocked, which is why two drawings are expected below, with the same style.
  await keyboard.press("Delete");
  await keyboard.press("Control+d");
  const styled = { color: 5, text: "0 0.5 1" };
  await expect
    .poll(() => stored(page))
    .toMatchObject([
      { ...styled, locked: true },
      { ...styled, locked: false },
    ]);
  // This removes the copy, which is the one selected; the check further down finds only the
  // retracement and the new trend line.
  await keyboard.press("Delete");

  await keyboard.press("Alt+KeyT");
  // A line can be drawn without the mouse: Enter sets the first point, the arrows move on from
  // there, and the second Enter sets the other end.
  for (const key of ["Enter", "Shift+ArrowRight", "Shift+ArrowUp", "Enter"]) await keyboard.press(key);
  await expect.poll(() => stored(page)).toMatchObject([{ kind: "fib" }, { kind: "trend" }]);

  // Enter goes from point to point, and the arrows move only that one.
  const ends = async () => (await stored(page))[1].points;
  const [start, end] = await ends();
  // The first Enter takes hold of point 0 and the second of point 1, so the arrow moves the end
  // and leaves the start.
  for (const key of ["Enter", "Enter", "Shift+ArrowRight"]) await keyboard.press(key);
  await page.locator('.dw-grip[data-grip="1"][data-held]').waitFor();
  await expect.poll(async () => (await ends())[1].t).toBeGreaterThan(end.t);
  expect((await ends())[0]).toEqual(start);

  // A box is also taken a little beside its edge.
  await keyboard.press("Escape");
  await keyboard.press("Alt+Shift+KeyR");
  await chart.drag([600, 230], [700, 330]);
  await shown(page, "[data-kind=rect][data-selected]").waitFor({ state: "attached" });
  await keyboard.press("Escape");
  // The old selection must be gone first, or the wait after the click would be met by it.
  await shown(page, "[data-selected]").waitFor({ state: "detached" });
  // The box's upper edge is at y 230, so this click lands 4 pixels outside it.
  await chart.click([650, 226]);
  await shown(page, "[data-kind=rect][data-selected]").waitFor({ state: "attached" });
  await keyboard.press("Delete");

  // Dragging with Shift held only measures: the preview gives the change in percent and the number
  // of candles.
  await keyboard.down("Shift");
  await chart.drag([600, 120], [700, 200]);
  await keyboard.up("Shift");
  await page.locator(".dw-preview", { hasText: /%\) · \d+ candle/ }).waitFor();
  await chart.click([330, 360], "right");
  await page.getByRole("menuitem", { name: "Buka kunci" }).waitFor();
  // Opening the menu has also taken the measurement off the chart.
  expect(await page.locator(".dw-preview text").count()).toBe(0);
});

test("an AI's structure set says whose it is; putting its work back spares what the user drew meanwhile", async () => {
  const { page, dataDir, terminal } = await openConnected({ onboardingDone: true });
  const chart = await openChart(page);
  const ai = await joinAi(dataDir);

  let reading = false;
  const slow = ({ count }: Record<string, unknown>) => {
    // The matcher doubles as a signal: once the request for 15 candles has come, the flag stays
    // true. Other requests are not matched and so not slowed.
    reading ||= Number(count) === 15;
    return Number(count) === 15;
  };
  terminal.fault("candles", { delay: 2500, times: 1, match: slow });
  // Not awaited on purpose: the user's line has to be drawn while the AI still waits for its
  // candles.
  const drawing = ask<{ drawn: number }>(ai, "draw_chart_analysis", { symbol: "XAUUSD" });
  await until("the AI to wait for its candles", () => reading);
  await page.keyboard.press("Alt+KeyH");
  await chart.click([300, 200]);
  const { drawn } = await drawing;

  await page.locator(".mk-rail-tabs").getByRole("button", { name: "Gambar" }).click();
  const card = page.getByRole("region", { name: "Struktur H1" });
  await card.getByTitle("Dibuat AI lewat MCP").waitFor();
  // The count on the screen has to be the one that the AI was told.
  await page.getByText(`${drawn} gambar dibuat AI`).waitFor();
  await shown(page, "[data-kind=trend]").first().waitFor({ state: "attached" });

  // One undo takes back the AI's whole set, and answers the same number of drawings.
  expect(await page.evaluate(() => zuv.tool("ui:undo"))).toMatchObject({ data: { data: drawn } });
  await card.waitFor({ state: "detached" });
  // The user's line came after the AI's request and before its drawings, so an undo that restored
  // an older state of the whole chart would lose it.
  expect(await stored(page)).toMatchObject([{ kind: "hline", source: "user" }]);

  await button(page, "Struktur chart").click();
  await button(page, "Gambar di chart").click();
  await button(page, "Sembunyikan set dari chart").click();
  // With the set hidden, only the user's horizontal line is left on the chart.
  await expect.poll(() => shown(page).count()).toBe(1);
  await button(page, "Hapus set").click();
  await button(page, "Urungkan").click();
  // The deleted set comes back as it was, which means still hidden.
  await expect
    .poll(async () => (await stored(page)).filter(({ set, hidden }) => set && hidden).length)
    .toBeGreaterThan(0);
});

test("who has an alert on a line that an AI moves reads that there", async () => {
  const { page, dataDir } = await openConnected({ onboardingDone: true });
  await openChart(page);
  const ai = await joinAi(dataDir);
  const now = Math.floor(Date.now() / 1000);
  // The points lie 25 hours and 2.5 hours back at one price, so the line runs level.
  const points = (p: number) => [now - 90_000, now - 9000].map((t) => ({ t, p }));
  const line = { symbol: "XAUUSD", kind: "ray", points: points(2300) };
  await page.evaluate((line) => zuv.tool("save_chart_drawing", line), line);
  const [{ id }] = await stored(page);
  // The alert names the line and not a price, so a change to the line concerns the alert as well.
  const condition = { op: "cross", line_drawing_id: id };
  await page.evaluate((condition) => zuv.tool("set_alert", { symbol: "XAUUSD", condition }), condition);
  // The same id makes this a change of the user's line from 2300 to 2310, and not a second
  // drawing.
  await ask(ai, "save_chart_drawing", { id, points: points(2310) });
  await page.locator("#mk-tab-alert").click();
  await page.locator(".al-row").getByText("Garisnya diubah AI").waitFor();
});

test("a line under an alert is taken from the alert's menu, moves that along, and is free once it has rung", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true, language: "en" });
  terminal.setPrice("XAUUSD", 2350);
  const chart = await openChart(page);
  await page.locator(".mk-alert-button:enabled").waitFor();
  await page.keyboard.press("Alt+KeyH");
  await chart.click([300, 300]);
  // Gives undefined while nothing is stored yet, so that "until" goes on waiting.
  const level = async () => (await stored(page))[0]?.points[0].p;
  const value = await until("the line", level);
  // Drops the selection that drawing leaves behind, so that the menu is what selects the line
  // below.
  await page.keyboard.press("Escape");
  // The alert gets exactly the line's price and so lies on top of it.
  await page.evaluate((value) => zuv.tool("set_alert", { symbol: "XAUUSD", condition: { op: "cross", value } }), value);
  const alert = page.getByRole("slider", { name: /^Alert / });
  await alert.waitFor();
  const selected = shown(page, "[data-selected]");

  await chart.click([300, 300], "right");
  await page.getByRole("menuitem", { name: "Select the horizontal line here" }).click();
  await selected.waitFor({ state: "attached" });
  await page.keyboard.press("Shift+ArrowUp");
  await page.getByText("The alert moved along to").waitFor();
  const moved = await level();
  expect(moved).toBeGreaterThan(value);
  // Line and alert must agree to the last digit after the move.
  expect(Number(await alert.getAttribute("aria-valuenow"))).toBe(moved);
  await page.keyboard.press("Control+z");
  // A single undo brings the alert back together with the line.
  await expect.poll(async () => Number(await alert.getAttribute("aria-valuenow"))).toBe(value);

  // Mirrors the starting price across the line, so it is crossed whichever side it is on: a line
  // at 2360 sends gold from 2350 to 2370, one at 2340 sends it to 2330.
  terminal.setPrice("XAUUSD", 2 * value - 2350);
  await page.locator(".line-alert[data-dim]").waitFor({ state: "attached" });
  await page.keyboard.press("Escape");
  await selected.waitFor({ state: "detached" });
  const { x, y, height } = (await shown(page).first().boundingBox())!;
  // A plain click on the line is enough now, where the menu was needed while the alert was
  // waiting.
  await page.mouse.click(x + 300, y + height / 2);
  await selected.waitFor({ state: "attached" });
});

test("a line belongs to the candles that it is drawn on, though another symbol was chosen by then", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true, language: "en" });
  const chart = await openChart(page);
  await page.locator(".chart-legend", { hasText: "XAUUSD H1" }).waitFor();
  // Slow candles keep gold's on the chart for a while after EURUSD has been chosen. The call
  // returns a function that takes the delay away again.
  const undo = terminal.fault("candles", { delay: 3000, match: ({ symbol }) => String(symbol).startsWith("EURUSD") });
  await page.getByRole("button", { name: /^Symbol: XAUUSD/ }).click();
  await page.getByRole("searchbox").fill("EURUSD");
  await page.locator(".symbol-picker-option", { hasText: "EURUSD" }).first().click();
  await page.getByRole("button", { name: /^Symbol: EURUSD/ }).waitFor();
  // Both waits are needed to be in the right moment: the button already names the new symbol while
  // its candles are still loading.
  await page.getByText("Loading EURUSD H1…").waitFor();
  await page.keyboard.press("Alt+KeyH");
  await chart.click([300, 200]);
  // The symbol has to come from the candles under the pointer and not from the one that was just
  // chosen.
  await expect.poll(() => stored(page)).toMatchObject([{ symbol: "XAUUSD" }]);
  undo();
  await page.locator(".chart-legend", { hasText: "EURUSD H1" }).waitFor();
  expect(await shown(page).count()).toBe(0);
});

test("a press on a drawing's grip is never one on the trade's button there, and moves that point", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true, language: "en" });
  // Neither the line nor the chart's scale may move meanwhile.
  terminal.setPrice("XAUUSD", terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 }).price_open);
  const chart = await openChart(page);
  // These are positions in the page and not in the chart, so they go straight to page.mouse;
  // chart.click would add the chart's corner a second time.
  const middle = async (part: string) => {
    const box = await until(part, () => page.locator(part).first().boundingBox());
    return [box.x + box.width / 2, box.y + box.height / 2];
  };
  await page.locator(".chart-legend", { hasText: "XAUUSD H1" }).waitFor();
  const dot = await middle(".line-dot circle");
  await page.keyboard.press("Alt+KeyT");
  await chart.click([200, 300]);
  // The line's second point is put right on the trade's dot, so that grip and button compete for
  // the same press.
  await page.mouse.click(dot[0], dot[1]);
  const [line] = await until("the line", async () => ((await stored(page)).length > 0 ? stored(page) : undefined));

  const [x, y] = await middle('.dw-grip[data-grip="1"]');
  // The pointer goes away and comes back in steps, so the page sees it arrive at the grip before
  // the press.
  await page.mouse.move(x - 80, y + 80);
  await page.mouse.move(x, y, { steps: 4 });
  await page.mouse.down();
  await page.mouse.move(x - 80, y + 80, { steps: 4 });
  await page.mouse.up();
  // The grip was dragged 80 pixels to the left, hence an earlier time; the first point must not
  // have moved with it.
  await expect.poll(async () => (await stored(page))[0].points[1].t).toBeLessThan(line.points[1].t);
  expect((await stored(page))[0].points[0]).toEqual(line.points[0]);
});

test("what was drawn, deleted or written on one symbol is still there to undo or read after a look elsewhere", async () => {
  const { page } = await openConnected({ onboardingDone: true, language: "en" });
  const chart = await openChart(page);
  const show = async (symbol: string) => {
    await page.getByRole("button", { name: /^Symbol: / }).click();
    await page.getByRole("searchbox").fill(symbol);
    await page.locator(".symbol-picker-option", { hasText: symbol }).first().click();
    // The legend changes when the new candles are there, so the keys that follow meet the right
    // symbol.
    await page.locator(".chart-legend", { hasText: `${symbol} H1` }).waitFor();
  };
  await page.keyboard.press("Alt+KeyH");
  await chart.click([300, 200]);
  await expect.poll(() => stored(page)).toHaveLength(1);
  await page.keyboard.press("Delete");
  await expect.poll(() => stored(page)).toHaveLength(0);
  await show("EURUSD");
  // Pressed on EURUSD, this must not use up gold's history: the button below still has the
  // deletion to undo.
  await page.keyboard.press("Control+z");
  await show("XAUUSD");
  await page.evaluate('location.hash = "#/ringkasan"');
  // The old chart has to be gone, or openChart could measure it instead of the new one.
  await page.locator(".chart-surface").waitFor({ state: "detached" });
  await openChart(page);
  await button(page, "Undo change").click();
  await expect.poll(() => stored(page)).toMatchObject([{ kind: "hline" }]);

  await button(page, "Note").click();
  await chart.click([500, 300]);
  // No Enter follows, so leaving the screen is what has to store the note.
  await page.getByLabel("Note text").pressSequentially("unfinished");
  await page.evaluate('location.hash = "#/ringkasan"');
  await expect.poll(() => stored(page)).toMatchObject([{ kind: "hline" }, { text: "unfinished" }]);

  // The next row comes up under the pointer.
  await openChart(page);
  await page.locator(".mk-rail-tabs").getByRole("button", { name: "Drawings" }).click();
  // The first click deletes the line's row; the second falls on the note's row that moved up, and
  // must not delete that too.
  await button(page, "Delete horizontal line").dblclick();
  await expect.poll(() => stored(page)).toMatchObject([{ text: "unfinished" }]);
  await page.getByRole("button", { name: "Delete note" }).waitFor();
});

test("what is being typed on the chart, or into an alert, is there again once the program has ended with it", async () => {
  // Declared with "let" because startAgain replaces page and program, and the checks after it must
  // use the new ones.
  let { page, program, dataDir } = await openConnected({ onboardingDone: true });
  const startAgain = async () => {
    await program.stop();
    ({ page, program } = await openProgram(dataDir));
    return openChart(page);
  };
  const chart = await openChart(page);
  await button(page, "Catatan").click();
  await chart.click([300, 300]);
  // The program is stopped straight after this, with no Enter and no click elsewhere, so the text
  // must be kept while it is typed.
  await page.getByLabel("Isi catatan").fill("Retest");
  await startAgain();
  await expect.poll(() => stored(page)).toMatchObject([{ kind: "note", text: "Retest", source: "user" }]);

  await shown(page).click();
  await button(page, "Teks").click();
  await page.getByLabel("Teks gambar").fill("Retest failed");
  await startAgain();
  await expect.poll(() => stored(page)).toMatchObject([{ text: "Retest failed" }]);

  await page.keyboard.press("Alt+a");
  await page.getByLabel("Isi pesan").fill("Look at the note");
  await startAgain();
  await page.keyboard.press("Alt+a");
  // The form says that unsaved input was restored; the message itself is checked next.
  await page.getByText("Yang belum Anda simpan sudah dipulihkan.").waitFor();
  expect(await page.getByLabel("Isi pesan").inputValue()).toBe("Look at the note");
  // Cancelling throws the kept draft away, so the form opens empty the next time.
  await button(page, "Batal").click();
  await page.keyboard.press("Alt+a");
  expect(await page.getByLabel("Isi pesan").inputValue()).toBe("");
});

test("a drag in the inside of a drawing pans the chart until the drawing is selected", async () => {
  const { page } = await openConnected({ onboardingDone: true });
  const chart = await openChart(page);
  await button(page, "Magnet").click();
  // Index 6 is the group of the trade plans, whose first button draws a long one.
  await page.locator(".dw-group").nth(6).getByRole("button").first().click();
  await chart.click([300, 300]);
  const plan = shown(page, "[data-kind=long]");
  await plan.waitFor({ state: "attached" });
  const { points } = await until("the plan", async () => (await stored(page))[0]);
  // Measured from the chart's corner, since chart.drag and chart.click add that corner again.
  const middle = async () => {
    const plot = (await page.locator(".chart-surface").boundingBox())!;
    const { x, y, width, height } = (await plan.locator(".dw-outcome").first().boundingBox())!;
    return [x - plot.x + width / 2, y - plot.y + height / 2];
  };
  await page.keyboard.press("Escape");
  await expect.poll(() => shown(page, "[data-selected]").count()).toBe(0);

  const [x, y] = await middle();
  await chart.drag([x, y], [x + 60, y + 12]);
  // Of the 60 pixels dragged, more than 40 must show as a shift of the picture, while the stored
  // points stay the same.
  await expect.poll(async () => Math.round((await middle())[0] - x)).toBeGreaterThan(40);
  expect((await stored(page))[0].points).toEqual(points);

  await chart.click(await middle());
  await shown(page, "[data-selected]").waitFor({ state: "attached" });
  // Measured anew, because the chart has been panned since.
  const [from, at] = await middle();
  await chart.drag([from, at], [from, at + 60]);
  // Now that the plan is selected, the same kind of drag moves the drawing itself: 60 pixels down
  // gives a lower price.
  await expect.poll(async () => (await stored(page))[0].points[0].p).toBeLessThan(points[0].p);
});

test("a shortcut touches no drawing while an order's row has the keyboard, or another chart", async () => {
  const { page, dataDir, terminal } = await openConnected({ onboardingDone: true, language: "en" });
  const ai = await joinAi(dataDir);
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true });
  await openChart(page);
  const slots = ["XAUUSD", "EURUSD"].map((symbol) => ({ symbol, timeframe: "H1" }));
  // Two charts side by side, so that a key can be pressed while the one without the drawing has
  // the focus.
  await ask(ai, "set_chart_layout", { charts: 2, slots, active: 1 });
  const chart = (n: number) => page.getByRole("group", { name: `Chart ${n}` });
  const surface = (n: number) => chart(n).locator(".chart-surface");
  // Pressing on an element focuses it first, so the shortcut reaches chart 1 and its tool.
  await surface(1).press("Alt+KeyH");
  await surface(1).click();
  await shown(page, "[data-selected]").waitFor({ state: "attached" });

  await button(page, "Show Toolbox").click();
  // The focus is on a button in the order's row here, so Delete must not reach the selected line.
  await page.getByRole("region", { name: "Toolbox" }).locator("[data-ticket] button").last().press("Delete");
  await surface(2).press("Delete");
  await chart(2).locator(".mk-plot").waitFor();
  await surface(1).click();
  await surface(2).press("Control+KeyZ");
  await chart(2).locator(".mk-plot").waitFor();
  // The line has to survive Delete in the row, and Delete and undo on the second chart.
  expect(await stored(page)).toHaveLength(1);

  await surface(1).focus();
  // Typing "15" and Enter changes the timeframe of the focused chart; the other stays on H1.
  await page.keyboard.type("15\n");
  await page.getByRole("group", { name: "Chart 1: XAUUSD M15" }).waitFor();
  await page.getByRole("group", { name: "Chart 2: EURUSD H1" }).waitFor();
});
