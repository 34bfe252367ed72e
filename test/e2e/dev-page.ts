/*
 * Runs the development server as a child process and opens one of its routes in a browser of its
 * own, returning once the content area holds something. Server and browser are tied to the running
 * test, so this must be called from within one.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { chromium, type Page } from "playwright-core";
import { onTestFinished } from "vitest";
import { findBrowser } from "../../desktop/browser.ts";

/** A page of window/dev, on made-up answers; it ends with the test. */
export async function openDevPage(route: string, scenario = ""): Promise<Page> {
  const server = spawn(process.execPath, ["window/dev/serve.mjs", "0"], { stdio: ["ignore", "pipe", "inherit"] });
  onTestFinished(() => void server.kill());
  // The first output must be an address and nothing else, as it is parsed whole. Waiting for it
  // also keeps the browser from coming too early.
  const [printed] = await once(server.stdout, "data");
  const browser = await chromium.launch({ executablePath: findBrowser() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
  await page.goto(`${new URL(String(printed)).origin}/?scenario=${scenario}&lang=en#/${route}`);
  await page.waitForSelector("#content > *");
  page.setDefaultTimeout(20_000);
  return page;
}
