/*
 * Times outcomeFromHistory on 24 made-up analyses, judged one after another, with a 50 ms wait
 * before each page it reads.
 */
import { outcomeFromHistory, type ReadCandles } from "./outcome-history.ts";
import { DAY, madeUpHistory } from "./testing.ts";

export const benches = [
  {
    what: "24 outcomes of up to 30 days' age, all still running, at 50 ms a reply",
    bound: "under 10 s",
    async run() {
      const now = Date.parse("2024-06-05T12:00:00Z");
      const history = madeUpHistory(now, 120);
      let replies = 0;
      const read: ReadCandles = async (timeframe, start) => {
        replies += 1;
        await new Promise((resolve) => setTimeout(resolve, 50));
        return history(timeframe, start);
      };
      const started = performance.now();
      let judged = 0;
      // Ages run from 1.25 to 30 days, so some need five-minute candles alone and others go on to
      // hourly ones.
      for (let n = 1; n <= 24; n++) {
        const createdAt = new Date(now - n * 1.25 * DAY).toISOString();
        const outcome = await outcomeFromHistory(
          { direction: "BUY", entry: 100, sl: 90, tp: 130, createdAt },
          read,
          0,
          now,
        );
        if (outcome?.state === "running") judged += 1;
      }
      const took = (performance.now() - started) / 1000;
      // Ten seconds hold at most 200 such waits, about eight pages per analysis.
      return { figure: `${took.toFixed(1)} s, ${replies} replies`, ok: took < 10 && judged === 24 };
    },
  },
];
