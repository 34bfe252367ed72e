import { maySendUnheard } from "../../core/automation/ea-told.ts";
import { tellTaskRefused } from "../../core/automation/outcome.ts";
import type { AutomationOf } from "../../core/automation/records.ts";
import { sourceOf, type Thread } from "../../core/call/call.ts";
import type { RuntimeHooks } from "../../core/runtime.ts";
import { awakeNow } from "../../core/steady-clock.ts";
import { noteBeginning } from "../../core/tools/account-aware.ts";
import { noteBegun, noteRefused } from "../../core/tools/agent/started.ts";
import { taskHeld } from "../../core/tools/work-left.ts";
import type { AiRun } from "../../shared/ai-activity.ts";
import { t } from "../../shared/i18n/t.ts";
import type { SlipOffer } from "../../shared/orders.ts";
import { uiSourceOf } from "../../shared/settings.ts";
import type { Note } from "../../shim/endpoint.ts";
import type { CallReport, TerminalTasks } from "../mcp/client-session.ts";
import { paced } from "../paced.ts";
import { printPage } from "../page/print.ts";
import { pinBeforeAi } from "../pin/before-ai.ts";
import { applySettings, settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { taskNote, workOf } from "../tasks/note.ts";
import { type AiActions, createAiActions } from "./actions.ts";
import { AiActivity, type AiCallRecord, becameIn } from "./activity.ts";
import { makeAskUser, undoneWords } from "./ask-user.ts";
import { askedArgs, beforeTool } from "./before-tool.ts";
import { RefusedWork } from "./refused-work.ts";
import { ScheduledWork } from "./scheduled-work.ts";
import { type AsksOfThread, TerminalAsks } from "./terminal-asks.ts";
import { UiSteps } from "./ui-steps.ts";

const QUIET_JOBS_MS = 2000;
const PUSH_MS = 120;

export interface AiGovernance extends Pick<AiActions, "appPort" | "followTools" | "followSettings"> {
  beforeTool: RuntimeHooks["beforeTool"];
  notDone: RuntimeHooks["notDone"];
  askedOver: RuntimeHooks["askedOver"];
  /** The jobs of all AIs, newest first. */
  activity: () => AiRun[];
  /** Told of every finished tool call of any AI. */
  called: (call: Omit<AiCallRecord, "at"> & Pick<CallReport, "task">) => void;
  /** A slip asks the user for what an AI has prepared. */
  offered: (offer: SlipOffer) => void;
  /** An AI has looked for all its orders whose answers were lost. */
  looked: (ai: Pick<AiCallRecord, "source" | "client">) => void;
  /** An AI program in the terminal tells how its turn goes. */
  noted: (source: string, note: Note, session: number) => void;
  /** The work of a desk's session is over. */
  ended: (source: string) => void;
  /** The AI in this session of the terminal was given this scheduled task's prompt. */
  scheduled: (task: AutomationOf<"task">, session: number) => void;
  /** Whether an AI in the terminal may still be at work for this scheduled task. */
  worksOnTask: (task: number) => boolean;
  /** The session of the terminal in which an AI was last given this task. */
  sessionOfTask: (task: number) => number | undefined;
  /** See the same hook of the runtime. */
  stopTask: (task: number, asks: boolean) => void;
  /** Whether the AI of these stopped tasks goes on all the same, as their user answers. Tells whether it had given up by then. */
  answerStop: (tasks: readonly number[], goesOn: boolean) => boolean;
  /** How a scheduled task's work stands in this session of the terminal; `hasAi`: an AI program still runs there. */
  taskWork: (task: number, session: number, hasAi: boolean) => ReturnType<ScheduledWork["stateIn"]>;
  /** The AI in this session of the terminal calls a tool. NaN: one that may run in any of them. */
  terminalCalls: (session: number) => void;
  /** The scheduled tasks that AIs work for, by the sessions of the terminal. */
  scheduledTasks: TerminalTasks;
  /** The user types in this session of the terminal, or closes it. */
  typed: (session: number) => void;
  /** The user asks for something in this session of the terminal, `inWords` unless they only press Enter. */
  asked: (session: number, inWords?: boolean) => void;
  /** For the thread of an AI in this session of the terminal. */
  terminalAsks: (session: number) => AsksOfThread;
  /** An AI client has joined. */
  begun: (thread: Thread) => void;
  /** The user lets this AI (`lastingName`) go on after a limit of steps. */
  resume: (ai: string) => void;
  undo: AiActions["undoAi"];
  undoOffers: AiActions["undoOffers"];
  settle: AiActions["settleAi"];
  /** The user stops this AI (`lastingName`). */
  stop: (ai: string) => void;
}

/** Joins to the program all that governs, notes and puts back the work of AIs. */
export function governAi(shell: Shell): AiGovernance {
  const { app, window, asking, push, showNote, log, version, switches } = shell;
  const { userData } = app;
  const runtime = () => shell.services.runtime;
  const settings = () => settingsOf(shell);
  const now = Date.now;

  const activity = new AiActivity(
    (account) => runtime()?.book.noteName(account),
    (token) => becameIn(runtime()!, token),
    (id) => runtime()?.automations.get(id),
    (row) => maySendUnheard(runtime()!, row),
  );
  const show = paced(PUSH_MS, () => push("onAiActivity", activity.list()));
  const showIf = (changed: boolean) => {
    if (changed) show();
  };
  const look = () => {
    showIf(activity.tick(now()));
    tellRefused();
  };
  setInterval(look, Number(switches.taskMs) || QUIET_JOBS_MS).unref();

  let scheduledAt = 0;
  const scheduledWork = new ScheduledWork();
  const refusedWork = new RefusedWork();
  const tellTask = (task: number, route: string, body: (row: AutomationOf<"task">) => string) => {
    const row = runtime()?.automations.get(task);
    if (row?.kind === "task") showNote(taskNote(row, runtime()!.book.noteName(row.account), body(row), route));
  };
  /** Its user may be away, and what was to be closed is still open. */
  const tellRefused = () => {
    const rt = runtime();
    if (!rt) return;
    for (const task of refusedWork.look((token) => becameIn(rt, token))) noteRefused(rt, task, refusedWork.of(task));
    const isAtWork = (task: number) => scheduledWork.isFor(task, awakeNow());
    for (const { task, refused } of refusedWork.untold(isAtWork, awakeNow())) {
      noteRefused(rt, task, refusedWork.of(task));
      tellTask(task, "otomasi", () => t("Ada yang belum terlaksana: {list}", { list: refused }));
      tellTaskRefused(rt, task, refused);
    }
  };
  const terminalAsks = new TerminalAsks();
  // Only tools ask for the rules, and there are no tools before the runtime.
  const rules = () => shell.services.runtime!.rules();
  const steps = new UiSteps({ rules, scheduledAt: () => scheduledAt, now: awakeNow });
  const askUser = makeAskUser({
    asking,
    userData,
    cursor: () => settings().aiCursor,
    locked: () => shell.pin.isLocked,
    scheduledAllowed: () => steps.scheduledAllowed(),
  });
  const actions = createAiActions({
    version,
    userData,
    window: () => window.ready,
    printPage: () => printPage(shell),
    asking,
    keepAwake: () => window.keepAwake().catch((error) => log("window:", error)),
    runtime,
    rules,
    settings: () => shell.settings,
    applySettings: (patch) => applySettings(shell, patch),
    telegram: () => shell.services.telegram,
    showNote,
    steps,
    activity,
    askUser,
    lockedMs: () => shell.pin.lockedMs,
    log,
    now,
  });
  const { appPort, followTools, followSettings, checkMayChange, noteDataWrite, undoAi, settleAi } = actions;
  const beforeAiTool = beforeTool({ checkMayChange, askUser, noteDataWrite });
  const askPin = pinBeforeAi(shell.pin, asking);

  return {
    appPort,
    followTools,
    followSettings,
    async beforeTool(request) {
      await beforeAiTool(request);
      await askPin(request);
    },
    notDone(request, ...why) {
      const source = uiSourceOf(sourceOf());
      const { ask, tool } = request;
      if (source && ask) actions.tell(source, { undone: undoneWords(ask, tool.name, askedArgs(request), ...why) });
    },
    askedOver() {
      const source = uiSourceOf(sourceOf());
      if (source) actions.tell(source, { over: true });
    },
    activity: () => activity.list(),
    called({ task, ...call }) {
      const step = actions.aiCalled({ ...call, at: now() });
      if (task !== undefined && refusedWork.called(task, call, step, awakeNow())) {
        noteRefused(runtime()!, task, refusedWork.of(task));
      }
      show();
    },
    offered({ preview }) {
      const task = refusedWork.offered(preview.confirm_token);
      if (task === undefined) return;
      noteRefused(runtime()!, task, refusedWork.of(task));
      const n = Math.round(preview.expires_in_s / 60);
      tellTask(task, "pasar", (row) =>
        t("Slip-nya menunggu klik Anda, paling lama {n} menit: {prompt}", { n, prompt: workOf(row) }),
      );
    },
    looked: (ai) => showIf(activity.looked(ai)),
    noted(source, note, session) {
      scheduledWork.noted(note, session, awakeNow());
      showIf(activity.note(source, note, now()));
    },
    ended: (source) => showIf(activity.end(source, now())),
    scheduled({ id, account, data }, session) {
      scheduledAt = awakeNow();
      scheduledWork.begin(id, account ?? undefined, session, scheduledAt, taskHeld(runtime()!, data));
      refusedWork.begin(id);
      activity.hint("terminal", data.prompt, now());
      show();
    },
    worksOnTask: (task) => scheduledWork.isFor(task, awakeNow()),
    sessionOfTask: (task) => scheduledWork.sessionOf(task),
    stopTask: (task, asks) => scheduledWork.stop(task, asks, awakeNow()),
    answerStop: (tasks, goesOn) => tasks.map((task) => scheduledWork.answer(task, goesOn)).includes(true),
    taskWork: (task, session, hasAi) => scheduledWork.stateIn(task, session, hasAi, awakeNow()),
    terminalCalls(session) {
      for (const task of scheduledWork.calls(session, awakeNow())) noteBegun(runtime()!, task);
    },
    scheduledTasks: {
      at: (session) => scheduledWork.at(session, awakeNow()),
      stopped: (session) => scheduledWork.stopped(session, awakeNow()),
      overslept: (session) => scheduledWork.overslept(session, awakeNow()),
      orderless: (session) => scheduledWork.orderless(session, awakeNow()),
      answered: (session) => scheduledWork.answered(session),
      told: (session) => scheduledWork.told(session),
    },
    typed: (session) => scheduledWork.typed(session),
    asked(session, inWords = true) {
      scheduledWork.asked(session, inWords);
      if (inWords) terminalAsks.noteWords(session);
      const rt = runtime();
      if (rt) terminalAsks.note(session, rt);
    },
    terminalAsks: (session) => terminalAsks.follow(session),
    begun(thread) {
      const rt = runtime();
      if (rt) noteBeginning(thread, rt);
    },
    resume: (ai) => steps.resume(ai),
    async undo(ai) {
      const report = await undoAi(ai);
      shell.services.chat?.notePutBack(report);
      return report;
    },
    undoOffers: actions.undoOffers,
    settle: settleAi,
    stop(ai) {
      // The chat works in this program. Any other AI can't be ended from here, only kept out.
      if (ai === "chat") shell.services.chat?.stopAll();
      else steps.stopped(ai);
    },
  };
}
