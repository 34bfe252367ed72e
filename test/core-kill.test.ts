/*
 * Bundles an ordering program, runs it as a child process against a simulated terminal and kills
 * it twice while it prints order numbers. A core started in this process on the same folder must
 * then know the printed orders. The folder, the port and the one terminal outlive both kills,
 * which is what makes the records comparable.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startTerminal } from "../sim/terminal/terminal.ts";
import { startCore } from "./core-runtime.ts";

// Inside the project, so that the program finds its packages.
const outDir = mkdtempSync(resolve("node_modules", ".core-test-"));
beforeAll(async () => {
  const { build } = await import("vite");
  const entryFileNames = "ordering-core.mjs";
  await build({
    configFile: false,
    logLevel: "error",
    build: { ssr: "test/ordering-core.ts", outDir, rollupOptions: { output: { entryFileNames } } },
  });
});
afterAll(() => rmSync(outDir, { recursive: true, force: true }));

test("killed while orders go out, the core has lost none of them, and goes on", { timeout: 60_000 }, async () => {
  // This start yields the data folder and a port, and it must stop before the child can listen
  // there.
  const first = await startCore({ limits: { max_assistant_entries: 100_000 } });
  const { folder } = first;
  const port = Number(first.rt.bridge.address.split(":")[1]);
  await first.stop();

  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  const told: number[] = [];
  for (const many of [20, 60]) {
    const program = spawn(process.execPath, [join(outDir, "ordering-core.mjs"), folder, String(port)], {
      stdio: ["ignore", "pipe", "inherit"],
    });
    const goal = told.length + many;
    // A chunk may end inside a number: "12\n13" followed by "4\n" has to give 12 and 134, not 13
    // and 4.
    let rest = "";
    program.stdout.on("data", (chunk) => {
      const lines = `${rest}${chunk}`.split("\n");
      rest = lines.pop()!;
      told.push(...lines.map(Number));
      if (told.length >= goal) program.kill("SIGKILL");
    });
    // "close" waits for the output to end as well, so the last numbers are already in the list.
    await new Promise((done) => program.once("close", done));
    expect(told.length).toBeGreaterThanOrEqual(goal);
  }

  terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.01 });
  const core = await startCore({ folder, cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } } });
  const account = "Zuvara-Demo:50012345";
  const executed = core.rt.audit.recent(1e6, account).filter(({ outcome }) => outcome === "executed");
  // More than the told orders may be found, since a kill can fall between an execution and its
  // printing.
  expect(executed.map(({ detail }) => (detail as { order: number }).order)).toEqual(expect.arrayContaining(told));
  expect(core.rt.journal.list({ account, limit: 1e6 }).map(({ ticket }) => ticket)).toEqual(
    expect.arrayContaining(told),
  );

  // Also what happened while nobody could hear the terminal.
  const deals = () => core.rt.events.recent({ account, kind: "deal", limit: 1e6 }).map(({ data }) => data.position_id);
  // Equal length and equal sets together rule out a deal recorded twice.
  await expect.poll(() => deals().length).toBe(terminal.account.positions.size);
  expect(new Set(deals())).toEqual(new Set(terminal.account.positions.keys()));
  const next = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01 };
  const { confirm_token } = await core.call("preview_order", next);
  expect(await core.call("confirm_trade", { confirm_token })).toMatchObject({ executed: true });
  await terminal.stop();
  await core.stop();
});
