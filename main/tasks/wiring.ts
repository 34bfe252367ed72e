/*
 * Ties the task runner to the running app and gives it a steady beat. Startup waits for the
 * shell's "listening" event and then for the window; only after both is the single `TaskRunner`
 * built and the timer set. From then on each look follows the clock and calls the runner's `run`.
 * What the runner needs of the app is handed to it as hooks, which lead to the terminal, the AI
 * sessions, the tools and the runtime's stores.
 */
import { tellLeftOut, tellTaskCut } from "../../core/automation/outcome.ts";
import type { ScheduledTask } from "../../core/automation/records.ts";
import { serverOffsetMin } from "../../core/automation/schedule.ts";
import { asProgram, begin, callerNamed, going, PROGRAM } from "../../core/call/call.ts";
import { followClock } from "../../core/clock-set.ts";
import { uiSourceOf } from "../../shared/settings.ts";
import type { Program } from "../program.ts";
import type { TerminalHost } from "../terminal/host.ts";
import { lackOf } from "./lacks.ts";
import { TaskRunner } from "./runner.ts";
import { teamTaskHooks } from "./team-hooks.ts";

/**
 * Milliseconds between two looks, unless the `taskMs` switch sets another figure. A switch that is
 * absent, 0 or no number falls back to this one.
 */
const LOOK_MS = 2000;

/**
 * Runs the scheduled tasks once experts can connect and the window is there: a routine that was missed may work in it,
 * and runs only once.
 */
export function startTasks(shell: Program, terminal: TerminalHost): void {
  shell.once("listening", async () => {
    await shell.shown;
    const tasks = makeRunner(shell, terminal);
    const look = () => {
      try {
        // The timer is not cleared on quitting, so this check is what keeps a late look from
        // starting a task during shutdown.
        if (shell.quit.begun) return;
        // Comes before `run` and in the same `try`: if it throws, this look runs no tasks, the
        // error is logged, and the next look tries again.
        asProgram(() => followClock(shell.services.runtime!));
        tasks.run();
      } catch (error) {
        shell.log("tasks:", (error as Error).message);
      }
    };
    // `unref` lets the process end although the timer is still set.
    setInterval(look, Number(shell.switches.taskMs) || LOOK_MS).unref();
  });
}

function makeRunner({ services, started, ai, push, showNote, log }: Program, terminal: TerminalHost): TaskRunner {
  const rt = services.runtime!;
  const tools = services.tools!;
  // Whether all services have started. Before that it isn't known which one an AI works with.
  let ready = false;
  void started.then(() => {
    ready = true;
  });
  // Gives undefined both for a task that comes from no routine and for one whose routine is no
  // longer in the store, so the two hooks that use it fall back to an empty object.
  const routineOf = ({ from_routine: name }: ScheduledTask) => (name === undefined ? undefined : rt.routines.get(name));
  return new TaskRunner({
    store: rt.automations,
    now: Date.now,
    paused: () => rt.aiPause() !== undefined,
    send: (text) => terminal.sendToAgent(text),
    // Answers with a word or a session id: "wait" until all services have started, "none" when the
    // launch threw, otherwise the terminal's own string as it came, or the id of the launched
    // session.
    launch(text) {
      if (!ready) return "wait";
      try {
        const launched = terminal.launch(text);
        return typeof launched === "string" ? launched : launched.id;
      } catch (error) {
        log("tasks: could not start an AI:", (error as Error).message);
        return "none";
      }
    },
    sent(task, session) {
      ai.scheduled(task, session);
      push("onNavigate", "pasar", "unasked");
    },
    cut: (task) => tellTaskCut(rt, task),
    leftOut: (task, earlier, due) => tellLeftOut(rt, task, earlier, due),
    stillToCome: ({ id, account }) => account && rt.events.dropAhead(id, account),
    workIn: (task, session) => ai.taskWork(task, session, terminal.hasAi(session)),
    // Without an account or a last run the audit isn't asked and the count is 0.
    ordersOf: ({ account, data }) =>
      account && data.last_run ? rt.audit.openedFor("terminal", account, data.last_run) : 0,
    accountName: (account) => (rt.accounts.has(account) ? rt.book.nameOf(account) : undefined),
    // Names are looked for in the prompt, the words and the routine's rules together; a missing
    // one just leaves an empty line. The routine's `updated_at` takes precedence over the task's
    // `created_at`: for a task made at 100 whose routine changed at 250, 250 is passed on.
    namesMeant({ created_at, data }) {
      const { updated_at = created_at, rules } = routineOf(data) ?? {};
      return rt.book.namesMeant([data.prompt, data.words, rules].join("\n"), updated_at);
    },
    // Empty rules count as none. `byUser` is true only if `rules_by` is exactly "user"; a missing
    // value gives false.
    rulesOf({ data }) {
      const { rules, rules_by } = routineOf(data) ?? {};
      return rules ? { rules, byUser: rules_by === "user" } : undefined;
    },
    noteName: (account) => rt.book.noteName(account),
    lacks: (row) => lackOf(rt, row),
    // An AI that made a routine's task plays it within its own limits; everybody else's is the program's work.
    play: (account, name, maker, revoked, client) =>
      begin(
        uiSourceOf(maker) ? callerNamed(maker, client) : PROGRAM,
        () => going({ revoked }, () => tools.call("run_routine", { name, account: account ?? undefined })),
        { arranged: true },
      ),
    team: teamTaskHooks(rt, tools),
    serverOffsetMin: async (account) => serverOffsetMin(rt.resolve(account ?? undefined).broker),
    note: showNote,
    log,
  });
}
