/*
 * Pins down which job the pill shows, what it says of it, and how a job and its source are named.
 * Jobs are built from one running template with a fixed time, so each case states just what
 * differs. The expected texts are the Indonesian ones, so a change of wording in `runs.ts` shows
 * up here.
 */
import { expect, test } from "vitest";
import type { AiRun } from "../../shared/ai-activity.ts";
import { newestFailure, phaseMark, pillText, runTitle, runToShow, sourceName } from "./runs.ts";

const NOW = 1_000_000;
/**
 * Running in phase 2 with the first two phases seen; `more` comes last and so overrides any of it.
 */
const job = (id: number, more: Partial<AiRun> = {}): AiRun => ({
  id,
  source: "chat",
  title: "",
  started: NOW - 300_000,
  updated: NOW,
  phase: 2,
  seen: [true, true, false, false, false],
  state: "running",
  result: "",
  steps: [],
  ...more,
});
/**
 * `ago` is in milliseconds before `NOW`.
 */
const ended = (id: number, state: AiRun["state"], ago: number) => job(id, { state, ended: NOW - ago });

// Each row holds a name, the jobs with the newest first, and the id expected on the pill. The ages
// lie just inside or outside the limits: 59 and 61 seconds around the minute for "ok", 21 seconds
// just past the 20 for "done".
test.each([
  ["nothing yet", [], undefined],
  ["the newer of two running jobs", [job(3), job(2)], 3],
  [
    "of two running jobs the one whose order is the latest",
    [job(3), job(2, { steps: [{ at: NOW, tool: "quick_order", phase: 4, ok: true, what: "", more: "" }] })],
    2,
  ],
  ["a running job, though a newer one ended", [ended(3, "failed", 0), job(2)], 2],
  ["done well, for a minute", [ended(3, "ok", 59_000)], 3],
  ["then no more", [ended(3, "ok", 61_000)], undefined],
  ["nothing special, for 20 seconds", [ended(3, "done", 21_000)], undefined],
  ["a failure, until it was seen", [ended(3, "failed", 9_000_000)], 3],
  ["a failure that was seen", [ended(2, "failed", 0)], undefined],
  ["an order that nobody knows of, also behind a newer job", [ended(4, "ok", 0), ended(3, "unknown", 9_000_000)], 3],
  ["such an order, also while another job runs", [job(4), ended(3, "unknown", 0)], 3],
  ["a job that waits for the user", [job(4, { waiting: true }), ended(3, "unknown", 0)], 4],
  ["such an order that was seen", [ended(2, "unknown", 0)], undefined],
  ["only the newest job counts", [ended(4, "ok", 61_000), ended(3, "failed", 0)], undefined],
])("%s", (_name, runs, id) => {
  // The last seen failure is 2, so a failed or unknown job with id 3 is still news and one with id
  // 2 isn't.
  expect(runToShow(runs, NOW, 2)?.id).toBe(id);
});

test("what the pill says", () => {
  const step = { at: NOW, tool: "get_candles", phase: 1, ok: true, what: "Membaca candle", more: "" } as const;
  const waiting = job(1, { waiting: true });
  const failed = job(1, { state: "failed", result: "Ditolak: lot terlalu besar" });
  // Has both a step and a result, to show that the result goes first while a job runs.
  const ordered = job(1, { steps: [step], result: "Order terkirim" });
  const said = [
    undefined,
    waiting,
    job(1),
    job(1, { steps: [step] }),
    ordered,
    failed,
    job(1, { state: "ok", result: "Siap" }),
  ];
  expect(pillText(ordered, "Ibu")[0]).toBe("AI (Ibu): Order terkirim");
  // Called through an arrow function, as a bare `map(pillText)` would pass the index as `whose`.
  expect(said.map((run) => pillText(run))).toEqual([
    ["AI siap", "AI siap"],
    ["AI menunggu jawaban Anda", "AI bertanya"],
    ["AI bekerja", "AI: Analisa"],
    ["Membaca candle", "AI: Analisa"],
    ["AI: Order terkirim", "AI: Analisa"],
    ["AI: Ditolak: lot terlalu besar", "AI: ditolak"],
    ["AI: Siap", "AI: selesai"],
  ]);
  // Phase 2 was seen as well, but the failure takes precedence in the phase where the job stopped.
  expect(([1, 2, 3] as const).map((phase) => phaseMark(failed, phase))).toEqual(["seen", "failed", undefined]);
  // The running job 5 is newer but no failure, so the search goes on to 1.
  expect(newestFailure([job(5), failed])).toBe(1);
});

test("whose job it is", () => {
  const team = job(1, { source: "team:challenger:12" });
  expect([runTitle(team), sourceName(team.source)]).toEqual(["Penentang, peluang #12", "Tim Trading AI"]);
  expect(runTitle(job(1, { source: "team:scout:3" }))).toBe("scout, peluang #3");
  expect(runTitle(job(1, { title: "Cek XAUUSD" }))).toBe("Cek XAUUSD");
  // Without a title of its own the job is named by its starting time, which the pattern leaves
  // open.
  expect(runTitle(job(1, { source: "mcp", client: "manager" }))).toMatch(/^AI “manager”: Pekerjaan AI/);
  const names = ["terminal", "watch:2", "chat", "mcp"].map(sourceName);
  expect(names).toEqual(["AI di Terminal", "Pantau", "AI Chat", "AI dari aplikasi lain"]);
});
