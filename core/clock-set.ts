import { errorText } from "../shared/error-text.ts";
import { cancelsUnheard } from "./automation/ea-told.ts";
import { showNote } from "./automation/outcome.ts";
import type { AutomationRow } from "./automation/records.ts";
import { taskSchedule } from "./automation/schedule.ts";
import type { Runtime } from "./runtime.ts";
import { clockSteps } from "./steady-clock.ts";
import { clockSet } from "./team/moves/clock-set.ts";
import { ct } from "./text/ct.ts";

const MINUTE_MS = 60_000;
/** One that was missed must not seem to be still to come. */
const TASKS_TO_COME = ["pending", "paused", "missed"];

interface Followed {
  /** How many steps of the clock have been looked at. */
  steps: number;
  /** The program's start, by the clock as it is now. Nobody knows whether the clock was right before. */
  since: number;
  /** What was made before that, and doesn't move. Its user was told. */
  unsure: Set<number>;
}

const followed = new WeakMap<Runtime, Followed>();

/**
 * Call it before a look at what is due. What begins or ends some minutes after it was made is kept as a time of day. A clock
 * that is set would put it off or bring it forward, so its time moves with the clock. One that somebody has named stays.
 */
export function followClock(rt: Runtime): void {
  const steps = clockSteps();
  const known = followed.get(rt) ?? begin(rt, steps.length);
  for (const by of steps.slice(known.steps)) {
    known.steps += 1;
    // What was made in the time to come was made by a clock that was ahead.
    const from = Math.min(known.since, Date.now());
    const older = moveTimes(rt, by, from, known.unsure);
    known.since = from + by;
    if (Math.abs(by) >= MINUTE_MS) tellUnsure(rt, older, known.unsure);
  }
}

function begin(rt: Runtime, steps: number): Followed {
  const known: Followed = { steps, since: rt.startedAt, unsure: new Set() };
  followed.set(rt, known);
  // The clock was set back while the program was closed. Nobody knows when these were made, but it wasn't later than now.
  const early = timed(rt).filter((row) => Date.parse(madeAt(row)) > rt.startedAt + MINUTE_MS);
  tellUnsure(rt, early, known.unsure);
  for (const row of early) rt.automations.moveTimes(row.id, rt.startedAt - Date.parse(madeAt(row)));
  return known;
}

/** Moves the times of what was made `from` then on, by the clock as it was before it was set. Answers what is older. */
function moveTimes(rt: Runtime, by: number, from: number, unsure: ReadonlySet<number>): AutomationRow[] {
  const { accounts, automations, plans, team, watches, log } = rt;
  log(`the computer's clock was set by ${Math.round(by / 1000)} s: what was to last or to wait for some minutes moves`);
  const attempt = (move: () => void) => {
    try {
      move();
    } catch (error) {
      log("a time could not be moved with the computer's clock:", errorText(error));
    }
  };
  const rows = timed(rt);
  const isOlder = (row: AutomationRow) => unsure.has(row.id) || Date.parse(madeAt(row)) < from;
  for (const row of rows) if (!isOlder(row)) attempt(() => automations.moveTimes(row.id, by));
  attempt(() => plans.moveTimes(by, from));
  attempt(() => watches.findings.moveTimes(by, from));
  for (const { id, account } of team.running()) {
    if (accounts.has(account)) attempt(() => rt.withAccount(account, () => team.move(id, clockSet(by, from))));
  }
  return rows.filter(isOlder);
}

function tellUnsure(rt: Runtime, rows: readonly AutomationRow[], unsure: Set<number>): void {
  const news = rows.filter(({ id, kind, status }) => kind !== "highlight" && status === "pending" && !unsure.has(id));
  if (news.length === 0) return;
  for (const { id } of news) unsure.add(id);
  const list = news.map(({ id }) => `#${id}`).join(", ");
  showNote(
    rt,
    ct("Jam komputer diubah"),
    ct(
      "Ini dipasang sebelum ZUV dibuka, dan mungkin berakhir atau berjalan terlalu cepat atau terlambat. Periksa di Otomasi: {list}",
      { list },
    ),
  );
}

/** What is to begin or to end some minutes after it was made. */
const timed = (rt: Runtime): AutomationRow[] => [
  ...rt.automations.list("conditional", { status: "pending" }),
  ...cancelsUnheard(rt),
  ...TASKS_TO_COME.flatMap((status) => rt.automations.list("task", { status })).filter(
    (task) => task.data.forced || taskSchedule(task) === undefined,
  ),
  ...rt.automations.list("highlight"),
];

/** A run that was asked for at once is due since then. */
const madeAt = (row: AutomationRow): string => (row.kind === "task" && row.data.forced ? row.due_at : row.created_at);
