import type { Candle } from "../../../core/studies/records.ts";
import { store } from "../../base/state/store.ts";
import { seriesShapeKey } from "../../candles/throttle.ts";
import type { StudyInstance } from "../instance.ts";
import { unlessItCrashed } from "./crash-guard.ts";
import type { ScriptRunResult } from "./protocol.ts";
import { runScript } from "./run-script.ts";
import { type ChartScript, type ScriptRun, scriptOf } from "./script-study.ts";

/** A failed script rests so long: the computer may have been busy, but an endless loop costs a second each time. */
const FAILED_PAUSE_MS = 60_000;

export interface ScriptRunsOptions {
  /** While only the forming bar moves, a script rests this long between two runs. */
  pauseMs: number;
  onRun?(script: ChartScript, result: ScriptRunResult): void;
}

interface Chart {
  studies: readonly StudyInstance[];
  scripts: readonly ChartScript[] | undefined;
  bars: readonly Candle[];
  tf: string;
}

/** The last run that began for one placed script. */
interface Turn {
  /** All that it ran on but the forming bar's price. */
  key: string;
  close: number;
  /** None while it runs. */
  endedAt?: number;
  timer?: ReturnType<typeof setTimeout>;
}

/** A script takes only numbers as its inputs. */
export const numbersOf = ({ inputs }: Pick<StudyInstance, "inputs">): Record<string, number> =>
  Object.fromEntries(
    Object.entries(inputs).flatMap(([label, value]) => (typeof value === "number" ? [[label, value]] : [])),
  );

/** Runs the scripts of one chart whenever what they see has changed, never two at a time for one study. */
export class ScriptRuns {
  /** By the study's uid. */
  readonly results = store<ReadonlyMap<string, ScriptRun>>(new Map());
  readonly #turns = new Map<string, Turn>();
  readonly #options: ScriptRunsOptions;
  #chart: Chart | undefined;

  constructor(options: ScriptRunsOptions) {
    this.#options = options;
  }

  follow(chart: Chart): void {
    this.#chart = chart;
    this.#look();
  }

  /** Runs that are under way end unheard. */
  stop(): void {
    this.#chart = undefined;
    for (const { timer } of this.#turns.values()) clearTimeout(timer);
    this.#turns.clear();
  }

  #look(): void {
    if (!this.#chart || this.#chart.bars.length === 0) return;
    const { studies, scripts, bars, tf } = this.#chart;
    const { close } = bars[bars.length - 1];
    for (const study of studies) {
      const script = study.hidden ? undefined : scriptOf(study.type, scripts);
      if (!script) continue;
      // Another symbol has the same times; its oldest bar tells it apart.
      const key = JSON.stringify([
        script.code,
        script.updated_at,
        study.inputs,
        tf,
        seriesShapeKey(bars),
        bars[0].open,
      ]);
      if (this.#due(study.uid, key, close)) void this.#run(study, script, bars, { key, close });
    }
  }

  #due(uid: string, key: string, close: number): boolean {
    const last = this.#turns.get(uid);
    if (!last) return true;
    if (last.endedAt === undefined) return false;
    if (last.key !== key) return true;
    const ranWell = this.results.get().get(uid)?.result.ok;
    if (ranWell && last.close === close) return false;
    const wait = last.endedAt + (ranWell ? this.#options.pauseMs : FAILED_PAUSE_MS) - performance.now();
    if (wait <= 0) return true;
    clearTimeout(last.timer);
    last.timer = setTimeout(() => this.#look(), Math.ceil(wait));
    return false;
  }

  async #run(study: StudyInstance, script: ChartScript, bars: readonly Candle[], turn: Turn): Promise<void> {
    clearTimeout(this.#turns.get(study.uid)?.timer);
    this.#turns.set(study.uid, turn);
    const result = await unlessItCrashed(script, () => runScript(script.code, bars, numbersOf(study)));
    if (this.#turns.get(study.uid) !== turn) return;
    turn.endedAt = performance.now();
    this.#options.onRun?.(script, result);
    this.results.update((results) => new Map(results).set(study.uid, { result, bars }));
    this.#look();
  }
}
