/*
 * Draws the rows of the automation list: AI runs, scheduled tasks, conditional orders, alerts that
 * open a team case, and trade plans. They all fill the same Row, which lays out the cells and
 * passes its main texts through asShown. Buttons that change a record hand their call to `act`,
 * which waits for it and shows a refusal, so such calls must resolve to a result. A task or
 * conditional order that the user cancels can be offered back, and that offer makes a second call
 * to restore it.
 */
import type { ReactNode } from "react";
import type { AiRun } from "../../shared/ai-activity.ts";
import { t } from "../../shared/i18n/t.ts";
import { outsideAi } from "../../shared/outside-ai.ts";
import { isFor } from "../../shared/refusals/refusals.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { taskText } from "../../shared/task-text.ts";
import { accountName } from "../account/account.ts";
import { isSkippedInPause } from "../account/armed.ts";
import { useAsShown, useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { useNameElsewhere } from "../account/name-elsewhere.ts";
import { longPhase, PHASES, phaseMark, pillText, runTitle, sourceName } from "../ai/runs.ts";
import { alertSwitch, switchAlert } from "../alerts/alert-switch.ts";
import { deleteAlert } from "../alerts/delete.ts";
import { useEaCopied } from "../alerts/ea/copies.ts";
import { useObstacle } from "../alerts/obstacle.ts";
import type { PriceAlert } from "../alerts/records.ts";
import { AlertStateChip } from "../alerts/state-chip.tsx";
import { alertTitle, namedConditions } from "../alerts/texts.ts";
import { noTeamText, notStoredText, teamRequestText, teamWaitsText } from "../alerts/words.ts";
import { useApp } from "../base/app-context.ts";
import { useNow } from "../base/clocks.ts";
import { actorNow } from "../base/data/actor.ts";
import { callTool } from "../base/data/call-tool.ts";
import { joined } from "../base/joined.ts";
import { emit } from "../base/state/events.ts";
import { AI_DENY, type AiMark, aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { StatusChip } from "../base/widgets/status-chip.tsx";
import { offerTakeBack } from "../base/widgets/take-back.tsx";
import { unreadText } from "../routines/saved.ts";
import { automationTimeText } from "../schedule/time-text.ts";
import { keepSet } from "../settings/held-orders.tsx";
import { useOnlySimulates } from "../team/only-simulates.tsx";
import { openTerminalForTask } from "../terminal/open-for-task.ts";
import type { Early, GoesOn } from "./questions.tsx";
import { startMark } from "./start-mark.ts";
import {
  asksTerminal,
  type Conditional,
  canCancel,
  canReschedule,
  conditionalBlock,
  conditionalDetails,
  conditionalOrderText,
  conditionalPassed,
  conditionalReceipt,
  conditionalStatus,
  conditionalTrouble,
  conditionalWhen,
  heldTaskText,
  isOpenPlan,
  type Plan,
  planDetails,
  planStatus,
  planText,
  runNowQuestion,
  runsOnce,
  type Task,
  taskScheduleLine,
  taskSkipNote,
  taskStatus,
  waitsFor,
} from "./texts.ts";

/** Waits for a row's call, and shows its refusal. */
export type Act = (call: () => Promise<IpcResult>) => void;

/**
 * `what` also labels the row's buttons through data-ai-about, so it should tell one row from
 * another.
 */
interface RowProps {
  kind: string;
  /** Who made it, unless that is the user. */
  maker?: string;
  /** That one has only changed what another had made. */
  changed?: boolean;
  what: string;
  details?: string;
  when: string;
  status: ReactNode;
  children: ReactNode;
}

/** An outside AI by the name that it gives itself; none for the user. */
function makerName({ created_by: by, client }: Pick<Plan, "created_by" | "client">): string | undefined {
  // The user is ruled out first, so a client name on the user's own record is ignored. After that
  // a client's own name goes before the general name of its source.
  if (by === "user") return undefined;
  if (client) return outsideAi(client);
  return by === "terminal" ? "Terminal AI" : sourceName(by);
}

/**
 * Prints nothing when the record wasn't cancelled or the user did it, since makerName gives
 * undefined for the user.
 */
function Canceller({ by }: { by: Plan["cancelled_by"] }) {
  const ai = by && makerName(by);
  return ai && <small>{t("Dibatalkan oleh {ai}", { ai })}</small>;
}

function Row({ kind, maker, changed, what, details, when, status, children }: RowProps) {
  // Used for the data-ai-about attribute as well as for the visible cells, so that the attribute
  // tells no more than the screen does.
  const asShown = useAsShown();
  return (
    <tr>
      <td className="muted">
        {kind}
        {maker && <small>{t(changed ? "diubah {ai}" : "dibuat {ai}", { ai: maker })}</small>}
      </td>
      <td className="automation-what copyable">
        <b>{asShown(what)}</b>
        {details && <small>{asShown(details)}</small>}
      </td>
      <td className="automation-when">{when}</td>
      <td className="automation-status">{status}</td>
      <td>
        <div className="automation-actions" data-ai-about={asShown(what)} {...SINGLE_PRESS}>
          {children}
        </div>
      </td>
    </tr>
  );
}

interface ActionProps {
  run(): void;
  /** The action sets something going; the others only manage the row. */
  starts?: boolean;
  /**
   * Spread onto the button as attributes; left out, it adds nothing.
   */
  ai?: AiMark;
  children: string;
}

const Action = ({ run, starts, ai, children }: ActionProps) => (
  <Button small kind={starts ? "plain" : "quiet"} onClick={run} {...ai}>
    {children}
  </Button>
);

/**
 * The one row without `act`: its button sends an event inside the window, and there is no result
 * to wait for.
 */
export const JobRow = ({ job }: { job: AiRun }) => (
  <Row
    kind={t("Sedang berjalan")}
    what={runTitle(job)}
    details={pillText(job, useNameElsewhere()(job.account))[0]}
    when={t("mulai {time}", { time: automationTimeText(job.started) })}
    status={
      <>
        <span className="ai-pill-path" aria-hidden="true">
          {PHASES.map((phase) => (
            <i key={phase} data-mark={phaseMark(job, phase)} />
          ))}
        </span>
        <small>{t("Fase: {name}", { name: longPhase(job.phase) })}</small>
      </>
    }
  >
    <Action run={() => emit("zuv:ai-activity-open", job.id)}>{t("Lihat")}</Action>
  </Row>
);

/** The account that a row works on; undefined when it can only be the one on the screen. */
function useRowAccount(key: string | null): string | undefined {
  // A key that isn't found is told before accounts are counted, so a removed account is named as
  // removed even when one account is left. A known account is named from two accounts on; with
  // one, the row stays silent.
  const { accounts } = useApp();
  const hidden = useHideAccountNumbers();
  if (key === null) return undefined;
  const account = accounts.find((one) => one.key === key);
  if (!account) return t("Akunnya sudah dihapus");
  return accounts.length > 1 ? `${t("Akun")} ${accountName(account, hidden)}` : undefined;
}

/**
 * Keyed by what waitsFor returns. The texts are kept untranslated here and go through t() when a
 * row is drawn.
 */
const WAITS = {
  ai: "Sudah waktunya: menunggu AI di Terminal",
  mt5: "Sudah waktunya: menunggu MT5 terhubung",
  place: "Sudah waktunya: menunggu peluang Tim yang lain selesai",
  screen: "Sudah waktunya: beralih ke akun ini agar berjalan",
} as const;

interface TaskRowProps {
  task: Task;
  act: Act;
  onEdit(task: Task): void;
  /** Asks first. */
  onRunNow(early: Early): void;
  start(task: Task): void;
  /** What the task has started doesn't end with it. */
  onGoesOn(going: GoesOn): void;
}

/**
 * Buttons and notes follow from the task's status, while the dialogs they may need belong to the
 * caller: this row only reports through onRunNow, onGoesOn and onEdit.
 */
export function TaskRow({ task, act, onEdit, onRunNow, start, onGoesOn }: TaskRowProps) {
  const { id, status, next_run: next, runs, from_routine: from } = task;
  const account = useRowAccount(task.account);
  const onlySimulates = useOnlySimulates(task.account);
  const [pending, paused] = [status === "pending", status === "paused"];
  // A run count alone isn't enough: a task with a skip note isn't shown as having run, so its last
  // time is left out.
  const ran = runs > 0 && !taskSkipNote(task);
  const { accounts, active, status: app } = useApp();
  const itsAccount = accounts.find(({ key }) => key === task.account);
  // A task without an account counts as shown, and so does any task while no account is active. A
  // task for A:1 with B:2 active does not.
  const shown = !task.account || !active || active.key === task.account;
  // The clock hook keeps this judgement current, since a task can come due while nothing else in
  // the row changes.
  const waits = waitsFor(task, { account: itsAccount, shown }, useNow(5000));
  // When there is something to know first, the caller gets the question and the task isn't started
  // here; otherwise it starts at once.
  const runNow = () => {
    const question = runNowQuestion(task, Date.now());
    if (question) onRunNow({ task, ...question });
    else start(task);
  };
  // Pausing, resuming and cancelling all pass through here. What still goes on is reported to the
  // caller, and the answer is returned untouched, so that `act` can still show a refusal.
  const stop = (call: () => Promise<IpcResult<{ goes_on?: GoesOn }>>) =>
    act(async () => {
      const answer = await call();
      if (answer.ok && answer.data?.goes_on) onGoesOn(answer.data.goes_on);
      return answer;
    });
  const cancel = async () => {
    const answer = await callTool("cancel_automation", { id });
    // Taking back makes sense only while a run is left. A repeating or paused task qualifies by
    // itself; a one-time task does if its next run is still ahead. Planned for 10:00 and cancelled
    // at 09:58 it is offered back, at 10:01 it is not.
    const hasRunLeft = !runsOnce(task) || paused || (next !== null && Date.parse(next) > Date.now());
    if (answer.ok && hasRunLeft && !actorNow()) offerTakeBack({ text: t("Jadwal dibatalkan."), back, ai: AI_DENY });
    return answer;
  };
  // `paused` still holds the state from before the cancel, so a paused task comes back paused and
  // a pending one pending. A refusal is thrown, because this function returns no result that could
  // carry it.
  const back = async () => {
    const answer = await callTool("update_task", { id, paused, cancelled: true });
    if (!answer.ok) throw new Error(answer.error);
  };
  const held = task.to_be_read !== undefined && unreadText();
  // One note at most: waiting goes before being unread, and that before the skip note, which a
  // cancelled task doesn't get.
  const note = waits ? t(WAITS[waits]) : held || (status !== "cancelled" && taskSkipNote(task));
  // The pause button sends `paused: pending`, which is true for a pending task and false for a
  // paused one, so one call serves both directions. Resuming carries the start mark, since it sets
  // the task going again; pausing carries none.
  return (
    <Row
      kind={t("Tugas terjadwal")}
      maker={makerName(task.changed_by ?? task)}
      changed={task.changed_by !== undefined}
      what={taskText(task)}
      details={joined(
        ". ",
        account,
        from !== undefined && t("Dari rutinitas {name}", { name: from }),
        taskScheduleLine(task),
      )}
      when={next ? t("berikutnya {time}", { time: automationTimeText(next) }) : automationTimeText(task.last_run)}
      status={
        <>
          <StatusChip {...taskStatus(task)} />
          {runs > 0 && <small>{t("{n} kali berjalan", { n: runs })}</small>}
          {ran && next && <small>{t("terakhir {when}", { when: automationTimeText(task.last_run) })}</small>}
          {(waits === "ai" || ((ran || task.refused) && asksTerminal(task))) && (
            <small>
              <button type="button" className="link" onClick={() => void openTerminalForTask(id)}>
                {t("Buka Terminal")}
              </button>
            </small>
          )}
          {task.paused_by && <small>{t("Dijeda oleh {ai}", { ai: makerName(task.paused_by) ?? "AI" })}</small>}
          <Canceller by={task.cancelled_by} />
          {note && <small className="warn">{note}</small>}
          {task.time_passed && (
            <small className="warn">{t("Waktunya sudah lewat selama dijeda. Beri jadwal baru, atau batalkan.")}</small>
          )}
          {task.waits_for && <small>{heldTaskText(task.waits_for)}</small>}
          {app?.aiPause && isSkippedInPause(task) && (
            <small className="warn">{t("Dilewati bila waktunya tiba selama order AI dijeda")}</small>
          )}
          {(pending || paused) && task.team && onlySimulates && (
            <small className="warn">{t("Akun real: simulasi")}</small>
          )}
        </>
      }
    >
      {(pending || task.cut_short) && (
        <Action starts ai={startMark(task)} run={runNow}>
          {t("Jalankan sekarang")}
        </Action>
      )}
      {canReschedule(task) && <Action run={() => onEdit(task)}>{t("Ubah")}</Action>}
      {(pending || paused) && (
        <Action
          ai={paused ? startMark(task) : undefined}
          run={() => stop(() => callTool("update_task", { id, paused: pending }))}
        >
          {pending ? t("Jeda") : t("Lanjutkan")}
        </Action>
      )}
      {canCancel(task) && <Action run={() => stop(cancel)}>{t("Batalkan")}</Action>}
    </Row>
  );
}

/** Sets a cancelled order as it was, through the checks of a new one: the price may have passed its level meanwhile. */
async function setAgain({ id, symbol, condition, order, note, expires_at }: Conditional, account?: string | null) {
  const { type, level, timeframe } = condition;
  // A missing stop loss is sent as 0, while a missing take profit stays undefined.
  const { side, type: kind, price, volume, sl = 0, tp } = order;
  // The time left is rounded up and raised to at least 5 below. With 12.2 minutes left the order
  // gets 13; with 90 seconds left, or when it has expired meanwhile, it gets 5. The restored order
  // can therefore outlast its first expiry a little.
  const minutes = Math.ceil((Date.parse(expires_at) - Date.now()) / 60_000);
  // `cancelled` carries the id of the order that this one replaces. A null account is sent as
  // undefined.
  const answer = await callTool("set_conditional_order", {
    ...{ account: account ?? undefined, symbol, condition: type, level, timeframe, note, cancelled: id },
    ...{ side, type: kind, price, volume, sl, tp, valid_minutes: Math.max(5, minutes) },
  });
  return answer;
}

export function ConditionalRow({ order, act }: { order: Conditional; act: Act }) {
  const pending = order.status === "pending";
  // The offer is made only after a cancel that succeeded and that no AI's click made. It restores
  // by placing the order anew, so it can be refused even though the cancel went through.
  const cancel = async () => {
    const answer = await callTool("cancel_automation", { id: order.id });
    if (answer.ok && !actorNow()) {
      const back = async () => {
        // Takes the account from the cancel's answer, since the order itself may carry none.
        const set = await setAgain(order, answer.data.account);
        if (!set.ok) throw new Error(set.error);
      };
      offerTakeBack({ text: t("Order bersyarat dibatalkan."), back, ai: AI_DENY });
    }
    return answer;
  };
  // An order without an account is treated like one with null: the row names no account.
  const account = useRowAccount(order.account ?? null);
  const receipt = conditionalReceipt(order);
  // A block hides trouble, as one warning is shown. Either of them also overrides the chip's tone,
  // because that spread comes after the status.
  const warning = conditionalBlock(order) || conditionalTrouble(order);
  const passed = conditionalPassed(order);
  // The button to keep an order appears while it is pending and held for one of the two reasons
  // named; for other reasons cancelling is what remains.
  return (
    <Row
      kind={t("Order bersyarat")}
      maker={makerName(order)}
      what={conditionalOrderText(order)}
      details={joined(". ", account, conditionalDetails(order))}
      when={conditionalWhen(order)}
      status={
        <>
          <StatusChip {...conditionalStatus(order)} {...(warning && { tone: "unsure" })} />
          <Canceller by={order.cancelled_by} />
          {warning && <small className="warn">{warning}</small>}
          {passed && <small className="warn">{passed}</small>}
          {receipt && <small className="copyable">{receipt}</small>}
        </>
      }
    >
      {pending && isFor(order.why, "conditional_unwanted", "conditional_plan_cancelled") && (
        <Action starts ai={AI_DENY} run={() => act(() => keepSet([order.id]))}>
          {t("Tetap pasang")}
        </Action>
      )}
      {pending && <Action run={() => act(cancel)}>{t("Batalkan")}</Action>}
    </Row>
  );
}

/** An alert that opens a team case. */
export function AlertRow({ alert, act }: { alert: PriceAlert; act: Act }) {
  const { state, expires, lastFired, byAi } = alert;
  const onlySimulates = useOnlySimulates(alert.account);
  const account = useRowAccount(alert.account ?? null);
  // `broken` reaches the chip in whatever state, but the reason is printed only for an active
  // alert.
  const { why, broken } = useObstacle(alert, useEaCopied()(alert));
  const teamWaits = teamWaitsText(alert);
  // These two states can still lead somewhere, so they alone get buttons, the expiry time and the
  // simulation note. In other states the row shows when the alert last fired.
  const waits = state === "active" || state === "paused";
  // Without a next state there is nothing to switch to, and the switch button is left out.
  const { label, state: next } = alertSwitch(alert, Date.now());
  // The alert calls answer with a plain boolean, while `act` expects a result: false becomes a
  // failure with the text that it wasn't stored.
  const change = (stored: () => Promise<boolean>) =>
    act(async () => ((await stored()) ? { ok: true } : failed(notStoredText())));
  return (
    <Row
      kind="Alert"
      maker={byAi ? "AI" : undefined}
      what={alertTitle(alert)}
      details={joined(". ", namedConditions(alert), account, teamRequestText(alert))}
      when={
        waits && expires
          ? t("berlaku sampai {time}", { time: automationTimeText(expires) })
          : automationTimeText(lastFired)
      }
      status={
        <>
          <AlertStateChip state={state} broken={broken} />
          {state === "active" && why && <small className="warn">{why}</small>}
          {teamWaits && <small className="warn">{teamWaits}</small>}
          {state === "fired" && alert.noTeam && <small className="warn">{noTeamText()}</small>}
          {waits && onlySimulates && <small className="warn">{t("Akun real: simulasi")}</small>}
        </>
      }
    >
      {waits && (
        <>
          {next && (
            <Action
              // The team acts in the user's name, so only they may set it going.
              ai={next === "active" ? AI_DENY : aiConfirm("alert")}
              run={() => change(() => switchAlert(alert, next))}
            >
              {label}
            </Action>
          )}
          <Action ai={aiConfirm("alert")} run={() => change(() => deleteAlert(alert))}>
            {t("Hapus")}
          </Action>
        </>
      )}
    </Row>
  );
}

/**
 * A plan is a note that sends no orders, so its one action marks it as cancelled, and no take-back
 * is offered.
 */
export function PlanRow({ plan, act }: { plan: Plan; act: Act }) {
  const { id } = plan;
  const isOpen = isOpenPlan(plan);
  const cancel = () => {
    // What an AI's click cancels is not put down to the user.
    const outcome = actorNow() ? undefined : t("Dibatalkan pengguna di layar Otomasi");
    // An undefined outcome leaves the cancel without the sentence that names the user.
    act(() => callTool("save_trade_plan", { id, status: "cancelled", outcome }));
  };
  // Whoever changed the plan last is named in place of its maker, and `changed` picks the matching
  // wording.
  return (
    <Row
      kind={t("Rencana trade")}
      maker={makerName(plan.changed_by ?? plan)}
      changed={plan.changed_by !== undefined}
      what={planText(plan)}
      details={planDetails(plan)}
      when={t("dibuat {time}", { time: automationTimeText(plan.created_at) })}
      status={
        <>
          <StatusChip {...planStatus(plan)} />
          <Canceller by={plan.cancelled_by} />
          {isOpen && <small>{t("Hanya catatan: ZUV tidak mengirim order dan tidak memantau syarat batalnya.")}</small>}
        </>
      }
    >
      {isOpen && <Action run={cancel}>{t("Tandai batal")}</Action>}
    </Row>
  );
}
