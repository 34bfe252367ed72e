import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import { until } from "../harness.ts";
import { callTool } from "../mcp-client.ts";
import { openConnected } from "./opened.ts";
import { joinAi } from "./road.ts";

declare const zuv: WindowApi;
declare global {
  var offered: SlipOffer[];
}

test("an AI client from outside prepares an order for the user, who can put back the rest of its work", async () => {
  const { dataDir, page } = await openConnected();
  await page.evaluate(() => {
    globalThis.offered = [];
    zuv.onSlip((offer) => offered.push(offer));
  });

  const ai = await joinAi(dataDir);
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01 };
  const preview = JSON.parse((await callTool(ai, "preview_order", order)).text);
  const [offer] = await until("the slip", async () => {
    const offers = await page.evaluate(() => offered);
    return offers.length > 0 ? offers : undefined;
  });
  expect(offer).toEqual({ tool: "preview_order", preview });

  await callTool(ai, "add_journal_note", { note: "the AI's" });
  await page.evaluate(() => zuv.tool("add_journal_note", { note: "mine" }));
  // Also after a stop, which is when it is wanted most.
  const bar = page.locator(".ai-bar");
  await bar.getByText("Mengubah data").waitFor();
  await page.keyboard.press("Escape");
  await bar.getByRole("button", { name: "Kembalikan" }).click();
  await bar.getByText("Dikembalikan seperti sebelum AI").waitFor();
  expect(await page.evaluate(() => zuv.tool("get_journal"))).toMatchObject({ data: [{ note: "mine" }] });
  const jobs = await page.evaluate(() => zuv.aiActivity());
  expect(jobs).toMatchObject({
    data: [{ source: "mcp", steps: [{ what: "Menyiapkan BUY 0,01 XAUUSD" }, { what: "Menulis catatan jurnal" }] }],
  });
});
