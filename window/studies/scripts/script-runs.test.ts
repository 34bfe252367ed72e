/*
 * Tests when scripts run, where their values are drawn and when their status is sent. The worker
 * and the tool call are mocked, so only the timing and the bookkeeping are real. Time is faked and
 * moves on with each `show`, so the calls within one test build on each other and their order
 * matters.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { candlesOf } from "../../../core/studies/testing.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { newStudyInstance } from "../instance.ts";
import type { ScriptOutput, ScriptRunResult } from "./protocol.ts";
import { reportRun } from "./report-run.ts";
import { runScript } from "./run-script.ts";
import { ScriptRuns } from "./script-runs.ts";
import { type ChartScript, scriptStudyDefinition, scriptStudyView } from "./script-study.ts";

vi.mock("../../base/data/call-tool.ts", () => ({ callTool: vi.fn(async () => ({ ok: true })) }));
// Only runScript is replaced: reportRun still needs the real runErrorText to word a failure.
vi.mock("./run-script.ts", async (original) => ({ ...(await original<object>()), runScript: vi.fn() }));

const script: ChartScript = { id: 1, name: "S", code: "", status: null, created_at: "", updated_at: "1" };
/**
 * The text input is there to be dropped: the script must receive only { n: 3 }.
 */
const study = { ...newStudyInstance(scriptStudyDefinition(script)), inputs: { n: 3, mode: "text" } };
const out: ScriptOutput = {
  ...{ pane: true, inputs: [], levels: [], bg: null, boxes: [], table: null },
  plots: [{ label: "A", kind: "line", color: 0, width: 1, values: [2, 3, 4] }],
  labels: [{ i: 2, v: 4, text: "", color: 0 }],
};
const GOOD: ScriptRunResult = { ok: true, out };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers().clearAllMocks());

function running(result: ScriptRunResult) {
  const run = vi.mocked(runScript).mockResolvedValue(result);
  const runs = new ScriptRuns({ pauseMs: 2000 });
  /** Answers how many runs there have been by then. */
  const show = async (closes: number[], ms = 100) => {
    const bars = candlesOf(closes.map((close) => [close, close, close, close]));
    // The hidden copy must not run; if it did, the counts below would be too high.
    runs.follow({ studies: [study, { ...study, uid: "hidden", hidden: true }], scripts: [script], bars, tf: "H1" });
    await vi.advanceTimersByTimeAsync(ms);
    return run.mock.calls.length;
  };
  return { run, runs, show };
}

test("a moving price runs a script after its pause; a new bar and another symbol at once; no change never", async () => {
  const { run, runs, show } = running(GOOD);
  expect(await show([1, 2])).toBe(1);
  expect(run.mock.calls[0][2]).toEqual({ n: 3 });
  // The first run ends at about 0 ms, so the next is due at 2000. The closes 3 and 4 arrive at 100
  // and 200 and only wait; 5 arrives at 1900, and the timer fires within its 200 ms.
  expect([await show([1, 3]), await show([1, 4], 1700), await show([1, 5], 200)]).toEqual([1, 1, 2]);
  // A third bar runs at once, and so do other prices with as many bars. The same bars again start
  // nothing, however long they stay.
  expect([await show([1, 5, 6]), await show([70, 75, 76]), await show([70, 75, 76], 9000)]).toEqual([3, 4, 4]);
  // The pause is long over at 77, which runs at once. 78 leaves a timer waiting, which stop() must
  // clear.
  expect([await show([70, 75, 77]), await show([70, 75, 78])]).toEqual([5, 5]);
  runs.stop();
  await vi.advanceTimersByTimeAsync(9000);
  expect(run).toHaveBeenCalledTimes(5);
});

test("one that failed is tried again on the next bar, or after a longer pause", async () => {
  const { run, runs, show } = running({ ok: false, error: "no" });
  expect([await show([1, 2]), await show([1, 3], 9000), await show([1, 3, 4])]).toEqual([1, 1, 2]);
  run.mockResolvedValue(GOOD);
  // The second failure came at about 9100 ms, so its rest of 60,000 ends near 69,100: after the
  // first step, which reaches 59,200, and within the second, which reaches 71,200. The close
  // hasn't moved, yet a failure is retried; once it succeeds, the same close starts no more runs.
  expect([await show([1, 3, 4], 50_000), await show([1, 3, 4], 12_000), await show([1, 3, 4], 90_000)]).toEqual([
    2, 3, 3,
  ]);
  expect(runs.results.get().get(study.uid)?.result.ok).toBe(true);
});

test("a run's values stay on their own bars, and never show on another symbol's", () => {
  const bars = candlesOf([1, 2, 3, 4, 5]);
  const on = (shown: typeof bars) => {
    const { plots, extra } = scriptStudyView(study, script, { result: GOOD, bars: bars.slice(1, 4) }, shown, 5);
    return [plots[0]?.values, extra?.labels?.[0].i];
  };
  // The run saw bars 2 to 4, which begin at index 1 here: the first value is null, and the label
  // moves from 2 to 3. With the bars from 3 on, the value 2 falls away and the label moves to 1.
  expect(on(bars)).toEqual([[null, 2, 3, 4], 3]);
  expect(on(bars.slice(2))).toEqual([[3, 4], 1]);
  expect(on(candlesOf([71, 72, 73, 74]))).toEqual([undefined, undefined]);
});

// Four reports make three calls: the second repeats the status of the same version. The third has
// the same status but a new updated_at, so it is compared with the script's stored null and sent.
test("a status is written when it changes, and again for new code", () => {
  reportRun(script, GOOD);
  reportRun(script, GOOD);
  reportRun({ ...script, updated_at: "2" }, GOOD);
  reportRun({ ...script, updated_at: "2" }, { ok: false, error: "no", line: 3 });
  expect(vi.mocked(callTool).mock.calls.map(([, args]) => args)).toEqual(
    ["ok", "ok", "Baris 3: no"].map((status) => ({ id: 1, status })),
  );
});
