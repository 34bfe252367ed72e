/*
 * Drives the real window with Playwright against a simulated terminal whose symbols carry the
 * suffix "m", in one long test. A watchlist is named, filled, sorted, filtered and deleted; then
 * come the quote notices, a second chart and the analysis tab. The steps share one page and one
 * terminal, and each starts from the list, order and focus that the step before it left, so they
 * can't be reordered or run alone. Since the window updates in its own time, nearly every check
 * waits or polls instead of reading once.
 */
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

/**
 * Exists only in the browser page, so it can be used only inside functions handed to
 * page.evaluate.
 */
declare const zuv: WindowApi;

test("a trader keeps a watchlist at a broker with a suffix, and reads the analysis of one of its symbols", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  const terminal = await openTerminal({ port, suffix: "m", lively: true });
  const { page } = await openProgram(dataDir);
  await terminalConnected(page);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const shows = (text: string | RegExp) => page.getByText(text).first().waitFor();
  const row = (name: string) => page.locator(".watchlist tr", { hasText: name });
  // Compares the whole list in its order, and polls because allInnerTexts reads what is there at
  // once, without waiting for a move to be drawn.
  const listed = (...names: string[]) =>
    expect.poll(() => page.locator(".watchlist-symbol").allInnerTexts()).toEqual(names);
  const fromMenu = async (name: string, item: string) => {
    await row(name).click({ button: "right" });
    await page.getByRole("menuitem", { name: item }).click();
  };

  // The panel key is stored before the hash changes, so it is already there when the screen opens.
  await page.evaluate(`localStorage["zuv.mk.panel"] = "1"; location.hash = "/pasar"`);
  // The screen turns to the symbol's positions by itself, once it has read them.
  await page.locator("#mk-tab-posisi[aria-selected=true]").waitFor();
  await page.getByRole("tab", { name: "Watchlist" }).click();
  await row("XAUUSD")
    .getByText(/Jual|Netral|Beli/)
    .waitFor();
  expect(await row("XAUUSD").evaluate((line) => line.clientHeight), "a row is one line high").toBe(28);

  // A new list begins with the chart's symbol, and is filled by keys.
  await page.setViewportSize({ width: 1024, height: 420 });
  await button("Watchlist baru").click();
  // The form opens above the button that was scrolled to.
  const [tab, field] = [page.getByRole("tab", { name: "Watchlist" }), page.getByLabel("Nama watchlist")];
  await field.waitFor();
  // At a height of 420 the list has to scroll to reach the button. The field's top must lie over
  // 20 pixels below the tab's top, or the form would have opened behind the tab strip.
  expect((await field.boundingBox())!.y).toBeGreaterThan((await tab.boundingBox())!.y + 20);
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.getByLabel("Nama watchlist").fill("Utama");
  await page.keyboard.press("Enter");
  await shows("1 dari 30 simbol");
  // Typed at the keyboard rather than filled into a located field: it works only if focus is in
  // the search field once the list is named, and stays there after each Enter. Part of a name in
  // small letters is enough, as "btc" adds BTCUSD.
  for (const text of ["eurusd", "btc"]) {
    await page.keyboard.type(text);
    await page.keyboard.press("Enter");
  }
  await listed("XAUUSD", "EURUSD", "BTCUSD");
  // The rows show names without the suffix, while this attribute holds the terminal's own name.
  await page.locator("[data-symbol=BTCUSDm]").waitFor();
  await page.keyboard.press("Escape");

  // Its order, by mouse, by keys and by a star.
  await row("BTCUSD").dragTo(row("XAUUSD"), { targetPosition: { x: 100, y: 3 } });
  await listed("BTCUSD", "XAUUSD", "EURUSD");
  // Two steps down from the top: BTCUSD, XAUUSD, EURUSD becomes XAUUSD, BTCUSD, EURUSD and then
  // XAUUSD, EURUSD, BTCUSD. The keys act on the row that was just dragged.
  await page.keyboard.press("Alt+ArrowDown");
  await page.keyboard.press("Alt+ArrowDown");
  await listed("XAUUSD", "EURUSD", "BTCUSD");
  await button("Jadikan BTCUSD favorit (selalu di atas)").click();
  await listed("BTCUSD", "XAUUSD", "EURUSD");
  await page.keyboard.press("ArrowDown");
  await page.locator(".mk-plot .chart-legend b", { hasText: "EURUSD" }).first().waitFor();
  // The star changes only what is shown: BTCUSD stands first on the screen, but the saved list
  // still has it last. The tool gives names with their suffix.
  await expect
    .poll(() => page.evaluate(() => zuv.tool("list_watchlists", {})))
    .toMatchObject({ data: { watchlists: [{ name: "Utama", symbols: ["XAUUSDm", "EURUSDm", "BTCUSDm"] }] } });

  await button("Saring").click();
  // Takes a decimal comma. No symbol's RSI is under 0.5, so all three rows drop out, and the
  // filter's own button then writes the value as 0,50.
  await page.getByLabel("Nilai").fill("0,5");
  await page.keyboard.press("Enter");
  await shows("0 dari 3 cocok");
  await button("Hapus saringan RSI < 0,50").click();

  const mend = terminal.fault("quotes_many", { refuse: "timed out" });
  await button("Hapus XAUUSD dari watchlist").click();
  await shows("MT5 belum menjawab; harga tidak diperbarui.");
  // Must come before the retry, which would otherwise meet the same refusal and leave the notice
  // standing.
  mend();
  await button("Coba sekarang").click();
  await page.locator(".watchlist-notice").waitFor({ state: "detached" });

  await fromMenu("BTCUSD", "Pasang alert harga BTCUSD");
  await page.getByRole("dialog", { name: /BTCUSD/ }).waitFor();
  await page.keyboard.press("Escape");
  await fromMenu("EURUSD", "Buka di chart kedua");
  await page.getByLabel("Chart 2: EURUSD H1").locator("canvas").first().waitFor();

  // The last prices don't pass for the market's, whether the terminal has lost its broker or the expert is away.
  const prices = () => page.locator(".mk-frame-price").allTextContents();
  for (const [lose, find] of [
    [() => terminal.brokerUp(false), () => terminal.brokerUp(true)],
    [() => terminal.offline(), () => terminal.online()],
  ]) {
    // Two prices, as the second chart is open by now. Waiting for them at the start of each round
    // also proves that the first loss is over, so the dashes seen next belong to the second.
    await expect.poll(prices).toEqual([expect.stringContaining(","), expect.stringContaining(",")]);
    await lose();
    await shows("MT5 tidak terhubung. Harga berhenti diperbarui.");
    await expect.poll(prices).toEqual(["–", "–"]);
    await find();
    await page.locator(".watchlist-notice").waitFor({ state: "detached" });
  }

  // Deleted from elsewhere, it gives way to Market Watch.
  await page.evaluate(() => zuv.tool("delete_watchlist", { name: "Utama" }));
  await page.locator(".watchlist-picker", { hasText: "Market Watch" }).waitFor();

  await page.getByRole("tab", { name: "Analisis" }).click();
  await page.getByRole("radiogroup", { name: "Timeframe ringkasan" }).getByText("D1").click();
  await shows("Dihitung dari 699 candle D1 yang sudah tutup; pivot dari minggu sebelumnya.");
  await button("Pola musiman").click();
  await page.getByRole("rowheader", { name: "Bulan naik" }).waitFor();
  await shows("3 tahun data terlalu sedikit");
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });
});
