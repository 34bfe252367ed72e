import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { AppAlertRecord } from "../../shared/app-alerts.ts";
import { openProgram, terminalConnected } from "./opened.ts";
import { openRoad } from "./road.ts";

declare const zuv: WindowApi;

const setAlert = (page: Page, name: string) =>
  page.evaluate(
    (name) => zuv.tool("set_alert", { symbol: "XAUUSD", name, condition: { op: "gt", value: 9000 } }),
    name,
  );

test("what the user made and was told is kept outlasts a full disk, a lost browser profile and kills of the program", async () => {
  const { dataDir, page: first, program: running } = await openRoad();
  let [page, program] = [first, running];
  const names = () =>
    page.evaluate(async () => {
      const answer = await zuv.tool("list_alerts", { scope: "all" });
      return answer.ok && (answer.data as { app: AppAlertRecord[] }).app.map(({ name }) => name).join(" ");
    });
  const timeframe = () => page.getByRole("radio", { name: "H4", exact: true, checked: true });
  const banner = () => page.getByRole("alert").getByText("The latest changes in this window are not saved yet.");
  /** The copy is written beside itself first, and here that fails. */
  const draft = join(dataDir, "window.json.tmp");
  const fillDisk = () => mkdirSync(draft);
  const freeDisk = () => rmSync(draft, { recursive: true });
  async function killed(lost: "profile" | "nothing"): Promise<void> {
    await program.stop("SIGKILL");
    if (lost === "profile") rmSync(join(dataDir, "browser"), { recursive: true });
    ({ page, program } = await openProgram(dataDir));
    await terminalConnected(page);
  }

  await expect.poll(names).toBe("");
  expect(await setAlert(page, "one")).toMatchObject({ ok: true });
  await page.evaluate('location.hash = "/pasar"');
  await page.getByRole("radio", { name: "H4", exact: true }).click();
  await timeframe().waitFor();
  await killed("profile");
  await expect.poll(names).toBe("one");

  fillDisk();
  expect(await setAlert(page, "refused")).toMatchObject({ ok: false });
  await banner().waitFor();
  // So the browser does after some writes that the disk has refused.
  await page.evaluate("localStorage.clear()");
  await expect.poll(names).toBe("one");
  await killed("profile");
  await expect.poll(names).toBe("one");

  freeDisk();
  expect(await setAlert(page, "two")).toMatchObject({ ok: true });
  await killed("nothing");
  await expect.poll(names).toBe("two one");
  await page.evaluate('location.hash = "/pasar"');
  await timeframe().waitFor();
});
