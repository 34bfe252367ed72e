/*
 * Runs a user's script in a fresh worker and turns the outcome into a ScriptRunResult. Code with
 * an import is refused before a thread starts. Otherwise the code, candles and inputs are posted
 * to the worker, and what comes first settles the run: a result message, an uncaught error, the
 * start limit or the run limit. Then the timer is cleared and the worker terminated.
 */
import type { Candle } from "../../../core/studies/records.ts";
import { errorText } from "../../../shared/error-text.ts";
import { t } from "../../../shared/i18n/t.ts";
import { secondsOfTime } from "../../base/chart/candle-time.ts";
import {
  LINES_BEFORE,
  RUNNING,
  SCRIPT_LIMITS,
  type ScriptFailure,
  type ScriptRunRequest,
  type ScriptRunResult,
} from "./protocol.ts";
import { readResult } from "./read-result.ts";

const RUN_LIMIT_MS = 1000;
/** A busy computer is slow to start a thread; that is not the script's time. */
const START_LIMIT_MS = 15_000;

/** `import` as a word of its own. After one point it names a property; after three it is spread, and would load. */
const IMPORT = /(?<![\w$])(?<!(?<!\.\.)\.)import(?![\w$])/;

const failure = (error: string, line?: number): ScriptFailure => ({ ok: false, error, line });
const notStarted = (error: string) => failure(t("Script tidak bisa dijalankan: {error}", { error }));

export const runErrorText = ({ error, line }: ScriptFailure): string =>
  line === undefined ? error : t("Baris {line}: {error}", { line, error });

const requestOf = (code: string, candles: readonly Candle[], inputs: Record<string, number>): ScriptRunRequest => ({
  code,
  inputs,
  texts: {
    values: t("{what}: butuh array nilai, satu per candle"),
    plots: t("paling banyak {n} plot per script", { n: SCRIPT_LIMITS.plots }),
    bg: t("bg: butuh array nomor warna (0 sampai 4) atau null, satu per candle"),
    table: t("table: butuh array baris, tiap baris array teks"),
  },
  open: candles.map((candle) => candle.open),
  high: candles.map((candle) => candle.high),
  low: candles.map((candle) => candle.low),
  close: candles.map((candle) => candle.close),
  volume: candles.map((candle) => candle.tick_volume),
  time: candles.map((candle) => secondsOfTime(candle.time)),
});

/**
 * The engine counts the LINES_BEFORE lines too, so they are taken off: lineno 7 becomes 5, or 4 if
 * the script has only 4 lines. An error from a file that isn't a blob gets no line, as its number
 * wouldn't point into the user's code.
 */
function syntaxError({ message, lineno, filename }: ErrorEvent, lines: number): ScriptFailure {
  const text = (message ?? "").replace(/^Uncaught /, "").replace(/Failed to execute 'importScripts' on '\w+': /, "");
  // A bracket left open is noticed only after the script's last line.
  const line =
    filename?.startsWith("blob:") && lineno > LINES_BEFORE ? Math.min(lines, lineno - LINES_BEFORE) : undefined;
  return failure(text.slice(0, SCRIPT_LIMITS.error) || t("Galat di script"), line);
}

/** The one way to run a script: in a thread of its own, which ends with the run. Never rejects. */
export async function runScript(
  code: string,
  candles: readonly Candle[],
  inputs: Record<string, number>,
  limitMs = RUN_LIMIT_MS,
): Promise<ScriptRunResult> {
  // Breaks where JavaScript itself ends a line, with \r\n counted once, so that these numbers
  // agree with the engine's.
  const lines = code.split(/\r\n|[\n\r\u2028\u2029]/);
  // This looks at plain text, so the word is refused in a comment or a string too.
  const importAt = lines.findIndex((line) => IMPORT.test(line));
  if (importAt >= 0) {
    return failure(t("import tidak tersedia di script. Pakai data dan fungsi yang sudah disediakan."), importAt + 1);
  }

  let worker: Worker;
  try {
    worker = new Worker(new URL("./worker/script.sealed.ts", import.meta.url));
  } catch (error) {
    return notStarted(errorText(error));
  }

  let timer: ReturnType<typeof setTimeout> | undefined;
  // Only the first call of `end` counts; a later message, error or timeout can't change the
  // result.
  const result = await new Promise<ScriptRunResult>((end) => {
    let running = false;
    timer = setTimeout(end, START_LIMIT_MS, notStarted(t("komputer terlalu sibuk")));
    worker.onmessage = ({ data }) => {
      // RUNNING has its meaning only as the first message, where it swaps the start limit for the
      // run limit. Anything else, a second RUNNING included, is read as the result and ends the
      // run.
      if (running || data !== RUNNING) {
        end(readResult(data, candles.length) ?? failure(t("Script mengirim hasil yang tidak dikenal.")));
        return;
      }
      running = true;
      clearTimeout(timer);
      const tooLong = t(
        "Script berjalan lebih dari {s} detik lalu dihentikan. Periksa perulangan yang tidak selesai.",
        { s: limitMs / 1000 },
      );
      timer = setTimeout(end, limitMs, failure(tooLong));
    };
    worker.onerror = (event) => {
      // The error becomes the run's result, so it needn't be reported as uncaught in the window as
      // well.
      event.preventDefault();
      end(syntaxError(event, lines.length));
    };
    worker.postMessage(requestOf(code, candles, inputs));
  });
  clearTimeout(timer);
  // Ends even a script caught in an endless loop, which would never get round to reading a
  // message.
  worker.terminate();
  return result;
}
