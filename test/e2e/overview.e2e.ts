/*
 * Drives the overview of positions and pending orders, with its forms for stops and closing,
 * against a simulated terminal. The tests change things from both sides, through the page and
 * directly in the terminal, to see what becomes of a form when its position changes, fills or
 * closes meanwhile. The page speaks Indonesian here, so 2340.5 is typed as "2340,5" and shown as
 * "2.340,50". Most steps wait for a text before going on, because the page learns of a change in
 * the terminal only after a while.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { openConnected, terminalConnected } from "./opened.ts";

/**
 * Both globals live in the page, not in the test's process, so they may be used only inside
 * functions given to page.evaluate.
 */
declare const zuv: WindowApi;
declare const __zuvRenders: { row: number };

/**
 * Saves the settings through the page's own interface, then reloads so that the page starts with
 * them, and waits for the terminal once more because the reload begins afresh.
 */
async function openWindow(settings: object) {
  const { terminal, page } = await openConnected(settings);
  await page.evaluate(async () => {
    await zuv.saveSettings({ onboardingDone: true });
    const limits = await zuv.riskGet();
    // Writes back the limits that were read with one value changed, so that the others keep what
    // they had. One lot is above each volume used below.
    if (limits.ok && limits.data) await zuv.riskSave({ ...limits.data, max_lot_per_order: 1 });
  });
  await page.reload();
  await terminalConnected(page);
  return { terminal, page };
}

/** What an AI client does with a preview that its owner has approved. */
async function asAi(page: Page, tool: string, args: object): Promise<void> {
  const answer = await page.evaluate(
    async ([name, given]) => {
      // This function runs in the page and can't see the variables around it, hence the array of
      // arguments. A preview that fails is returned as it is, so the check below prints its
      // reason.
      const preview = await zuv.tool(name, given as Record<string, unknown>);
      if (!preview.ok) return preview;
      return zuv.tool("confirm_trade", { confirm_token: (preview.data as { confirm_token: string }).confirm_token });
    },
    [tool, args] as const,
  );
  expect(answer, JSON.stringify(answer)).toMatchObject({ ok: true });
}

/**
 * Stops at Enter and leaves the confirmation to the caller, since one caller types a level that
 * can't be read. It needs exactly one "+ SL" on the page: a click on several matches is an error.
 */
async function changeStop(page: Page, level: string): Promise<void> {
  await page.getByRole("button", { name: "+ SL" }).click();
  await page.getByLabel("Stop loss").fill(level);
  await page.keyboard.press("Enter");
}

test("LIVE: a position that an AI opened gets a stop, is halved, and closed with one click", async () => {
  const { terminal, page } = await openWindow({ dryRun: false, instantClose: true });
  terminal.setPrice("XAUUSD", 2350);
  await asAi(page, "preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  const row = page.locator("[data-ticket]");
  await row.waitFor();
  expect(await row.textContent()).toContain("XAUUSD");

  await changeStop(page, "2340,5");
  await page.getByRole("button", { name: "Ya, ubah" }).click();
  await page.getByText("Diubah", { exact: true }).waitFor();
  await page.getByRole("button", { name: "Selesai" }).click();
  // The keyboard goes on where the stop was changed.
  await row.getByRole("button", { name: "2.340,50" }).and(page.locator(":focus")).waitFor();
  const [position] = [...terminal.account.positions.values()];
  expect(position).toMatchObject({ sl: 2340.5, tp: 0 });

  // Tightened in MT5 while another one is typed here.
  await row.getByRole("button", { name: "2.340,50" }).click();
  await page.getByLabel("Stop loss").fill("2343");
  // Changed behind the form's back: it was opened at 2340.5, 2343 is typed, and the stop is now
  // 2345. Sending 2343 would loosen a stop that was just tightened, so Enter must lead to the
  // warning with both levels.
  position.sl = 2345;
  await row.getByRole("button", { name: "2.345,00" }).waitFor();
  await page.keyboard.press("Enter");
  await page.getByText("sudah diubah di tempat lain: 2.340,50 menjadi 2.345,00.").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Batal" }).click();
  await page.keyboard.press("Escape");

  // Half of 0.1 lot is closed, which leaves the 0,05 that the row must show.
  await asAi(page, "preview_close_position", { ticket: position.ticket, volume: 0.05 });
  await row.getByText("0,05", { exact: true }).waitFor();
  // The spread. It was closed elsewhere, and counts all the same as soon as the balance tells of it.
  await page.locator(".overview-figures > div", { hasText: "Hari ini" }).getByText("−").waitFor();

  const worth = page.locator(".overview-equity-amount");
  const before = await worth.textContent();
  terminal.setPrice("XAUUSD", 2360);
  await row.getByText("2.360,00").waitFor();
  await until("the curve ends with the equity of now", async () => {
    const now = await worth.textContent();
    // Both parts are needed: the old amount and the old end of the curve could agree as well,
    // before the new price has reached either.
    return now !== before && now === (await page.locator(".equity-chart .plot-figure").textContent());
  });
  // The history has the close a little later than the balance, which doesn't make it incomplete.
  const hasIt = terminal.fault("history", {
    // Holds back the last deal only once no position is open, so the history is whole until the
    // close below.
    bend: (deals) => (terminal.account.positions.size === 0 ? (deals as object[]).slice(0, -1) : deals),
  });
  const balance = page.locator(".floating-split-legend dd").first();
  // Kept from before the close, so that the wait further down can tell the new balance from the
  // old.
  const held = await balance.textContent();
  await page.getByRole("button", { name: "Tutup langsung" }).click();
  const receipt = page.locator(".close-receipt");
  await receipt.getByText("BUY").waitFor();
  // Bought near 2350 and closed near 2360, so this receipt is for a gain.
  expect(await receipt.textContent()).toContain("TAKE CUAN");
  await page.getByText("Tidak ada posisi terbuka.").waitFor();
  expect(terminal.account.positions.size).toBe(0);
  await until("the new balance", async () => (await balance.textContent()) !== held);
  // That no warning appears can't be waited for. This gives one the time to show while the history
  // still lacks the close.
  await page.waitForTimeout(500);
  hasIt();
  // Counts only the history requests that ask for the balance too; the wait below takes one more
  // of them as the curve being drawn anew.
  const curves = () => terminal.commands("history").filter(({ params }) => params.balance === "1").length;
  const drawn = curves();
  expect(await page.locator(".overview .warn").allTextContents()).toEqual([]);
  await until("the curve is drawn anew", () => curves() > drawn);

  await page.getByRole("tab", { name: "Kejadian" }).click();
  await page.getByText("Trade yang lebih lama bisa dilihat di tab History MT5.").waitFor();
});

test("DRY_RUN: the same steps are validated, and each says that nothing was sent", async () => {
  const { terminal, page } = await openWindow({ dryRun: true });
  // Opened in the terminal directly, because in this mode an order from the page would open
  // nothing.
  const { ticket } = terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, own: true });
  const close = page.getByRole("button", { name: "Tutup", exact: true });
  await close.waitFor();

  await changeStop(page, "1,09x");
  await page.getByText("Angka ini tidak terbaca. Tulis tanpa pemisah ribuan, misalnya 4823,15.").waitFor();
  // Half a dollar is far below the price, so as a number and as a stop for a BUY it can be
  // validated.
  await page.getByLabel("Stop loss").fill("0,5");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Validasi order" }).click();
  await page.getByText("Divalidasi broker, tidak dikirim").waitFor();
  await page.getByText("tidak ada yang sungguhan diubah").waitFor();
  await page.getByRole("button", { name: "Selesai" }).click();

  await close.click();
  const question = page.getByRole("dialog");
  await question.getByText("Mode simulasi: posisi tidak sungguhan ditutup.").waitFor();
  // Either label will do: the test sets no price, so it doesn't fix whether the position is
  // winning at this moment.
  await question.getByRole("button", { name: /^(TUTUP|TAKE CUAN)$/ }).click();
  await page.getByText("Simulasi: tidak dikirim").waitFor();
  expect(terminal.sent).toBe(0);
  // Volume and stop are as they were at the opening, so neither the change nor the close has
  // reached the account.
  expect(terminal.account.positions.get(ticket)).toMatchObject({ volume: 0.1, sl: 0 });
});

test("a stop that is typed while its order fills is the position's, and once that has closed the form says so", async () => {
  const { terminal, page } = await openWindow({ dryRun: false });
  terminal.setPrice("XAUUSD", 2350);
  const { ticket } = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.1, price: 2340, sl: 2300 });
  await page.getByRole("tab", { name: /^Pending/ }).click();
  await page.getByRole("button", { name: "2.300,00" }).click();
  // Only half of the level. The price then falls from 2350 to 2339, through the limit at 2340, and
  // the order fills in the middle of the typing.
  await page.keyboard.type("23");
  terminal.setPrice("XAUUSD", 2339);
  await page.getByText("Order ini sudah terisi. Yang Anda ketik di atas belum dikirim.").waitFor();
  // Goes on without a click, so the field must have kept both its text and the focus: "23" and
  // "30" make the 2330 that is expected below.
  await page.keyboard.type("30");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Ya, ubah" }).click();
  await page.getByRole("button", { name: "Selesai" }).click();
  // The position is looked up by the order's ticket, which it keeps when the order fills.
  expect(terminal.account.positions.get(ticket)).toMatchObject({ sl: 2330 });
  await page.getByText("Tidak ada order pending.").waitFor();

  await page.getByRole("tab", { name: /^Posisi/ }).click();
  await page.getByRole("button", { name: "2.330,00" }).click();
  await page.keyboard.type("2335");
  terminal.close(ticket);
  await page.getByText("Posisi ini sudah ditutup. Yang Anda ketik di atas tidak dikirim.").waitFor();
  await page.keyboard.press("Escape");
  await page.getByText("Tidak ada posisi terbuka.").waitFor();

  // It was sent, and the answer lost.
  const { ticket: next } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 2300, own: true });
  await page.getByRole("button", { name: "2.300,00" }).click();
  await page.keyboard.type("2335");
  await page.keyboard.press("Enter");
  // Set after the form was submitted and just before the confirmation. It spares requests that are
  // dry and loses the answer to one real one, so the change may be made while the page can't know
  // it.
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await page.getByRole("button", { name: "Ya, ubah" }).click();
  await page.getByText("MUNGKIN").waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Kembali" }).click();
  terminal.close(next);
  // Unlike the close above, where the text was certainly not sent, the form has to remember that
  // its outcome is open, and say "mungkin".
  await page.getByText("Posisi ini sudah ditutup. Yang Anda ketik di atas mungkin sudah terkirim.").waitFor();
});

test("a stop that is typed in one row comes back with its form after another row's was open", async () => {
  const { terminal, page } = await openWindow({ dryRun: false });
  for (const volume of [0.1, 0.2]) terminal.open({ symbol: "XAUUSD", side: "BUY", volume, own: true });
  // These locators are looked up anew at each use. They keep pointing at the same rows because no
  // stop is sent, so both rows keep their "+ SL".
  const [first, second] = [0, 1].map((at) => page.getByRole("button", { name: "+ SL" }).nth(at));
  const stop = page.getByLabel("Stop loss");
  await first.click();
  await stop.fill("2300");
  await second.click();
  // The label fits the field of either row, so the first one's may still be found for a moment. An
  // empty value tells that the second row's form is open.
  await expect.poll(() => stop.inputValue()).toBe("");
  await page.keyboard.press("Escape");
  await first.click();
  expect(await stop.inputValue()).toBe("2300");
});

test("of 500 positions only those are drawn again that changed", async () => {
  const { terminal, page } = await openWindow({});
  // Held still, so that no change of price can be a reason to draw rows again.
  terminal.setPrice("EURUSD", 1.25);
  const order = { symbol: "EURUSD", side: "BUY", volume: 0.01, own: true } as const;
  const positions = Array.from({ length: 500 }, () => terminal.open(order));
  await until("all rows", async () => (await page.locator("[data-ticket]").count()) === positions.length);

  // The list and the account's figures are read every two seconds each.
  const reads = () => terminal.commands("positions").length + terminal.commands("snapshot").length;
  // Sets the counter to zero, makes the change, and only then notes the reads so far. Four more,
  // about two of each kind, give the page time to take the change in before the counter is read.
  const drawnAfter = async (change: () => void) => {
    await page.evaluate(() => Object.assign(globalThis, { __zuvRenders: { row: 0 } }));
    change();
    const before = reads();
    await until("the next looks at the list", () => reads() >= before + 4);
    return page.evaluate(() => __zuvRenders.row);
  };
  // The measure for the next line: reading the same 500 positions again must draw no row, so the
  // one counted there comes from the changed stop alone.
  expect(await drawnAfter(() => {})).toBe(0);
  expect(await drawnAfter(() => Object.assign(positions[7], { sl: 1.2 }))).toBe(1);
});
