import { expect, test } from "vitest";
import { setLang, t } from "../../shared/i18n/t.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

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
  const terminal = await openTerminal({ port });
  terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1 });
  await terminalConnected(page);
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
});
