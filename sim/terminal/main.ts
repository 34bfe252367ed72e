import { parseArgs } from "node:util";
import { startTerminal } from "./terminal.ts";

/** Lively terminals for trying the program without MetaTrader and without money. */
const ACCOUNTS = [
  { login: 50_012_345, server: "Zuvara-Demo", currency: "USD", balance: 10_000, name: "Demo Trader" },
  { login: 50_098_761, server: "Zuvara-Cent", currency: "USC", balance: 250_000, name: "Cent Trader", suffix: "c" },
  { login: 71_330_218, server: "Zuvara-Europe", currency: "EUR", balance: 25_000, name: "Euro Trader", utcOffset: 2 },
];

const { values } = parseArgs({
  options: {
    port: { type: "string", default: process.env.ZUV_BRIDGE_PORT ?? "9090" },
    terminals: { type: "string", default: "1" },
    speed: { type: "string", default: "1" },
    seed: { type: "string", default: "1" },
  },
});

const count = Number(values.terminals);
const terminals = await Promise.all(
  Array.from({ length: count }, (_, index) => {
    const usual = ACCOUNTS[index % ACCOUNTS.length];
    return startTerminal({
      ...usual,
      login: usual.login + Math.floor(index / ACCOUNTS.length),
      port: Number(values.port),
      speed: Number(values.speed),
      seed: Number(values.seed) + index,
      historyDays: 120,
      lively: true,
      reconnectEvery: 1000,
    });
  }),
);
console.log(`${count} simulated terminal(s) for 127.0.0.1:${values.port}`);

async function stop() {
  await Promise.all(terminals.map((terminal) => terminal.stop()));
  // an open channel to the program that started this one would keep it alive
  if (process.connected) process.disconnect();
}
process.once("SIGINT", stop);
process.once("SIGTERM", stop);
// the program that started it is gone, however it ended
process.once("disconnect", stop);
