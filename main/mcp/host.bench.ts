/*
 * Times tool calls against a core whose terminal runs as a separate process. One bench sends 200
 * calls at once through a ToolHost and takes the time near the slow end. The other two share a
 * single run that sends the same call over three ways, and each reports the difference between two
 * neighbouring ways. Every figure comes with an ok that says whether it stayed under its bound.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js";
import { startCore } from "../../test/core-runtime.ts";
import { connected, joinEndpoint, keyOf } from "../../test/mcp-client.ts";
import { asOwners } from "../../test/owners-benches.ts";
import { ToolHost } from "../tool-host.ts";
import { McpHost } from "./host.ts";

const PARALLEL = 200;
const CALLS = 500;
const BOUND_MS = 2;

/** The core with a terminal in a process of its own, which answers at once. */
async function withCore<T>(work: (core: Awaited<ReturnType<typeof startCore>>) => Promise<T>): Promise<T> {
  const core = await startCore();
  const port = core.rt.bridge.address.split(":")[1];
  const terminal = spawn(process.execPath, ["dist/sim.js", "--port", port], { stdio: "ignore" });
  try {
    // The terminal may have connected before this line, and then its event is gone for good, so
    // the flag is looked at first.
    while (!core.rt.bridge.connected) await once(core.rt.bridge, "connected");
    return await work(core);
  } finally {
    terminal.kill();
    await core.stop();
  }
}

/**
 * Sorts the given array in place. Without the comparator, numbers would be ordered as text, 10
 * before 9.
 */
const sorted = (values: number[]) => values.sort((a, b) => a - b);

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function parallelCalls() {
  return withCore(async ({ rt }) => {
    const host = new ToolHost(rt);
    await host.start();
    const round = () =>
      Promise.all(
        Array.from({ length: PARALLEL }, () =>
          timed(async () => {
            const answer = await host.call("get_positions");
            // A refusal comes back quickly and would make the figure look better than it is, so it
            // ends the bench.
            if (!answer.ok) throw new Error(answer.error);
          }),
        ),
      );
    // Five rounds go unmeasured, so that one-time costs of the first calls stay out of the figure.
    for (let i = 0; i < 5; i += 1) await round();
    const times = sorted(await round());
    // Index 190 of 200 ascending times, so nine calls were slower still.
    const p95 = times[Math.floor(PARALLEL * 0.95)];
    return { figure: `${p95.toFixed(1)} ms`, ok: p95 < 50 };
  });
}

/** Middle times of the same call on three ways, taken in turns so that a busy moment strikes all of them. */
async function waysCompared() {
  return withCore(async ({ rt, client }) => {
    const userData = mkdtempSync(join(tmpdir(), "zuv-bench-"));
    const host = new McpHost({ userData, registerTools: rt.registerTools, log: () => {} });
    await host.start();
    const env = { ZUV_USER_DATA_DIR: userData };
    const shim = new StdioClientTransport({ command: process.execPath, args: ["dist/shim.js"], env });
    const ways: Client[] = [client, await joinEndpoint(host.endpoint, keyOf(userData)), await connected(shim)];
    const times: number[][] = ways.map(() => []);
    for (let i = 0; i < CALLS; i += 1) {
      for (const [way, caller] of ways.entries()) {
        times[way].push(await timed(() => caller.callTool({ name: "bridge_status", arguments: {} })));
      }
    }
    await Promise.all(ways.slice(1).map((way) => way.close()));
    await host.stop();
    // The first 100 of 500 times are dropped as warm-up. Of the 400 left, index 200 is the middle
    // one.
    return times.map((all) => sorted(all.slice(CALLS / 5))[Math.floor(CALLS * 0.4)]);
  });
}

let compared: ReturnType<typeof waysCompared> | undefined;
async function added(way: 1 | 2) {
  // Keeps the promise, not its result, so that both benches share one run even if the second
  // starts before the first has ended.
  compared ??= waysCompared();
  const times = await compared;
  // Way 1 less way 0 is the cost of the endpoint over the core's own client; way 2 less way 1 is
  // what the shim adds to that.
  const more = times[way] - times[way - 1];
  return { figure: `${more.toFixed(2)} ms`, ok: more < BOUND_MS };
}

export const benches = asOwners([
  { what: `${PARALLEL} get_positions at once through the tool host, p95`, bound: "< 50 ms", run: parallelCalls },
  { what: "added to a tool call by the AI clients' endpoint, median", bound: "< 2 ms", run: () => added(1) },
  { what: "added by the shim on top, median", bound: "< 2 ms", run: () => added(2) },
]);
