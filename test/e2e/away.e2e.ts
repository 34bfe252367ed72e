import { expect, test, vi } from "vitest";
import { setLang, t } from "../../shared/i18n/t.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal } from "./opened.ts";

test("while the terminal is away, screens keep what they knew with its time, and send nothing", async () => {
  setLang("id");
  const { dataDir, port } = await freshData({ onboardingDone: true });
  const { page } = await openProgram(dataDir);
  const go = (name: string) => page.getByRole("link", { name, exact: true }).click();
  const steps = page.getByText(t("Buka MetaTrader 5 dan login ke akun trading Anda."));
  const mark = page.getByText(/^EA terputus\. Data dari \d/);
  const candle = page.getByText("XAUUSD H1");

  // Nobody has ever been connected.
  await steps.waitFor();
  await go(t("Jurnal"));
  const note = page.getByRole("textbox", { name: t("Catatan") });
  await note.fill("Hari pertama");
  const terminal = await openTerminal({ port });
  const position = terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1 });
  await page.getByText("Connected", { exact: true }).waitFor();
  await note.and(page.locator(":focus")).waitFor();
  await go(t("Ringkasan"));
  await go(t("Jurnal"));
  expect(await note.inputValue(), "it is the first account's").toBe("Hari pertama");
  await go(t("Pasar"));
  await candle.waitFor();

  await terminal.offline();
  await mark.waitFor();
  expect(await candle.isVisible()).toBe(true);
  for (const key of ["Alt+H", "Enter"]) await page.keyboard.press(key);
  const bar = (await page.locator(".drawing-bar").boundingBox())!;
  expect(bar.y + bar.height).toBeLessThan((await mark.boundingBox())!.y);
  await go(t("Ringkasan"));
  expect(await page.getByRole("button", { name: t("Tutup"), exact: true }).isDisabled()).toBe(true);
  // The chart comes back as well, and what was never asked is said to be away since then.
  await go(t("Pasar"));
  await candle.waitFor();
  await go(t("Kalender ekonomi"));
  await page.getByText(/belum terhubung lagi sejak \d/).waitFor();
  expect(await steps.count()).toBe(0);

  await go(t("Pasar"));
  await terminal.online();
  await mark.waitFor({ state: "detached" });

  // The list is as new as the figures above it, also when what has changed did so while another screen was shown.
  await go(t("Ringkasan"));
  const listed = page.getByRole("row").filter({ hasText: /EURUSD|XAUUSD/ });
  await listed.getByText("EURUSD").waitFor();
  await go(t("Kalender ekonomi"));
  terminal.close(position.ticket);
  terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.2 });
  const asked = terminal.commands("positions").length;
  // Some of these are the program's own looks after the terminal came back.
  await vi.waitUntil(() => terminal.commands("positions").length > asked + 9, 20_000);
  await terminal.offline();
  await mark
    .or(page.getByText(/belum terhubung lagi sejak \d/))
    .first()
    .waitFor();
  await go(t("Ringkasan"));
  await listed.getByText("XAUUSD").waitFor();
  expect(await listed.count()).toBe(1);

  // What is drawn also stays on the chart beside the active one.
  await terminal.online();
  await go(t("Pasar"));
  await page.getByRole("button", { name: /^Tata letak chart/ }).click();
  await page.getByRole("group", { name: "Sinkron" }).getByRole("button", { name: "Gambar" }).click();
  await page.getByRole("button", { name: "2 chart, susunan 1", exact: true }).click();
  for (const key of ["Alt+H", "Enter"]) await page.keyboard.press(key);
  const drawnOn = page.getByRole("application", { name: /gambar Anda/ });
  await expect.poll(() => drawnOn.count()).toBe(2);
  await terminal.offline();
  await mark.waitFor();
  expect(await drawnOn.count()).toBe(2);
});
