/*
 * Times passes of the alert watcher over made-up alerts, with the app's tool calls answered by a
 * stub that counts them and can hold back its replies. Both benches share that counter and delay,
 * so they must run one after the other.
 */
import { OFFERED_STUDIES } from "../../../core/studies/catalogue.ts";
import { realistic } from "../../../core/studies/testing.ts";
import { fakeStorage } from "../../base/state/testing.ts";
import { priceAlerts } from "../store.ts";
import { alertWith, studySource } from "../testing.ts";

const SYMBOLS = 30;
/**
 * A study without plots would break `plots[0].key` below.
 */
const STUDIES = OFFERED_STUDIES.filter(({ plots }) => plots.length > 0);

let replyMs = 0;
let questions = 0;

async function tool(name: string, { symbol, count }: { symbol: string; count: number }) {
  questions += 1;
  if (replyMs > 0) await new Promise((answer) => setTimeout(answer, replyMs));
  const seed = 1 + Number(symbol);
  return { ok: true, data: name === "get_candles" ? { candles: realistic(count, 1, seed) } : { bid: 1, digits: 5 } };
}

/** Passes between two fetches of the candles, over alerts that never fire: each is read anew every time. */
async function timedPasses(count: number, reply: number) {
  fakeStorage();
  Object.assign(globalThis, { zuv: { tool } });
  const { AlertWatcher } = await import("./watcher.ts");
  priceAlerts.set(
    Array.from({ length: 300 }, (_, i) => {
      const { id, plots } = STUDIES[i % STUDIES.length];
      const source = i < 100 ? studySource(id, plots[0].key) : undefined;
      // Ten alerts share each symbol, and the stub's bid of 1 stays far below 1e15.
      return alertWith({ id: `a${i}`, symbol: String(i % SYMBOLS), price: 1e15, source });
    }),
  );
  const watcher = new AlertWatcher(undefined);
  replyMs = 0;
  // This untimed pass fetches the candles without delay; its questions are then wiped from the
  // count.
  await watcher.pass();
  [replyMs, questions] = [reply, 0];
  const times: number[] = [];
  while (times.length < count) {
    const started = performance.now();
    await watcher.pass();
    times.push(performance.now() - started);
  }
  // The median: index 10 of 21 sorted times. 630 questions over 21 passes and 30 symbols give 1.
  return { took: times.sort((a, b) => a - b)[count >> 1], each: questions / count / SYMBOLS };
}

export const benches = [
  {
    what: "A pass over 300 alerts on 30 symbols, 100 of them on studies",
    bound: "under 50 ms, one question a symbol",
    async run() {
      const { took, each } = await timedPasses(21, 0);
      return { figure: `${took.toFixed(1)} ms, ${each} a symbol`, ok: took < 50 && each === 1 };
    },
  },
  {
    what: "The same pass when a reply takes 50 ms",
    bound: "under 1 s",
    async run() {
      const { took } = await timedPasses(3, 50);
      // Thirty replies of 50 ms in sequence would take 1500 ms, so symbols must overlap.
      return { figure: `${took.toFixed(0)} ms`, ok: took < 1000 };
    },
  },
];
