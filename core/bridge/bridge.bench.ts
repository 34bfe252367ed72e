/*
 * Measures how fast the bridge answers under two loads: a steady stream of requests over many
 * terminals, and one huge reply while another terminal is pinged. Each run opens a bridge of its
 * own, waits until its terminals are connected, measures, and stops what it started. It returns a
 * figure to print and whether that is within the bound.
 */
import { once } from "node:events";
import { Worker } from "node:worker_threads";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { BridgeServer } from "./server.ts";

const TERMINALS = 10;
const REQUESTS_A_SECOND = 200;
const SECONDS = 5;
const READS = 5;
const COMMANDS = ["account", "positions", "orders", "limits"];

/**
 * An expert in a thread of its own, so that making and sending 15 MB of deals costs this one nothing. It answers every
 * request with them, in pieces of 64 KB.
 */
const LONG_ANSWERS = `
  const { workerData } = require("node:worker_threads");
  const socket = require("node:net").connect(workerData.port, "127.0.0.1");
  const deal = (ticket) => ({
    ticket, position_id: ticket, symbol: "XAUUSD", type: "BUY", entry: "OUT", volume: 0.1, price: 2345.12, profit: -12.5,
    swap: -0.1, commission: -0.7, fee: 0, magic: 999001, comment: "zuvara-test", time: 1700000000 + ticket, own: true,
  });
  const data = Array.from({ length: workerData.deals }, (_, i) => deal(100000000 + i));
  const reply = Buffer.from("\\t" + JSON.stringify({ ok: true, data }) + "\\n");
  socket.on("data", async (line) => {
    socket.write(String(line).split("\\t")[0]);
    for (let at = 0; at < reply.length; at += 65536) {
      if (!socket.write(reply.subarray(at, at + 65536))) await new Promise((go) => socket.once("drain", go));
    }
  });
  socket.write("zuvara\\t\\t1\\tLong\\t\\t1.27\\n");
`;

async function openBridge(): Promise<{ bridge: BridgeServer; port: number }> {
  // With port 0 the system picks a free one, which is then read back from the address.
  const bridge = new BridgeServer({ host: "127.0.0.1", port: 0, requestTimeoutMs: 5000 });
  await bridge.listen();
  return { bridge, port: Number(bridge.address.split(":")[1]) };
}

async function connected(bridge: BridgeServer, count: number): Promise<void> {
  // The count is looked at before each wait, since terminals may have connected before anyone
  // listened for the event.
  while (bridge.accounts.length < count) await once(bridge, "connected");
}

/**
 * Sorts the given array in place. Of 5 values it takes index 2; of an even count, the upper of the
 * middle two.
 */
const median = (values: number[]) => values.sort((x, y) => x - y)[values.length >> 1];
const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

async function answerTime(bridge: BridgeServer, account: string, cmd: string): Promise<number> {
  const start = performance.now();
  await bridge.request(account, cmd);
  return performance.now() - start;
}

async function manyTerminals() {
  const { bridge, port } = await openBridge();
  const terminals = await Promise.all(
    Array.from({ length: TERMINALS }, (_, i) =>
      startTerminal({ port, login: 100 + i, seed: i, lively: true, busy: true }),
    ),
  );
  await connected(bridge, TERMINALS);
  // Answered before the clock starts, so these requests aren't among the times.
  await Promise.all(bridge.accounts.map((account) => bridge.request(account, "quotes", { symbol: "EURUSD" })));

  const times: Promise<number>[] = [];
  const start = performance.now();
  while (times.length < REQUESTS_A_SECOND * SECONDS) {
    // How many requests should have gone out by now: after 12 ms, 2.4 rounded up to 3. The inner
    // loop makes up for a late wake-up, and since answers aren't awaited here, slow ones don't
    // lower the rate.
    const due = Math.ceil(((performance.now() - start) / 1000) * REQUESTS_A_SECOND);
    while (times.length < due) {
      const account = bridge.accounts[times.length % TERMINALS];
      // With 10 terminals and 4 commands, an account at an even index gets only "account" and
      // "orders", one at an odd index only "positions" and "limits".
      times.push(answerTime(bridge, account, COMMANDS[times.length % COMMANDS.length]));
    }
    await sleep(1);
  }
  const sorted = (await Promise.all(times)).sort((x, y) => x - y);
  // Of 1000 sorted times this is index 990, which leaves 9 that are as slow or slower.
  const p99 = sorted[Math.floor(sorted.length * 0.99)];
  await Promise.all(terminals.map((terminal) => terminal.stop()));
  await bridge.close();
  return { figure: `${p99.toFixed(1)} ms`, ok: p99 < 20 };
}

async function longReply() {
  const { bridge, port } = await openBridge();
  const terminal = await startTerminal({ port });
  // A deal is about 240 bytes of JSON, so 62,000 of them make the 15 MB.
  const long = new Worker(LONG_ANSWERS, { eval: true, workerData: { port, deals: 62_000 } });
  await connected(bridge, 2);
  const other = bridge.accounts.find((account) => account !== "Long:1")!;

  const reads: { took: number; slowest: number }[] = [];
  for (let i = 0; i < READS; i++) {
    let took = 0;
    let slowest = 0;
    const start = performance.now();
    void bridge.request("Long:1", "history", {}, 60_000).then(() => {
      took = performance.now() - start;
    });
    // `took` stays 0 until the long reply is in, so the pings go on, one at a time, for as long as
    // it is under way.
    while (took === 0) {
      slowest = Math.max(slowest, await answerTime(bridge, other, "ping"));
      await sleep(1);
    }
    reads.push({ took, slowest });
  }
  // Each median is taken by itself, so the two figures may come from different rounds.
  const took = median(reads.map((read) => read.took));
  const slowest = median(reads.map((read) => read.slowest));
  await long.terminate();
  await terminal.stop();
  await bridge.close();
  return {
    figure: `${took.toFixed(0)} ms, others ${slowest.toFixed(0)} ms`,
    ok: took < 500 && slowest < 50,
  };
}

/**
 * `bound` is only text: the numbers that decide stand in the `ok` of each run, and both must
 * change together.
 */
export const benches = [
  {
    what: `A request among ${TERMINALS} terminals with quotes, ${REQUESTS_A_SECOND} requests a second (p99)`,
    bound: "20 ms",
    run: manyTerminals,
  },
  {
    what: `A reply of 15 MB, and the slowest answer of another terminal meanwhile (median of ${READS})`,
    bound: "500 ms, 50 ms",
    run: longReply,
  },
];
