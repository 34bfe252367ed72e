import { join } from "node:path";
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import type { Locator, Page } from "playwright-core";
import { onTestFinished } from "vitest";
import { type AuditEntry, AuditLog } from "../../core/store/audit.ts";
import type { TradePreview } from "../../shared/orders.ts";
import { callTool, connected } from "../mcp-client.ts";
import { type Opened, openConnected } from "./opened.ts";

/** XAUUSD is bought at 2350.20. */
export const ORDER = { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 2340, tp: 2370 };

export async function openRoad(settings: object = {}): Promise<Opened> {
  const opened = await openConnected({ onboardingDone: true, dryRun: false, language: "en", ...settings });
  opened.terminal.setPrice("XAUUSD", 2350, 20);
  return opened;
}

/** An AI client on the user's computer, joined as its settings would join it; "terminal" is one in the window's terminal. */
export async function joinAi(dataDir: string, source?: "terminal"): Promise<Client> {
  const env = { ZUV_USER_DATA_DIR: dataDir, ...(source && { ZUV_MCP_SOURCE: source }) };
  const ai = await connected(new StdioClientTransport({ command: process.execPath, args: ["dist/shim.js"], env }));
  onTestFinished(() => ai.close());
  return ai;
}

/** What the tool answers, or its refusal as an error. */
export async function ask<Answer>(ai: Client, tool: string, args = {}): Promise<Answer> {
  const { text, failed } = await callTool(ai, tool, args);
  if (failed) throw new Error(text);
  return JSON.parse(text);
}

export const prepare = (ai: Client, order: object = ORDER) => ask<TradePreview>(ai, "preview_order", order);

export const slipOf = (page: Page): Locator => page.locator(".slip");

/** Whether it can be read as it stands: neither scrolled away nor covered. */
export const isInSight = (text: Locator): Promise<boolean> =>
  text.evaluate((element) => {
    const { x, y, height } = element.getBoundingClientRect();
    return element.ownerDocument.elementFromPoint(x, y + height - 1) === element;
  });

/** By its key: a click counts only once the button has stood still under the pointer, which takes a busy machine long. */
export const sendSlip = (page: Page): Promise<void> =>
  slipOf(page).locator(".slip-send:not(:disabled, [aria-disabled])").press("Enter");

/** The steps of one order, oldest first. */
export function auditOf(dataDir: string, token: string): AuditEntry[] {
  const log = new AuditLog(join(dataDir, "data", "audit.sqlite"), () => undefined);
  const rows = log.recent(100).filter((row) => row.token === token);
  log.close();
  return rows.reverse();
}
