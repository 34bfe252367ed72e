import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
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

test("killed while orders go out, the core has lost none of them, and goes on", async () => {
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
    let rest = "";
    program.stdout.on("data", (chunk) => {
      const lines = `${rest}${chunk}`.split("\n");
      rest = lines.pop()!;
      told.push(...lines.map(Number));
      if (told.length >= goal) program.kill("SIGKILL");
    });
    await new Promise((done) => program.once("close", done));
    expect(told.length).toBeGreaterThanOrEqual(goal);
  }

  terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.01 });
  const core = await startCore({ folder, cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } } });
  const account = "Zuvara-Demo:50012345";
  const executed = core.rt.audit.recent(1e6, account).filter(({ outcome }) => outcome === "executed");
  expect(executed.map(({ detail }) => (detail as { order: number }).order)).toEqual(expect.arrayContaining(told));
  expect(core.rt.journal.list({ account, limit: 1e6 }).map(({ ticket }) => ticket)).toEqual(
    expect.arrayContaining(told),
  );

  // Also what happened while nobody could hear the terminal.
  const deals = () => core.rt.events.recent({ account, kind: "deal", limit: 1e6 }).map(({ data }) => data.position_id);
  await expect.poll(() => deals().length).toBe(terminal.account.positions.size);
  expect(new Set(deals())).toEqual(new Set(terminal.account.positions.keys()));
  expect(await core.call("quick_order", { symbol: "XAUUSD", side: "BUY" })).toMatchObject({ executed: true });
  await terminal.stop();
  await core.stop();
});

test("killed in the middle of a grid, the core tells at its next start what went, and that no target is set", async () => {
  const first = await startCore();
  const { folder } = first;
  const port = Number(first.rt.bridge.address.split(":")[1]);
  await first.stop();
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  const { positions, orders } = terminal.account;
  // The third order goes out, and its answer never comes.
  terminal.fault("trade", { silent: true, match: ({ dry }) => dry === "0" && positions.size + orders.size === 2 });

  const grid = {
    symbol: "XAUUSD",
    side: "BUY",
    kind: "limit",
    orders: 6,
    step: 2,
    tp_mode: "basket",
    basket_profit: 50,
  };
  const args = [join(outDir, "ordering-core.mjs"), folder, String(port), JSON.stringify({ ...grid, volume: 0.01 })];
  const program = spawn(process.execPath, args, { stdio: ["ignore", "ignore", "inherit"] });
  await vi.waitFor(() => expect(positions.size + orders.size).toBe(3), 15_000);
  program.kill("SIGKILL");
  await once(program, "close");

  const onGridCut = vi.fn(async () => {});
  const cfg = { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } };
  const core = await startCore({ folder, cfg, hooks: { onGridCut } });
  await vi.waitFor(() => expect(onGridCut).toHaveBeenCalled(), 18_000);
  const account = "Zuvara-Demo:50012345";
  const told = { account, symbol: "XAUUSD", orders: 6, filled: 1, waiting: 2, unsetTarget: 50 };
  expect(onGridCut.mock.calls).toEqual([[told]]);
  await vi.waitFor(() => expect(core.rt.audit.grids(account)).toEqual([]));
  await terminal.stop();
  await core.stop();
}, 60_000);
