/*
 * Answers the automation tools with made-up tasks, conditional orders and one saved routine. task
 * and conditional fill in a complete record, and the fields passed in are spread last, so each
 * call names only what differs. The lists go through some, which empties them unless the scene is
 * "auto". Task 2 and ROUTINE describe the same schedule from two sides, so their name, task id and
 * paused state have to agree.
 */
import type { Conditional, Task } from "../../automation/texts.ts";
import type { RoutineView } from "../../routines/saved.ts";
import { scene, type ToolAnswers } from "../fake-api.ts";
import { status } from "./frame.ts";

/**
 * Negative hours give a time in the past: inHours(-3) is three hours ago.
 */
const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();

const task = (id: number, prompt: string, fields: Partial<Task>): Task => ({
  ...{ id, prompt, status: "pending", repeat: "weekdays", at_wib: null, team: undefined, routine: undefined },
  ...{ next_run: inHours(14), runs: 0, last_run: null, last_result: null, created_by: "terminal" },
  account: status.activeAccount,
  schedule: { kind: "repeat", tz: "Asia/Jakarta", days: [1, 2, 3, 4, 5], times: ["08:00"] },
  ...fields,
});

/**
 * By default the order was made three hours ago and expires in two, so it is still open. The
 * outcome fields are present but undefined until a caller sets them.
 */
const conditional = (id: number, fields: Partial<Conditional>): Conditional => ({
  ...{ id, status: "pending", runs_in: "mt5", symbol: "XAUUSD", created_by: "terminal", created_at: inHours(-3) },
  ...{ expires_at: inHours(2), note: undefined, error: undefined, fate: undefined, result: undefined },
  ...{ triggered_at: undefined, filled_at: undefined, ended_at: undefined },
  condition: { type: "close_above", level: 2400, timeframe: "H1" },
  order: { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.04, sl: 2388.5, tp: 2430, comment: "" },
  ...fields,
});

/**
 * Shared by task 2 and the routine. "as const" keeps kind as the literal "session", which the
 * schedule types need to tell their forms apart.
 */
const LONDON = { kind: "session", tz: "Asia/Jakarta", session: "london", offset_min: -15 } as const;

/**
 * Built once at load, so its times stay put, while the tasks get fresh ones at each call. Its
 * schedule.task is the id of the paused task below, and next is null just as that task's next_run
 * is.
 */
const ROUTINE: RoutineView = {
  ...{
    name: "Persiapan London",
    rules: "BUY hanya di atas EMA 200.",
    pinned: true,
    created_by: "user",
    updated_by: "user",
  },
  ...{ updated_at: inHours(-90), last_run: inHours(-20) },
  steps: [
    { n: 1, text: "", do: "chart", symbol: "XAUUSD", timeframe: "H4" },
    { n: 2, text: "", do: "indicator", type: "macd" },
    { n: 3, text: "", do: "screen", screen: "pasar", tab: "berita" },
    { n: 4, text: "", do: "workspace", name: "Emas" },
    { n: 5, text: "", do: "ask_ai", prompt: "Buat briefing sesi London." },
  ],
  schedule: {
    account: null,
    at_wib: null,
    repeat: "daily",
    schedule: LONDON,
    paused: true,
    next: null,
    task: 2,
    runs: 0,
  },
};

/** "auto": there are some. */
const some = <Row>(...rows: Row[]) => (scene("auto") ? rows : []);

export const tools: ToolAnswers = {
  list_automations: () => ({
    mode: "LIVE",
    scheduled_tasks: some(
      task(4, "Lihat emas dan beri saya briefing singkat", { runs: 12, last_result: "sent to the terminal AI" }),
      task(3, "Tim: EURUSD, cari peluang", {
        team: { symbol: "EURUSD", request: "cari peluang", mode: "advisor" },
        schedule: { kind: "candle", timeframe: "H4", end: { count: 10 }, skip: { closed: true } },
        last_result: "skipped: the market is closed",
      }),
      task(2, "", { routine: ROUTINE.name, status: "paused", next_run: null, schedule: LONDON }),
    ),
    conditional_orders: some(
      conditional(7, {}),
      conditional(6, { status: "dry_run" }),
      conditional(5, { status: "failed", fate: "unknown", error: "the EA did not answer" }),
    ),
    armed: [],
  }),
  get_trade_plans: () => ({ count: 0, plans: [] }),
  list_routines: () => ({ routines: some(ROUTINE), max: 50 }),
};
