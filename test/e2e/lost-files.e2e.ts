import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { openConnected, openProgram, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

const ORDER = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01 };

test("new orders wait when the limits were lost, until the user has seen and saved them", async () => {
  const { dataDir, program: first } = await openConnected({ onboardingDone: true });
  await first.stop();
  const data = readdirSync(join(dataDir, "data"));
  expect(
    data.filter((file) => !file.endsWith(".sqlite")),
    "a copy of the data files alone is whole",
  ).toEqual([]);
  rmSync(join(dataDir, "risk.json"));

  const { page } = await openProgram(dataDir);
  await terminalConnected(page);
  const preview = () => page.evaluate((order) => zuv.tool("preview_order", order), ORDER);
  await page.getByText("risk.json, batas risiko Anda").waitFor();
  expect(await preview()).toMatchObject({ ok: false, error: expect.stringContaining("new orders wait") });

  await page.getByRole("button", { name: "Periksa batas risiko" }).click();
  await page.getByRole("button", { name: "Simpan batas risiko" }).click();
  await page.getByText("Tersimpan dan langsung berlaku.").waitFor();
  expect(await preview()).toMatchObject({ ok: true });
});
