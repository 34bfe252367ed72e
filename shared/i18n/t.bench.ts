import { TABLES } from "./en/index.ts";
import { setLang, t } from "./t.ts";

const CALLS = 1_000_000;

function timed(call: (i: number) => string): number {
  setLang("en");
  let length = 0;
  const started = performance.now();
  for (let i = 0; i < CALLS; i++) length += call(i).length;
  const took = performance.now() - started;
  if (length === 0) throw new Error("Nothing was translated");
  return took;
}

const within = (took: number, bound: number) => ({ figure: `${took.toFixed(0)} ms`, ok: took < bound });

export const benches = [
  {
    what: "A million texts translated",
    bound: "under 100 ms",
    run: () =>
      within(
        timed((i) => t(i % 2 ? "Simpan" : "Tutup posisi")),
        100,
      ),
  },
  {
    what: "A million texts translated and filled with two values",
    bound: "under 600 ms",
    run: () =>
      within(
        timed((i) => t("{n} dari {max}", { n: i, max: CALLS })),
        600,
      ),
  },
  {
    what: "The tables in the window's bundle",
    bound: "under 700 kB",
    run: () => {
      const bytes = new TextEncoder().encode(JSON.stringify(TABLES)).length;
      return { figure: `${Math.round(bytes / 1000)} kB`, ok: bytes < 700_000 };
    },
  },
];
