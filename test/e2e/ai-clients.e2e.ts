import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { expect, onTestFinished, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startProgram, until } from "../harness.ts";
import { callTool, connected } from "../mcp-client.ts";
import { freshData } from "./data.ts";

declare const zuv: WindowApi;
declare global {
  var offered: SlipOffer[];
}

test("an AI client from outside prepares an order for the user, who can put back the rest of its work", async () => {
  const { dataDir, port } = await freshData();
  const terminal = await startTerminal({ port });
  onTestFinished(() => terminal.stop());
  const program = startProgram({ dataDir });
  onTestFinished(async () => void (await program.stop()));
  const page = await program.page();
  await until("the terminal", () => page.evaluate(async () => (await zuv.getStatus()).bridge.connected));
  await page.evaluate(() => {
    globalThis.offered = [];
    zuv.onSlip((offer) => offered.push(offer));
  });

  const env = { ZUV_USER_DATA_DIR: dataDir };
  const ai = await connected(new StdioClientTransport({ command: process.execPath, args: ["dist/shim.js"], env }));
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const preview = JSON.parse((await callTool(ai, "preview_order", order)).text);
  const [offer] = await until("the slip", async () => {
    const offers = await page.evaluate(() => offered);
    return offers.length > 0 ? offers : undefined;
  });
  expect(offer).toEqual({ tool: "preview_order", preview });

  await callTool(ai, "add_journal_note", { note: "the AI's" });
  await page.evaluate(() => zuv.tool("add_journal_note", { note: "mine" }));
  expect(await page.evaluate(() => zuv.tool("ui:undo"))).toMatchObject({ ok: true, data: { data: 1 } });
  expect(await page.evaluate(() => zuv.tool("get_journal"))).toMatchObject({ data: [{ note: "mine" }] });
  const jobs = await page.evaluate(() => zuv.aiActivity());
  expect(jobs).toMatchObject({
    data: [{ source: "mcp", steps: [{ what: "Menyiapkan BUY 0.01 XAUUSD" }, { what: "Menulis catatan jurnal" }] }],
  });

  await ai.close();
});
