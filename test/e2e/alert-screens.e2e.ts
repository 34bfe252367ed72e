/*
 * Takes alerts through the screens where a user meets them: the chart and its form, a drawn line,
 * a study's settings, the alert screen and the notification settings. The steps form one chain:
 * the levels are reckoned from the price the form first proposes, and each part leaves alerts or a
 * price that later parts count on. Along the way, input that can't be right is refused first and
 * then corrected, and changes made on the chart are undone. The page is checked by its Indonesian
 * texts, the number of alert rows and the lines on the chart.
 */
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

test("alerts are set from the chart, a drawing and a study, moved, changed and deleted; also the expert's", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  const terminal = await openTerminal({ port });
  terminal.setPrice("XAUUSD", 2350, 20);
  const { page } = await openProgram(dataDir, { ZUV_TELEGRAM_ON: "1" });
  await terminalConnected(page);
  // Names must match exactly, because "Buat alert" is also the beginning of the bell button's
  // name, "Buat alert di XAUUSD (Alt+A)".
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  const field = (name: string) => page.getByLabel(name, { exact: true });
  const told = (text: string) => page.locator(".mk-message", { hasText: text }).waitFor();
  const rows = page.locator(".al-row");
  const lines = page.locator(".line-alert");

  await page.evaluate('location.hash = "/pasar"');
  await page.locator(".mk-alert-button:enabled").waitFor();
  await page.locator("#mk-tab-alert").click();
  await page.locator(".chart-legends").waitFor({ state: "attached" });

  // A channel around the price, refused once; then moved and deleted by its lower line.
  await page.keyboard.press("Alt+A");
  // The field writes decimals with a comma, which Number can't read: "2350,00" has to become
  // "2350.00" or the result is NaN.
  const bid = Number((await field("Harga alert").inputValue()).replace(",", "."));
  await field("Jenis kondisi").selectOption("exit");
  // A lower bound nine above the price can't enclose it, so the form must refuse it and stay open
  // for the correction.
  await field("Batas bawah kanal").fill(String(bid + 9));
  await button("Buat alert").click();
  await page.getByRole("alert").getByText("Isi batas bawah kanal").waitFor();
  await field("Batas bawah kanal").fill((bid - 2).toFixed(2));
  await field("Batas atas kanal").fill((bid + 2).toFixed(2));
  await page.keyboard.press("Enter");
  // One channel draws two lines, and the last of them is the lower bound, which the next steps
  // take hold of.
  await expect.poll(() => lines.count()).toBe(2);
  // Read anew at each call, so the same function serves for the value before the move, after it
  // and after the undo.
  const lower = () => lines.last().getByRole("slider").getAttribute("aria-valuenow");
  const before = await lower();
  // The arrow key shifts the line, and Enter then puts the new level in force.
  await lines.last().getByRole("slider").press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByRole("status").getByText("Alert dipindah ke").waitFor();
  expect(await lower()).not.toBe(before);
  await button("Kembalikan").click();
  await expect.poll(lower).toBe(before);
  // Deleting by one line takes the whole channel away, and one undo must bring back both lines.
  await lines.last().getByRole("slider").press("Delete");
  await button("Kembalikan").click();
  await expect.poll(() => lines.count()).toBe(2);
  await lines.last().getByRole("slider").press("Delete");
  await page.getByRole("status").getByText("Alert dihapus.").waitFor();
  expect(await rows.count()).toBe(0);

  // While the form stood open, the price has passed the level: one double click doesn't set the alert all the same.
  await button("Alert baru").click();
  await field("Harga alert").fill((bid + 1).toFixed(2));
  terminal.setPrice("XAUUSD", 2352, 20);
  // The page has to show the new price before the click. With a proposal of 2350 the level is
  // 2351, which 2352 has passed.
  await page.getByText("2.352,00").first().waitFor();
  await button("Buat alert").dblclick();
  await page.getByRole("alert").getByText("Harga sudah melewati syarat ini").waitFor();
  expect(await rows.count()).toBe(0);
  // A separate click after the warning is taken as consent and sets the alert.
  await button("Buat alert").click();
  await told("Alert dipasang");
  // The bell counts what still waits.
  await button("Buat alert di XAUUSD (Alt+A), 1 alert harga aktif di simbol ini").waitFor();
  // A paused alert no longer waits for a price, so the bell's name loses its count.
  await rows.first().getByRole("button", { name: "Jeda" }).click();
  await button("Buat alert di XAUUSD (Alt+A)").waitFor();
  await lines.last().getByRole("slider").press("Delete");
  // Back to the starting price, so that the levels reckoned from bid lie on the expected side
  // again.
  terminal.setPrice("XAUUSD", 2350, 20);

  // A level, with a copy in the expert.
  await button("Alert baru").click();
  await field("Harga alert").fill((bid + 3).toFixed(2));
  await page.getByLabel("Pasang juga di EA MetaTrader").check();
  await button("Buat alert").click();
  await told("Juga dipasang di EA MetaTrader.");

  // A drawn line.
  await page.evaluate((p) => {
    const t = Math.floor(Date.now() / 1000);
    // The points lie 25 and 2.5 hours back at one price, which makes the ray level, four below the
    // first proposal.
    const points = [t - 90_000, t - 9000].map((t) => ({ t, p }));
    return zuv.tool("save_chart_drawing", { symbol: "XAUUSD", kind: "ray", text: "Batas", points });
  }, bid - 4);
  await page.locator("#mk-tab-gambar").click();
  await page.locator("#mk-pane").getByRole("button", { name: /Batas/ }).first().click();
  await button("Alert saat candle tutup menembus garis ini").click();
  await told("Alert garis dipasang");

  // A study.
  await button("Indikator").click();
  await page.getByLabel("Cari indikator").fill("rsi");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Escape");
  await button("Pengaturan RSI 14").press("Enter");
  await page.getByRole("tab", { name: "Alert" }).click();
  await field("Nilai batas").fill("700");
  // An RSI can't reach 700. Even the second click of the double click must not get such a value
  // through.
  await button("Pasang alert").dblclick();
  await page.getByText("RSI 14 bergerak antara 0 dan 100.").waitFor();
  await field("Nilai batas").fill("70");
  await button("Pasang alert").click();
  await page.getByText("RSI 14 Melintas naik 70,00, XAUUSD H1").waitFor();
  await button("Selesai").click();

  // The screen has them all, and the expert's.
  await page.evaluate('location.hash = "/alert"');
  await page.locator(".alerts-screen").waitFor();
  await rows.first().getByRole("button", { name: "Ubah" }).click();
  await field("Nama alert").fill("Jenuh beli");
  // The level is moved elsewhere while the name is typed.
  await page.evaluate(async () => {
    // The form was opened with 70 in it. Saving the new name must leave the 75 set here alone, so
    // the form may send just what was changed in it.
    const listed = await zuv.tool("list_alerts", { scope: "all" });
    const { app } = (listed.ok && listed.data) as { app: { id: string }[] };
    return zuv.tool("update_alert", { id: app[0].id, value: 75 });
  });
  await button("Simpan").click();
  await rows.first().getByText("Jenuh beli").waitFor();
  await rows.first().getByText("RSI 14 Melintas naik 75,00").waitFor();
  await rows.first().getByRole("button", { name: "Jeda" }).click();
  await rows.first().getByText("Dijeda").waitFor();
  await field("Kondisi").selectOption("floating_below");
  // Thousands, or five: an alert at the wrong one would never come, or at once.
  await page.getByLabel(/^Nilai/).fill("-5.000");
  await page.keyboard.press("Enter");
  await page.getByText("Tulis tanpa pemisah ribuan").waitFor();
  // Without a thousands separator the comma can be read in one way, as the decimal sign, and the
  // row then shows 5.000,50.
  await page.getByLabel(/^Nilai/).fill("-5000,5");
  await page.keyboard.press("Enter");
  const floating = page.getByRole("row", { name: /Floating di bawah.*5\.000,50/ });
  await floating.getByRole("button", { name: "Hapus" }).click();
  await floating.waitFor({ state: "detached" });
  // The copy of the price alert that was put in the expert earlier is still listed here, once.
  expect(await page.getByRole("row", { name: /Harga naik ke atas/ }).count()).toBe(1);

  await page.evaluate('location.hash = "/pengaturan/notif"');
  // A good token would go to the key store of whoever runs this.
  await field("Token bot").fill("no token");
  await field("Chat ID").fill("-1234567");
  await page.keyboard.press("Enter");
  await page.getByRole("status").getByText("Format token tidak dikenali").waitFor();
  // A refused form must keep what was typed, so that correcting the token doesn't mean entering
  // the chat again.
  expect(await field("Chat ID").inputValue()).toBe("-1234567");
});
