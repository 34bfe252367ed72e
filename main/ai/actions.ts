import { z } from "zod";
import { clientName, going, sourceOf, theCall } from "../../core/call/call.ts";
import { permit } from "../../core/call/may.ts";
import { onChart, onControl } from "../../core/call/operations.ts";
import type { AppRequest } from "../../core/runtime.ts";
import { readJson } from "../../core/store/json.ts";
import { DATA_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import type { AiRunStep } from "../../shared/ai-activity.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import { reasonsOf, refuse, refusedFor, toUser, userWords } from "../../shared/refusals/refusals.ts";
import { type UiSource, uiSourceOf } from "../../shared/settings.ts";
import { textOf } from "../../shared/text-of.ts";
import { labelOf } from "../../shared/tool-labels.ts";
import { type ToolRegistry, wrapTools } from "../mcp/wrap-tools.ts";
import type { AskWindow } from "../page/ask-window.ts";
import { ActionLog } from "./actions-log.ts";
import { type WindowHooks, WindowOperations } from "./actions-window.ts";
import type { AiActivity, AiCallRecord } from "./activity.ts";
import { ALERT_TOOLS, detailOf, idleNote, preparedBy, sentBy } from "./activity-outcome.ts";
import { AiOrders } from "./ai-orders.ts";
import { type AskUser, uiLabel } from "./ask-user.ts";
import { Operators } from "./operators.ts";
import type { UiSteps } from "./ui-steps.ts";
import { AiUndo, type UndoReport } from "./undo.ts";

interface AiActionsHooks extends WindowHooks {
  steps: UiSteps;
  activity: Pick<AiActivity, "record">;
  asking: Pick<AskWindow, "ask" | "appAlerts">;
  askUser: AskUser;
  /** How long the window has been locked, all in all. */
  lockedMs: () => number;
}

export interface AiActions {
  /** Through which tools reach the window and the desktop. */
  appPort: (request: AppRequest) => Promise<unknown>;
  /** Puts back the latest work of this AI (`keyOf`), or of the one that worked last. */
  undoAi: (ai?: string) => Promise<UndoReport>;
  undoOffers: AiUndo["offers"];
  /** The user keeps what this AI has changed so far: the next undo leaves it. */
  settleAi: AiUndo["settle"];
  /** Tells the user of an AI's work, in its bar. */
  tell: WindowOperations["tell"];
  /** Told of every finished tool call of any AI. */
  aiCalled: (call: AiCallRecord) => AiRunStep;
  /** Fails while the AI whose call this is may change nothing of its user's. */
  checkMayChange: (source: UiSource) => void;
  /** Told by the tool gate right before an AI's tool runs. */
  noteDataWrite: AiUndo["noteDataWrite"];
  /** Every server gets its tools through this view, so that it is known when an AI's write has ended. */
  followTools: (server: ToolRegistry) => ToolRegistry;
  /** The window saves settings, by whose touch it tells. */
  followSettings: AiUndo["followSettings"];
}

const MAX_DETAIL = 240;

const changesApp = (op: string): boolean => onControl(op) || onChart(op) || op === "settings_set";

/** What an operation on a control answers, as far as it is read here. */
const actedSchema = z
  .object({
    action: z.string(),
    target: z.string(),
    kind: z.string(),
    /** What the control acts on, such as the limits that it saves. */
    about: z.string(),
    done: z.boolean(),
    why_not: z.string(),
  })
  .partial()
  .catch({});

const declinedSchema = z.object({ trades: z.string() });
const tradesSchema = z.object({
  symbols: z.array(z.string()),
  risky: z.boolean(),
  does: z.literal("end").optional(),
  tickets: z.array(z.number()).optional(),
});

/** The work of AIs in the window: governed, noted, and kept so that it can be put back. */
export function createAiActions(hooks: AiActionsHooks): AiActions {
  const { steps, activity, asking, askUser, userData, log, now } = hooks;
  const operators = new Operators();
  const operations = new WindowOperations(hooks, operators, appPort, () => undo.changedOn());
  const actionLog = new ActionLog(userData, log);
  const orders = new AiOrders(hooks.runtime);
  const undo = new AiUndo({
    runtime: hooks.runtime,
    orders,
    settings: hooks.settings,
    applySettings: hooks.applySettings,
    askScreen: (request, limitMs) => operations.askScreen(request, limitMs),
    askAppAlerts: asking.appAlerts,
    nameOf: (source, client) => uiLabel(source, userData, client),
    isOperating: (ai) => operators.isOperating(ai),
    lockedMs: hooks.lockedMs,
    dataChanged: (source, undo) => operations.tell(source, { undo, line: t("Mengubah data") }),
    log,
    now,
  });

  function note(source: UiSource, { op, what, ok, detail }: { op: string; what: string; ok: boolean; detail: string }) {
    const scheduled = steps.scheduledNow(source);
    const account = hooks.runtime()?.active;
    actionLog.add({ source, client: clientName(), op, what, ok, detail, scheduled, account }, now());
  }

  /** No list shows what is gone, nor how it was before a change: the day's report tells of both. It has the tasks anyway. */
  function noteWrite(call: AiCallRecord, { account: on }: AiRunStep, source: UiSource): void {
    const { tool, args, ok, text, why, client } = call;
    const deletes = tool.startsWith("delete_");
    const part = DATA_TOOLS.get(tool);
    const answer = recordOf(readJson(z.unknown(), text, undefined));
    if (args.put_back || (deletes ? ok && !(answer.removed ?? true) : !part || part === "tasks")) return;
    const runtime = hooks.runtime();
    const account = on ?? (ok && args.account ? runtime?.resolve(textOf(args.account)).key : runtime?.active);
    const detail = ok ? "" : (why?.map(toUser).join(" ") ?? text).slice(0, MAX_DETAIL);
    const scheduled = steps.scheduledNow(source);
    const what = deletes ? deletedWhat(answer) : writtenWhat(tool, args, answer);
    actionLog.add({ source, client, op: tool, what, ok, detail, scheduled, account }, now());
  }

  /** An AI that was refused at a limit goes on only when its user says so in the window's bar. */
  function offerToGoOn(error: unknown, source: UiSource): void {
    if (!refusedFor(error, "steps_per_minute", "steps_per_session")) return;
    const hold = t("Batas langkah yang Anda atur tercapai.");
    operations.tell(source, { hold, ...(undo.holds() && { undo: true }) });
  }

  async function change(request: AppRequest, source: UiSource): Promise<unknown> {
    const { op } = request;
    try {
      const answer = await govern(request, source);
      const kind = kindOf(op, answer);
      // The control may have refused the press.
      const { done: ok = true, why_not: refusal = "", about } = actedSchema.parse(answer);
      const told = [about, idleNote(recordOf(answer))].filter(Boolean).join(". ");
      const detail = ((ok && (told || kind)) || refusal).slice(0, MAX_DETAIL);
      note(source, { op, what: doneWhat(request, answer), ok, detail });
      if (kind) {
        const line = kind === "chart" ? t("Mengubah chart") : t("Mengubah tampilan");
        operations.tell(source, { undo: undo.holds(), ...(!onControl(op) && { line }) });
      }
      return answer;
    } catch (error) {
      const what = onControl(op) ? String(request.ref ?? request.key ?? "") : op;
      note(source, { op, what, ok: false, detail: userWords(error).slice(0, MAX_DETAIL) });
      offerToGoOn(error, source);
      holdDeclined(error);
      throw error;
    }
  }

  /** What its user has declined by this click, or stopped before it was done, no tool of the same AI does at once either. */
  function holdDeclined(error: unknown): void {
    if (!refusedFor(error, "user_declined", "question_stopped", "user_stopped_action")) return;
    const { data } = declinedSchema.safeParse(reasonsOf(error)[0].facts);
    if (data) hooks.runtime()?.detached.guard.declined.add(theCall().by, tradesSchema.parse(JSON.parse(data.trades)));
  }

  async function govern(request: AppRequest, source: UiSource | undefined): Promise<unknown> {
    const { op, patch } = request;
    const step = steps.begin(op, request);
    if (source && (onControl(op) || op === "ui_highlight") && hooks.window()?.minimized) {
      steps.end();
      throw refuse("window_minimised");
    }
    const work = source && changesApp(op) ? undo.begin(source, step.fresh === true) : undefined;
    if (source && step.ask) await askUser(source, step.ask, op, (patch ?? request) as Record<string, unknown>);
    const operate = () => operations.run(request, source);
    // The lot of its Sell and Buy buttons, what it shows of alerts and the sight of its drawings have permissions of their own.
    const onMarket = (answer: unknown) => ["chart", "order", "alert", "drawing"].includes(kindOf(op, answer) ?? "");
    const chart = op === "settings_set" ? undefined : onMarket;
    try {
      // While the question was open, its user may have forbidden all of this in the settings.
      if (source && step.ask) permit({ do: "operate", op, patch: recordOf(patch) }, hooks.rules());
      if (!work) return await operate();
      if (onControl(op)) return await undo.followTouch(work, operate, onMarket);
      return await undo.follow(work, { operate, chart, opensChart: onChart(op) });
    } catch (error) {
      // An AI whose first wish was refused operates nothing, and keeps no other out.
      const hasBegun =
        !step.fresh ||
        !refusedFor(error, "user_declined", "declined_already", "user_unanswered", "another_question_open");
      if (!hasBegun || refusedFor(error, "user_stopped_guide", "user_stopped_action", "question_stopped", "given_up"))
        steps.end();
      throw error;
    } finally {
      if (source && step.ask) operations.tell(source, { over: true });
    }
  }

  async function appPort(request: AppRequest): Promise<unknown> {
    if (request.op === "ui_actions") {
      return actionLog.between(Number(request.since ?? 0), Number(request.until ?? now()));
    }
    const source = uiSourceOf(sourceOf());
    return source && changesApp(request.op) ? change(request, source) : govern(request, source);
  }

  return {
    appPort,
    async undoAi(ai) {
      const report = await undo.undo(ai);
      const { settings, chart, data, trades, waiting, running, kept, failed } = report;
      const parts = [
        ...settings,
        chart && "chart",
        data > 0 && `data ${data}`,
        trades > 0 && `orders left ${trades}`,
        waiting > 0 && `conditional orders waiting ${waiting}`,
        running > 0 && `work going on ${running}`,
        kept > 0 && `changed again ${kept}`,
      ];
      const detail = parts.filter(Boolean).join(", ");
      const done = {
        source: "user",
        op: "undo",
        what: t("Kembalikan"),
        ok: failed.length === 0,
        detail,
        scheduled: false,
        account: hooks.runtime()?.active,
      };
      actionLog.add(done, now());
      return report;
    },
    undoOffers: () => undo.offers(),
    tell: (...note) => operations.tell(...note),
    settleAi: (...work) => undo.settle(...work),
    aiCalled(call) {
      const step = activity.record(call);
      const source = uiSourceOf(call.source);
      const sends = SENDING_TOOLS.has(call.tool) && call.tool !== "set_conditional_order";
      if (source) noteWrite(call, step, source);
      const n = source && sends ? sentBy(call) : 0;
      if (n > 0) orders.sent({ ...call, n }, textOf(call.args.confirm_token));
      if (source && call.ok && call.tool === "cancel_automation") orders.cancelled(call, Number(call.args.id));
      const token = preparedBy(call.tool, call);
      if (source && token) orders.prepared(call, token);
      return step;
    },
    followSettings: (actor, save) => undo.followSettings(actor, save),
    checkMayChange(source) {
      try {
        steps.checkMayChange();
      } catch (error) {
        offerToGoOn(error, source);
        throw error;
      }
    },
    noteDataWrite: (...write) => undo.noteDataWrite(...write),
    followTools: (server) =>
      wrapTools(
        undo.followTools(server),
        (_, call) => (input, extra) => going({ signal: theCall().signal ?? extra.signal }, () => call(input, extra)),
      ),
  };
}

function kindOf(op: string, answer: unknown): string | undefined {
  if (op === "settings_set") return "look";
  return onChart(op) ? "chart" : actedSchema.parse(answer).kind;
}

function doneWhat({ op, patch }: AppRequest, answer: unknown): string {
  if (op === "settings_set") return Object.keys(patch as object).join(", ");
  if (!onControl(op)) return op;
  const { action = op, target = "" } = actedSchema.parse(answer);
  return `${action}: ${target}`.slice(0, 160);
}

/** The report puts the deed before it. */
const deletedWhat = ({ which, deleted, symbol }: Record<string, unknown>): string =>
  textOf(which) || textOf(deleted) || textOf(symbol);

function writtenWhat(tool: string, args: Record<string, unknown>, answer: Record<string, unknown>): string {
  const { symbol, name, symbols } = answer;
  const about = ALERT_TOOLS.has(tool)
    ? [detailOf(tool, () => answer)]
    : [textOf(name), Array.isArray(symbols) && symbols.join(", ")];
  return [labelOf(tool, { symbol, ...args }), ...about].filter(Boolean).join(": ");
}
