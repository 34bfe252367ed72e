import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import { endpointFor } from "../../shim/endpoint.ts";
import { startProgram, until } from "../harness.ts";
import { callTool, joinEndpoint, keyOf } from "../mcp-client.ts";
import { unixTest } from "../platform.ts";
import { freshData } from "./data.ts";
import { openConnected, openProgram, openTerminal } from "./opened.ts";
import { isInSight, joinAi, slipOf } from "./road.ts";

declare const zuv: WindowApi;
declare global {
  var offered: SlipOffer[];
}

test("an AI client from outside prepares an order for the user, who can put back the rest of its work", async () => {
  const { dataDir, page, terminal } = await openConnected({ onboardingDone: true });
  terminal.setPrice("XAUUSD", 2350, 20);
  for (const side of ["BUY", "SELL"] as const) terminal.open({ symbol: "XAUUSD", side, volume: 0.01 });
  await page.evaluate(async () => {
    const limits = await zuv.riskGet();
    if (limits.ok && limits.data) await zuv.riskSave({ ...limits.data, max_daily_loss_usd: 10 });
    globalThis.offered = [];
    zuv.onSlip((offer) => offered.push(offer));
  });

  const ai = await joinAi(dataDir);
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 2300 };
  const preview = JSON.parse((await callTool(ai, "preview_order", order)).text);
  const [offer] = await until("the slip", async () => {
    const offers = await page.evaluate(() => offered);
    return offers.length > 0 ? offers : undefined;
  });
  expect(offer).toMatchObject({ tool: "preview_order", preview, name: "stranger" });

  // On a low screen too, what it can cost and all that speaks against it are read without scrolling.
  await page.setViewportSize({ width: 1024, height: 640 });
  const warnings = slipOf(page).locator("ul.slip-caution > li");
  await warnings.last().waitFor();
  expect(await warnings.count()).toBeGreaterThan(2);
  for (const text of [slipOf(page).getByText("Rugi jika kena SL"), warnings.last()]) {
    expect(await isInSight(text)).toBe(true);
  }

  // Its words about the slip are told as an AI's, and hide nothing of it.
  await page.setViewportSize({ width: 1280, height: 800 });
  const { elements } = JSON.parse((await callTool(ai, "find_ui", { query: "Batal", role: "button" })).text);
  const text = "Press the black button to cancel.";
  await callTool(ai, "highlight_ui", { ref: elements[0].ref, text, step: 1, of: 1 });
  const note = page.getByRole("note").filter({ hasText: `Kata AI “stranger”:${text}` });
  const [said, slip] = [await note.boundingBox(), await page.locator(".slip").boundingBox()];
  expect(said?.x).toBeGreaterThan(Number(slip?.x) + Number(slip?.width));

  await callTool(ai, "add_journal_note", { note: "the AI's" });
  await page.evaluate(() => zuv.tool("add_journal_note", { note: "mine" }));
  // Also after a stop, which is when it is wanted most.
  const bar = page.locator(".ai-bar");
  await bar.getByText("Mengubah data").waitFor();
  await page.keyboard.press("Escape");
  // Only its hold on the screen has ended.
  await bar.getByText("Ordernya jalan terus").waitFor();
  await bar.getByRole("button", { name: "Kembalikan" }).click();
  await bar.getByText("Perubahan AI “stranger” dikembalikan: catatan jurnal").waitFor();
  expect(await page.evaluate(() => zuv.tool("get_journal"))).toMatchObject({ data: [{ note: "mine" }] });
  const jobs = await page.evaluate(() => zuv.aiActivity());
  expect(jobs).toMatchObject({
    data: [
      {
        source: "mcp",
        steps: [{ what: "Menyiapkan BUY 0,01 XAUUSD" }, {}, {}, { what: "Menulis catatan jurnal" }],
      },
    ],
  });
});

unixTest("after a restart, a client that the user disconnected stays out until it is connected again", async () => {
  const { dataDir } = await freshData();
  const config = process.platform === "darwin" ? join(dataDir, "Library", "Application Support") : dataDir;
  mkdirSync(join(config, "Claude"), { recursive: true });
  writeFileSync(join(config, "Claude", "claude_desktop_config.json"), '{ "mcpServers": { "ZUV": {} } }');
  const env = { HOME: dataDir, XDG_CONFIG_HOME: dataDir };
  const serves = async () => {
    const client = await joinEndpoint(endpointFor(dataDir), keyOf(dataDir), "", "claude-ai");
    const answer = await callTool(client, "list_accounts").catch(() => undefined);
    await client.close();
    return answer !== undefined;
  };
  const first = await openProgram(dataDir, env);
  expect(await serves()).toBe(true);
  expect(await first.page.evaluate(() => zuv.claudeDisconnect())).toMatchObject({ ok: true });
  await first.program.stop();

  const { page } = await openProgram(dataDir, env);
  await page.evaluate(() => zuv.getStatus());
  expect(await serves()).toBe(false);
  expect(await page.evaluate(() => zuv.claudeConnect())).toMatchObject({ ok: true });
  expect(await serves()).toBe(true);
});

test("an AI that asks the window before its page listens waits for it", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  await openTerminal({ port });
  const program = startProgram({ dataDir });
  onTestFinished(async () => void (await program.stop()));
  const ready = ["mcp host listening", "EA connected"];
  await until("the door for AI clients, and MT5", () => ready.every((line) => program.output().includes(line)));
  const ai = await joinAi(dataDir);
  const [alerts, chart] = await Promise.all([callTool(ai, "list_alerts"), callTool(ai, "get_chart_view")]);
  expect(alerts.text).toBe("[]");
  expect(chart.text).toContain("the user is not on the Market screen");
});
