import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

test("what the owner sets for the AIs takes hold at once, and still holds after a restart", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, dryRun: false });
  await openTerminal({ port, tradeMode: "real", server: "Broker-Live" });
  const { program, page } = await openProgram(dataDir);
  await terminalConnected(page);
  const atHand = (name: string, role: "switch" | "button") =>
    page.getByRole(role, { name }).evaluate((control) => {
      const { top, bottom } = control.getBoundingClientRect();
      return top > 0 && bottom < control.ownerDocument.documentElement.clientHeight;
    });

  await page.evaluate('location.hash = "/pengaturan/ai"');
  await page.getByRole("radio", { name: "AI lain" }).click();
  await page.evaluate('location.hash = "/pengaturan/ai/tim-akun"');
  await expect.poll(() => atHand("Izinkan tim mengirim order", "switch")).toBe(true);
  // The way down there scrolls the screen, never the account and the mode out of sight.
  expect(await page.getByRole("banner").boundingBox()).toMatchObject({ y: 0 });
  await page.getByRole("switch", { name: "Izinkan tim mengirim order" }).dblclick();
  const agree = page.getByRole("button", { name: "Ya, izinkan order sungguhan" });
  await agree.waitFor();
  expect(await page.evaluate(() => zuv.teamBoard())).toMatchObject({ data: { sendAllowed: false } });
  await agree.click();
  await page.getByLabel("Peluang per hari").selectOption("5");
  await page.getByLabel("Model untuk Analis").selectOption("other");
  await page.locator("#tim").getByLabel("Nama model").fill("claude-own-1");
  await page.keyboard.press("Enter");
  await expect
    .poll(() => page.evaluate(() => zuv.teamBoard()))
    .toMatchObject({ data: { sendAllowed: true, today: { maxCases: 5 } } });

  await page.getByRole("radio", { name: "Risiko %" }).click();
  await page.getByLabel("Persen ekuitas").fill("100");
  await page.keyboard.press("Enter");
  await page.getByText("Isi risiko per entry dari 0,01 sampai 99 persen.").waitFor();
  await page.getByLabel("Persen ekuitas").fill("0,5");
  await page.keyboard.press("Enter");
  await page.getByLabel("Putaran bersamaan").fill("12");
  await page.keyboard.press("Enter");
  await expect
    .poll(() => page.evaluate(() => zuv.watchBoard()))
    .toMatchObject({ data: { parallel: 12, sizing: { mode: "risk", percent: 0.5 } } });

  await page.getByRole("radio", { name: "Saya tinjau di slip" }).click();
  await page.getByText("jadi ia tidak mengklik tombol order atau posisi").waitFor();
  await page
    .locator("#kendali")
    .getByRole("button", { name: /^Seimbang/ })
    .click();
  await page
    .locator("#kendali")
    .getByRole("button", { name: /^Seimbang/, pressed: true })
    .waitFor();
  await page.getByLabel("Batas langkah per menit").fill("12.6");
  await page.keyboard.press("Enter");
  await page.getByText("Kustom", { exact: true }).waitFor();
  await page.getByLabel("Aplikasi luar", { exact: true }).selectOption("off");

  await page.evaluate('location.hash = "/pengaturan/ai/jeda"');
  await expect.poll(() => atHand("Jeda order AI", "button")).toBe(true);
  await page.getByRole("button", { name: "Jeda order AI" }).click();
  await page.getByText("Dijeda oleh Anda").waitFor();

  await program.stop();
  const again = (await openProgram(dataDir)).page;
  await again.getByRole("navigation").first().waitFor();
  await again.getByRole("banner").getByRole("link", { name: "Order AI dijeda" }).waitFor();
  await again.evaluate('location.hash = "/pengaturan/ai"');
  await again.getByText("Dijeda oleh Anda").waitFor();
  await expect.poll(() => again.locator("#tim").getByLabel("Nama model").inputValue()).toBe("claude-own-1");
  expect(await again.evaluate(() => zuv.getSettings())).toMatchObject({
    terminalOrders: "slip",
    aiUiControl: { terminal: "act", chat: "act", mcp: "off" },
    aiUiPermissions: { drawing: "ask", risk: "never", stepsPerMinute: 13, stepsPerSession: 300 },
    team: { dailyCases: 5, sendAccounts: [expect.any(String)] },
    watchParallel: 12,
  });
});
