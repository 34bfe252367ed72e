import { sentOn } from "../../core/automation/maybe-sent.ts";
import type { ConditionalRow } from "../../core/automation/outcome.ts";
import type { AutomationRow } from "../../core/automation/records.ts";
import type { Outcome } from "../../core/risk/outcome.ts";
import type { Runtime } from "../../core/runtime.ts";
import { CLOSING_TOOLS, PREVIEW_TOOLS } from "../../core/tools/rights.ts";
import { type AiRun, type AiRunStep, ORDERING } from "../../shared/ai-activity.ts";
import type { Deed } from "../../shared/deed.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { oneLine } from "../../shared/one-line.ts";
import { labelOf } from "../../shared/tool-labels.ts";
import type { Note } from "../../shim/endpoint.ts";
import { accountOf, type CallEnd, changesOf, conditionalOutcome, outcomeOf, preparedBy } from "./activity-outcome.ts";
import { phaseOf } from "./activity-phase.ts";

const IDLE_MS = 60_000;
/** How long an AI may wait for the user's answer. */
const WAIT_MS = 1_800_000;
const HINT_MS = 180_000;
const KEEP_RUNS = 12;
/** Beyond those, how many that have ordered something. */
const KEEP_ORDERING = 12;
const KEEP_STEPS = 80;

/** A tool call of an AI that has ended. */
export interface AiCallRecord extends CallEnd {
  source: string;
  /** What an outside client calls itself. */
  client?: string;
  tool: string;
  args: Record<string, unknown>;
  at: number;
}

/**
 * What became of the order that was prepared with a token; undefined once it has lapsed without an answer. It is "open" while
 * its user may still send it, and while the broker has yet to answer: its slip tells of that.
 */
export type BecameOf = (token: string) => Outcome | "open" | undefined;

export const becameIn = (rt: Runtime, token: string): ReturnType<BecameOf> =>
  rt.canConfirm(token) || rt.isUnderWay(token) ? "open" : rt.outcomeOf(token);

type AutomationOfId = (id: number) => AutomationRow | undefined;

/** Whether a conditional order that waits may have been sent by an MT5 that isn't connected. */
type MaySendUnheard = (row: ConditionalRow) => boolean;

/** The orders among the steps that a long job no longer shows: its ending still tells of them. */
const earlierOrders = new WeakMap<AiRun, AiRunStep[]>();

/** What the previews among the steps were asked for. */
const asked = new WeakMap<AiRunStep, Pick<AiCallRecord, "tool" | "args">>();

const stepsOf = (run: AiRun): AiRunStep[] => [...(earlierOrders.get(run) ?? []), ...run.steps];

/** What the AIs do, told to the user as jobs with plain steps. It lives as long as the process. */
export class AiActivity {
  /** Newest first. */
  readonly #runs: AiRun[] = [];
  readonly #hints = new Map<string, { title: string; at: number }>();
  readonly #nameOf: (account: string | undefined) => string | undefined;
  readonly #becameOf: BecameOf;
  readonly #automation: AutomationOfId;
  readonly #maySendUnheard: MaySendUnheard;
  #last = 0;

  /** `nameOf` answers nothing while its user has one account only. */
  constructor(
    nameOf: (account: string | undefined) => string | undefined = () => undefined,
    becameOf: BecameOf = () => undefined,
    automation: AutomationOfId = () => undefined,
    maySendUnheard: MaySendUnheard = () => false,
  ) {
    this.#nameOf = nameOf;
    this.#becameOf = becameOf;
    this.#automation = automation;
    this.#maySendUnheard = maySendUnheard;
  }

  /** Copies: nobody changes the log from outside. */
  list(): AiRun[] {
    return structuredClone(this.#runs.map((run) => this.#listed(run)));
  }

  /** A long job tells its newest steps, and all before them by which it has ordered something. */
  #listed(run: AiRun): AiRun {
    const orders = earlierOrders.get(run)?.filter((step) => this.#hasOrdered(step)) ?? [];
    const dropped = (run.dropped ?? 0) - orders.length;
    return { ...run, steps: [...orders, ...run.steps], dropped: dropped || undefined };
  }

  /** An order, a close or a change went out by this step, or may have, or waits for its condition. */
  #hasOrdered(step: AiRunStep): boolean {
    const { sent, unsure, waits } = settled(step, this.#becameOf);
    return sent !== undefined || unsure === true || waits !== undefined;
  }

  /** Names the next job of this source, which begins now. */
  hint(source: string, title: string, at: number): void {
    this.#hints.set(source, { title: oneLine(title, 90), at });
    this.end(source, at);
  }

  /** What an AI program tells of its own turn. Answers whether the log changed, as the next two do. */
  note(source: string, word: Note, at: number): boolean {
    if (word === "ask") {
      const run = this.#running(source) ?? this.#open(source, at);
      run.waiting = true;
      run.updated = at;
      return true;
    }
    if (word !== "resume") return this.end(source, at);
    const run = this.#running(source);
    if (!run?.waiting) return false;
    delete run.waiting;
    run.updated = at;
    return true;
  }

  /** The work of this source is over. */
  end(source: string, at: number): boolean {
    const run = this.#running(source);
    if (run) this.#finish(run, at);
    return run !== undefined;
  }

  /** Ends the jobs that went quiet, and tells what became of conditional orders, also of jobs that are over. */
  tick(now: number): boolean {
    const retold = this.#runs.filter((run) => this.#retell(run) || this.#retellSlip(run));
    // The clock was set back.
    for (const run of this.#runs) run.updated = Math.min(run.updated, now);
    const quiet = this.#runs.filter(
      (run) => run.state === "running" && now - run.updated > (run.waiting ? WAIT_MS : IDLE_MS),
    );
    for (const run of quiet) this.#finish(run, now);
    return quiet.length + retold.length > 0;
  }

  /**
   * This AI has looked where its orders whose answers were lost would stand: nobody has to look for them any more. Answers
   * whether the log changed.
   */
  looked({ source, client }: Pick<AiCallRecord, "source" | "client">): boolean {
    const runs = this.#runs.filter((run) => run.source === source && run.client === client);
    const changed = runs.filter((run) => {
      // The program itself asks the broker for a conditional order.
      const unsure = stepsOf(run).filter((step) => !step.waits && isUnsure(settled(step, this.#becameOf)));
      for (const step of unsure) step.looked = true;
      return unsure.length > 0;
    });
    for (const run of changed) this.#tellAnew(run, run.steps.at(-1));
    return changed.length > 0;
  }

  /** `news` is the step that a job which still goes on is told by. */
  #tellAnew(run: AiRun, news: AiRunStep | undefined): void {
    if (run.ended) Object.assign(run, { account: undefined }, ending(run, this.#becameOf));
    else if (news) Object.assign(run, soFar(run, news, this.#becameOf));
  }

  /**
   * Its user may send from the slip what a job has prepared. While that goes on, its next step tells of it, unless the answer
   * was lost, or what became of such an order is known now.
   */
  #retellSlip(run: AiRun): boolean {
    if (!stepsOf(run).some((step) => settled(step, this.#becameOf) !== step)) return false;
    const told = ending(run, this.#becameOf);
    if (!run.ended) {
      const isNews = told.state === "unknown" || run.result === mayHaveLeft();
      if (!isNews || told.result === run.result) return false;
      this.#tellAnew(run, run.steps.at(-1));
      return true;
    }
    if (told.state === run.state && told.result === run.result) return false;
    Object.assign(run, { account: undefined, reason: undefined }, told);
    return true;
  }

  #retell(run: AiRun): boolean {
    const ended = stepsOf(run).filter((step) => {
      const row = step.waits ? this.#automation(step.waits) : undefined;
      if (row?.kind !== "conditional") return false;
      const unheard = this.#maySendUnheard(row) || undefined;
      const isNews = unheard !== step.unheard;
      step.unheard = unheard;
      const outcome = conditionalOutcome(row);
      if (!outcome || (outcome.unsure && step.unsure)) return isNews;
      // MT5 may have been logged in to another account than the order's own.
      const account = sentOn(row) ?? undefined;
      const more = this.#more(account, outcome);
      // The broker may tell later what became of one whose answer was lost.
      const waits = outcome.unsure && step.waits;
      Object.assign(step, { unsure: undefined, looked: undefined }, outcome, { more, waits }, account && { account });
      return true;
    });
    // Whatever its AI did meanwhile, an order that has gone out is the news.
    const last = ended.findLast(({ ok, sent }) => sent || !ok) ?? run.steps.at(-1);
    if (ended.length > 0) this.#tellAnew(run, last);
    return ended.length > 0;
  }

  record({ source, client, tool, args, at, ...end }: AiCallRecord): AiRunStep {
    let run = this.#running(source, client);
    if (run && !run.waiting && at - run.updated > IDLE_MS) {
      this.#finish(run, run.updated);
      run = undefined;
    }
    run ??= this.#open(source, at, client);
    delete run.waiting;
    const phase = phaseOf(tool) ?? run.phase;
    const outcome = outcomeOf(tool, end);
    const prepares = preparedBy(tool, end);
    const token = prepares ?? end.token;
    const prepared = tool === "confirm_trade" ? this.#preparedWith(args.confirm_token) : undefined;
    const account = accountOf(tool, end) ?? prepared?.account;
    const more = this.#more(account, outcome);
    const changes = prepared ? prepared.changes : changesOf(tool, args, end);
    const before = outcome.unsure && end.fate !== "unknown" ? this.#leftBy(source, client) : [];
    const step: AiRunStep = {
      at,
      tool,
      phase,
      what: sendingText(prepared) ?? labelOf(tool, args),
      ...outcome,
      more,
      ...(account && { account }),
      ...(token && { token }),
      ...(before.length > 0 && { before }),
      ...(changes && { changes }),
    };
    if (prepares) asked.set(step, { tool, args });
    run.steps.push(step);
    const dropped = run.steps.splice(0, run.steps.length - KEEP_STEPS);
    const orders = dropped.filter((step) => step.sent || step.unsure || step.token || step.waits);
    if (dropped.length > 0) run.dropped = (run.dropped ?? 0) + dropped.length;
    if (orders.length > 0) earlierOrders.set(run, [...(earlierOrders.get(run) ?? []), ...orders]);
    Object.assign(run, soFar(run, step, this.#becameOf));
    run.phase = phase;
    run.seen[phase - 1] = true;
    run.updated = at;
    return step;
  }

  /** A confirmation names only its token: what it sends stands in the preview's step. */
  #preparedWith(confirmed: unknown): AiRunStep | undefined {
    return this.#runs.flatMap(stepsOf).find(({ token }) => token !== undefined && token === confirmed);
  }

  /** The tokens of all that has left for this AI, or may have, as far as this log goes. */
  #leftBy(source: string, client: string | undefined): string[] {
    const own = this.#runs.filter((run) => run.source === source && run.client === client).flatMap(stepsOf);
    return own.flatMap(({ token, unsure }) => (token && (unsure || hasGone(token, this.#becameOf)) ? token : []));
  }

  /** What a step tells, with the account that its order or alert is for. */
  #more(account: string | undefined, { ok, more }: Pick<AiRunStep, "ok" | "more">): string {
    const whose = this.#nameOf(account);
    return [whose && `${t("Akun")} ${whose}`, more].filter(Boolean).join(ok ? ", " : ": ");
  }

  #finish(run: AiRun, at: number): void {
    Object.assign(run, { account: undefined }, ending(run, this.#becameOf));
    delete run.waiting;
    run.ended = at;
  }

  #running(source: string, client?: string): AiRun | undefined {
    return this.#runs.find((run) => run.source === source && run.client === client && run.state === "running");
  }

  #open(source: string, at: number, client?: string): AiRun {
    const hint = this.#hints.get(source);
    this.#hints.delete(source);
    this.#last += 1;
    const run: AiRun = {
      id: this.#last,
      source,
      client,
      title: hint && at - hint.at < HINT_MS ? hint.title : "",
      started: at,
      updated: at,
      phase: 1,
      seen: [false, false, false, false, false],
      state: "running",
      result: "",
      steps: [],
    };
    this.#runs.unshift(run);
    // However many jobs come after it, one that has ordered something can still be read.
    const older = this.#runs.splice(KEEP_RUNS);
    const ordering = older.filter((one) => stepsOf(one).some((step) => this.#hasOrdered(step)));
    this.#runs.push(...ordering.slice(0, KEEP_ORDERING));
    return run;
  }
}

function sendingText(prepared: AiRunStep | undefined): string | undefined {
  const preview = prepared && asked.get(prepared);
  return preview?.tool === "preview_order" ? labelOf("place_bracket_order", preview.args) : undefined;
}

/** A step that belongs to no phase has that of the one before: a chart that couldn't be opened is no order all the same. */
const isOrdering = ({ tool }: AiRunStep): boolean => phaseOf(tool) === ORDERING;

const CHANGED = {
  cancel: "Dibatalkan: {what}",
  change: "Diubah: {what}",
  close: "Ditutup: {what}",
} as const satisfies Record<Deed, Phrase>;

/** Some of it went otherwise, or only a part was to. */
const CHANGED_IN_PART = {
  cancel: "Dibatalkan sebagian: {what}",
  change: "Diubah sebagian: {what}",
  close: "Ditutup sebagian: {what}",
} as const satisfies Record<Deed, Phrase>;

const UNCHANGED = {
  cancel: "Tidak dibatalkan: {what}",
  change: "Tidak diubah: {what}",
  close: "Tidak ditutup: {what}",
} as const satisfies Record<Deed, Phrase>;

const CONDITIONAL = "set_conditional_order";

const mayHaveLeft = (): string => t("Order mungkin sudah terkirim: periksa posisi Anda");

const isWaiting = ({ waits, unsure }: AiRunStep): boolean => waits !== undefined && !unsure;

/** Whether its user should look for its order. */
const isUnsure = ({ unsure, looked }: AiRunStep): boolean => unsure === true && !looked;

/** Whether the step was for a new order. A confirmation may be for any. */
const isOpening = ({ tool, changes }: AiRunStep): boolean =>
  tool === "confirm_trade" ? !changes : !CLOSING_TOOLS.has(tool) && tool !== "cancel_automation";

/** Tells that a step was refused, or did only a part of what it was for. */
export const notDone = ({ changes, what, account, sent }: AiRunStep): Pick<AiRun, "result" | "account"> => ({
  result: changes
    ? t((sent === "live" ? CHANGED_IN_PART : UNCHANGED)[changes.deed], { what: changes.what })
    : t("Tidak dilakukan: {what}", { what }),
  account,
});

/** None where they are on several. */
const accountOfAll = ([first, ...others]: readonly AiRunStep[]): string | undefined =>
  others.every(({ account }) => account === first.account) ? first.account : undefined;

/**
 * A step that prepared an order, and what came of it if its user has sent that from the slip; or one whose answer was lost, and
 * what is known of it since.
 */
function settled(step: AiRunStep, becameOf: BecameOf): AiRunStep {
  if (step.before)
    return step.before.every((token) => isKnown(becameOf(token))) ? { ...step, unsure: undefined } : step;
  const became = step.token && becameOf(step.token);
  if (!became || became === "open") return step;
  // What its user has declined in the slip, or let go, is no news of the job.
  if (!became.ok && became.fate !== "unknown" && !step.unsure) return step;
  return { ...step, unsure: undefined, ...confirmed(became) };
}

const confirmed = (became: Outcome) =>
  outcomeOf("confirm_trade", { ...became, text: became.ok ? JSON.stringify(became.data) : became.error });

const isKnown = (became: ReturnType<BecameOf>): boolean =>
  became !== undefined && became !== "open" && !confirmed(became).unsure;

/** Whether all that was prepared with this token has been sent, or may have been. */
export function hasGone(token: string, becameOf: BecameOf): boolean {
  const became = becameOf(token);
  if (!became || became === "open") return false;
  const { ok, unsure } = confirmed(became);
  return ok || unsure === true;
}

/**
 * Told while its AI goes on, or may: a step is noted once it has ended, and "Closing all positions" would say otherwise.
 * An order that may have been sent is told whatever came after it.
 */
function soFar(run: AiRun, step: AiRunStep, becameOf: BecameOf): Pick<AiRun, "result" | "account"> {
  const all = ending(run, becameOf);
  if (all.state === "unknown") return { result: all.result, account: all.account };
  if (!isOrdering(step)) return step.ok ? { result: "", account: undefined } : notDone(step);
  // A correction that was refused leaves the order as it waits.
  const waiting = step.waits || !step.ok ? stepsOf(run).filter(isWaiting) : [];
  const { state, result, account } = ending({ ...run, steps: waiting.length > 0 ? waiting : [step] }, becameOf);
  // "No order was sent" would deny the one before it.
  if (state === "failed" && all.state === "ok") return notDone(step);
  const isWorking = state === "done" && !step.token && waiting.length === 0;
  return isWorking ? { result: t("AI bekerja"), account: undefined } : { result, account };
}

function ending(run: AiRun, becameOf: BecameOf): Pick<AiRun, "state" | "result" | "account" | "reason"> {
  const { source, waiting } = run;
  const steps = stepsOf(run).map((step) => settled(step, becameOf));
  const unsure = steps.findLast(isUnsure);
  if (unsure) {
    return { state: "unknown", result: mayHaveLeft(), account: unsure.account };
  }
  const orders = steps.filter(isOrdering);
  const sent = orders.findLast((step) => step.sent === "live");
  if (sent) {
    const { account, changes } = sent;
    const what = changes?.what ?? sent.what.split(" ").slice(1).join(" ");
    if (!sent.ok) {
      const result = t(changes ? CHANGED_IN_PART[changes.deed] : "Terkirim sebagian: {what}", { what });
      return { state: "ok", result, account, reason: sent.more };
    }
    const done = changes?.isPart ? CHANGED_IN_PART : CHANGED;
    return { state: "ok", result: t(changes ? done[changes.deed] : "Order terkirim: {what}", { what }), account };
  }
  const conditionals = orders.filter(isWaiting);
  const unheard = conditionals.filter((step) => step.unheard);
  if (unheard.length > 0) {
    const result = t("MT5 tidak terhubung: order bersyarat mungkin sudah terkirim");
    return { state: "done", result, account: accountOfAll(unheard) };
  }
  const n = conditionals.length;
  if (n > 0) {
    return { state: "done", result: t("{n} order bersyarat menunggu", { n }), account: accountOfAll(conditionals) };
  }
  const tried = orders.findLast((step) => step.sent && step.ok);
  if (tried) {
    const result = t("Mode uji coba: order lolos pemeriksaan, tidak dikirim");
    return { state: "ok", result, account: tried.account };
  }
  const last = orders.findLast(
    ({ ok, spent, unsure, tool }) => !spent && !unsure && (!ok || PREVIEW_TOOLS.has(tool) || tool === CONDITIONAL),
  );
  const isOpen = steps.some(({ token }) => token && becameOf(token) === "open");
  // Its AI knows whether that one was sent. This log doesn't, and a later refusal tells nothing about it.
  const wasLookedFor = steps.some(({ looked }) => looked);
  if (last && !last.ok && !isOpen && !wasLookedFor) {
    // That sounds harmless where a close has failed.
    const told = isOpening(last)
      ? { result: t("Tidak ada order yang terkirim"), account: last.account }
      : notDone(last);
    return { state: "failed", ...told, reason: last.more };
  }
  if (waiting) return { state: "done", result: t("Berhenti: pertanyaan AI di Terminal tidak dijawab") };
  if (wasLookedFor && !isOpen) return { state: "done", result: t("AI sudah memeriksa order yang tidak terjawab") };
  // Its user may still send it from the slip.
  if (last && last.tool !== CONDITIONAL) {
    return { state: "done", result: t("Selesai menyiapkan order"), account: last.account };
  }
  // A desk's AI never sends anything itself: the program may have sent what it found.
  if (source.startsWith("team:")) return { state: "done", result: t("Peran ini selesai.") };
  return { state: "done", result: t(source.startsWith("watch:") ? "Putaran ini selesai." : "Selesai tanpa order") };
}
