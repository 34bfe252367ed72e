import { once } from "node:events";
import { readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { descendants, startProgram, until } from "../harness.ts";
import { freshData } from "./data.ts";

declare const zuv: WindowApi;

function start(dataDir: string) {
  const program = startProgram({ dataDir });
  onTestFinished(async () => void (await program.stop()));
  return program;
}

const bridge = (page: Page) => page.evaluate(async () => (await zuv.getStatus()).bridge);

test("the window shows a terminal's status; a second start leaves it to the first; a kill leaves nothing behind", async () => {
  const { dataDir, port } = await freshData();
  const terminal = await startTerminal({ port });
  onTestFinished(() => terminal.stop());
  const program = start(dataDir);
  const page = await program.page();
  await until("the terminal", async () => (await bridge(page)).connected);
  expect(await bridge(page)).toMatchObject({ listening: true, healthy: true, login: "50012345", error: null });
  expect(await page.evaluate(() => zuv.tool("get_positions"))).toMatchObject({ ok: true });

  const second = startProgram({ dataDir });
  expect(await once(second.child, "exit")).toEqual([0, null]);
  expect(second.output()).toBe("");

  // Fails when a process is left over.
  await program.stop("SIGKILL");
  expect(await bridge(await start(dataDir).page())).toMatchObject({ listening: true, error: null });
});

test("a port that another program has is told, and taken once it is free", async () => {
  const { dataDir, port } = await freshData();
  const other = createServer().listen(port, "127.0.0.1");
  const page = await start(dataDir).page();
  const told = `Port ${port} sedang dipakai program lain, biasanya Claude Desktop`;
  expect(await bridge(page)).toMatchObject({ listening: false, error: expect.stringContaining(told) });
  other.close();
  await until("the free port", async () => (await bridge(page)).listening);
  expect((await bridge(page)).error).toBeNull();
});

test("with broken settings the window says what is wrong, and the file stays as it is", async () => {
  const { dataDir } = await freshData();
  const file = join(dataDir, "settings.json");
  writeFileSync(file, '{ "bridgePort": 80 }');
  const page = await start(dataDir).page();
  const { error } = await bridge(page);
  expect(error).toMatch(/^settings\.json .*bridgePort/);
  expect(await page.evaluate(() => zuv.saveSettings({ theme: "dark" }))).toEqual({ ok: false, error });
  expect(await page.evaluate(() => zuv.accountSummary())).toEqual({ ok: false, error });
  expect(readFileSync(file, "utf8")).toBe('{ "bridgePort": 80 }');
});

test("a window whose process was killed comes back", async () => {
  const { dataDir } = await freshData();
  const program = start(dataDir);
  await program.page();
  const [browser] = descendants(program.child.pid!);
  process.kill(browser, "SIGKILL");
  await until("the loss in the log", () => program.output().includes("renderer gone: SIGKILL"));
  await until("a window again", () => program.output().includes("renderer is back"));
  expect(await bridge(await program.page())).toMatchObject({ listening: true });
});
