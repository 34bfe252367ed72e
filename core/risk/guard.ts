import { randomBytes } from "node:crypto";
import { errorText } from "../../shared/error-text.ts";
import type { ConfirmResult as Confirmed, TradePreview } from "../../shared/orders.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import { type CallSource, callSource } from "../accounts/context.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { TradeReply, TradeRequest } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { steadyNow } from "../steady-clock.ts";
import type { AuditLog, AuditOutcome, AuditRecord } from "../store/audit.ts";
import { type Bracket, type BracketRequest, placeBracket } from "./bracket.ts";
import { type BulkActionRequest, previewBulkAction } from "./bundles/bulk.ts";
import { type Bundle, confirmBundle } from "./bundles/bundle.ts";
import { previewGrid } from "./bundles/grid.ts";
import { type GridAction, listGrids, previewGridAction } from "./bundles/grid-groups.ts";
import type { GridRequest } from "./bundles/grid-legs.ts";
import { type CondOrder, condGuard, condProblems, condRequest } from "./conditional.ts";
import { answerLost } from "./fate.ts";
import { GuardError } from "./guard-error.ts";
import type { GuardOptions } from "./guard-options.ts";
import { aiStopReason, haltReasons } from "./halt.ts";
import { magicProblem } from "./magic.ts";
import { type NewOrder, prepareOpen, type QuickCheck } from "./previews/new-order.ts";
import { type OrderChange, prepareCancel, prepareModifyOrder } from "./previews/pending-order.ts";
import { type AutoRule, prepareAuto, prepareClose, prepareCloseMany, prepareModify } from "./previews/position.ts";
import type { Figures, Prepared } from "./previews/prepared.ts";
import { closeAll, QUICK_BURST_MS, type QuickBurst, type QuickOrder, quickOpen } from "./quick.ts";
import { recheckOpen } from "./recheck.ts";
import { type GuardStatus, guardStatus, type RiskBudget, riskBudget } from "./status.ts";

const HOUR_MS = 3_600_000;
const UNKNOWN_TOKEN = "unknown or already used confirm token; run the preview again";

export type ConfirmResult = Confirmed<TradeReply>;

/** What a caller asked for, as the audit log keeps it. */
export type Asked = { action: string; [field: string]: unknown };

interface ConfirmOptions {
  /** The check that a quick order passed a moment ago; the re-checks are left out while it still covers the order. */
  checked?: QuickCheck;
  /** Arranged beforehand, such as a conditional order that came true: nobody has to be at the computer for it. */
  arranged?: boolean;
}

/** What can be confirmed with a token. */
export interface Confirmable {
  token: string;
  expiresAt: number;
  account: string | undefined;
  /** The guard's, when the checks had passed. */
  era: number;
  /** "*" for positions of several symbols; empty for a bundle of several. */
  symbol: string;
}

export interface StoredPreview extends Confirmable {
  request: TradeRequest;
}

export function unknownToken(): GuardError {
  return new GuardError([UNKNOWN_TOKEN], { spent: true });
}

/**
 * The gate that every order to one account passes. What always holds:
 *
 * - Only a request that was checked and previewed is sent, exactly as it was previewed, and only on its confirmation.
 * - No order exceeds a limit. Confirmations take turns, and each sees what the one before has sent.
 * - Nothing is sent twice: a token is spent by the first attempt, whatever comes of it, and an order whose answer was
 *   lost counts as sent.
 * - In DRY_RUN nothing is sent, and what was begun in one mode never sends in the other.
 * - While trading by AI is paused, no AI sends anything.
 */
export class TradeGuard {
  readonly broker: Broker;
  /** Its owner overwrites the values in place. */
  readonly limits: RiskLimits;
  readonly audit: AuditLog;
  readonly opts: Readonly<GuardOptions>;
  quickBurst: QuickBurst | undefined;
  /** The ids that this guard has given to grids. */
  readonly gridIds = new Set<number>();

  #dryRun: boolean;
  /** Grows whenever all open previews are dropped; what was begun before that sends nothing any more. */
  #era = 0;
  readonly #previews = new Map<string, StoredPreview>();
  readonly #bundles = new Map<string, Bundle>();
  /** When the new orders of the last hour went out, those before the program's start included. */
  #opened: number[];
  #opens = 0;
  /** The tail of the queue of confirmations. */
  #turn: Promise<unknown> = Promise.resolve();

  constructor(broker: Broker, limits: RiskLimits, audit: AuditLog, opts: GuardOptions) {
    this.broker = broker;
    this.limits = limits;
    this.audit = audit;
    this.opts = opts;
    this.#dryRun = opts.dryRun;
    this.#opened = this.#openedBefore();
  }

  get mode(): ExecutionMode {
    return this.#dryRun ? "DRY_RUN" : "LIVE";
  }

  get era(): number {
    return this.#era;
  }

  /** How many new orders this guard has seen go out. */
  get opens(): number {
    return this.#opens;
  }

  /** For ages: it never goes back. */
  now(): number {
    return this.opts.now?.() ?? steadyNow();
  }

  timeOfDay(): number {
    return this.opts.now?.() ?? Date.now();
  }

  has(token: string): boolean {
    return this.#previews.has(token) || this.#bundles.has(token);
  }

  /** Drops what was previewed in the other mode: its readers were told that it would, or would not, be sent. */
  setDryRun(dryRun: boolean): void {
    if (dryRun === this.#dryRun) return;
    this.#dryRun = dryRun;
    this.forgetPreviews();
  }

  forgetPreviews(): number {
    const count = this.#previews.size + this.#bundles.size;
    this.#previews.clear();
    this.#bundles.clear();
    this.quickBurst = undefined;
    this.#era += 1;
    return count;
  }

  /** Ends work that was begun before all previews were dropped. */
  assertEra(era: number): void {
    if (era !== this.#era) throw unknownToken();
  }

  ordersLastHour(): number {
    const since = this.now() - HOUR_MS;
    this.#opened = this.#opened.filter((at) => at > since);
    return this.#opened.length;
  }

  /** Writes down a refusal; the caller throws it. */
  refusal(request: Asked | TradeRequest, symbol: string | undefined, reasons: readonly string[]): GuardError {
    const account = this.opts.account() ?? this.opts.accountKey;
    this.auditSafe("rejected", { action: request.action, symbol, request, detail: { reasons }, account });
    return new GuardError(reasons);
  }

  /** Never fails: what happened to an order must not be hidden by a row that can't be written. */
  auditSafe(outcome: AuditOutcome, entry: AuditRecord): string | undefined {
    try {
      this.audit.record(outcome, entry);
      return undefined;
    } catch (error) {
      const problem = errorText(error);
      this.opts.log?.(`the audit log could not be written (${outcome} ${entry.action}):`, problem);
      return problem;
    }
  }

  /** Keeps a checked request under a new token. */
  store<F extends Figures>({ request, symbol, figures }: Prepared<F>): TradePreview<F> {
    const stop = aiStopReason(this);
    if (stop) throw this.refusal(request, symbol, [stop]);
    const now = this.now();
    for (const [token, preview] of this.#previews) if (preview.expiresAt < now) this.#previews.delete(token);
    const preview = { ...this.#confirmable(), request, symbol };
    const answer = this.#offer(preview, request, figures);
    this.#previews.set(preview.token, preview);
    return answer;
  }

  /** Keeps previews that are confirmed together. `asked` is the request for all of them. */
  storeBundle<F extends Figures>(
    parts: Omit<Bundle, Exclude<keyof Confirmable, "symbol">>,
    asked: Asked,
    figures: F,
    logged: object = figures,
  ): TradePreview<F> {
    const bundle = { ...this.#confirmable(), ...parts };
    const answer = this.#offer(bundle, asked, figures, logged);
    this.#bundles.set(bundle.token, bundle);
    return answer;
  }

  #confirmable(): Omit<Confirmable, "symbol"> {
    const token = randomBytes(8).toString("hex");
    const expiresAt = this.now() + this.limits.confirm_ttl_seconds * 1000;
    return { token, expiresAt, account: this.opts.account(), era: this.#era };
  }

  /**
   * Writes the preview down and answers it. Nothing new is opened without its row, but a full disk must not keep a user
   * from closing and protecting what is open.
   */
  #offer<F extends Figures>(
    { token, symbol, account }: Confirmable,
    request: Asked | TradeRequest,
    figures: F,
    logged: object = figures,
  ): TradePreview<F> {
    const label = account && this.opts.accountLabel?.();
    const detail = { ...logged, account };
    const { action } = request;
    const unwritten = this.auditSafe("previewed", { token, action, symbol: symbol || "*", request, detail, account });
    if (unwritten && (action === "open" || action === "grid")) {
      throw new GuardError([
        `no new orders while the audit log can't be written (${unwritten}); closing, cancelling and moving stops still work`,
      ]);
    }
    return {
      mode: this.mode,
      ...(account && { account }),
      ...(label && { account_label: label }),
      ...figures,
      confirm_token: token,
      expires_in_s: this.limits.confirm_ttl_seconds,
      next: this.#next(),
    };
  }

  #next(): string {
    if (this.#dryRun) return "DRY_RUN is on: confirm_trade will only validate, no order is sent.";
    return callSource() === "terminal" && this.opts.terminalSends?.()
      ? "Automatic sending is on: check this preview against what the user asked, then call confirm_trade yourself."
      : "Show this preview to the user. Call confirm_trade only after the user explicitly approves it.";
  }

  /** Spends a token: whoever has its preview is the only one who can still confirm it. */
  take(token: string): StoredPreview {
    const preview = this.#previews.get(token);
    if (!preview) throw unknownToken();
    this.#previews.delete(token);
    return preview;
  }

  discard(tokens: Iterable<string>): void {
    for (const token of tokens) this.#previews.delete(token);
  }

  /** Confirmations take turns: two of them can't both pass the last free entry or the last order of the hour. */
  confirm(token: string, { checked, arranged }: ConfirmOptions = {}): Promise<ConfirmResult> {
    const asked = this.now();
    const result = this.#turn.then(() => {
      const bundle = this.#bundles.get(token);
      if (bundle) {
        this.#bundles.delete(token);
        return confirmBundle(this, bundle);
      }
      // Behind a long grid a check grows old.
      const isFresh = this.now() - asked < QUICK_BURST_MS;
      return this.confirmNow(this.take(token), { checked: isFresh ? checked : undefined, arranged });
    });
    this.#turn = result.catch(() => {});
    return result;
  }

  /** Confirms one preview inside the current turn. */
  async confirmNow(preview: StoredPreview, options: ConfirmOptions = {}): Promise<ConfirmResult> {
    const dryRun = this.#dryRun;
    const { token, request, symbol, account } = preview;
    const row = { token, action: request.action, symbol, request, account };
    const refuseFor = (reasons: readonly string[], told = reasons) => {
      if (reasons.length === 0) return;
      this.auditSafe("rejected", { ...row, detail: { reasons } });
      throw new GuardError(told);
    };
    const opens = request.action === "open";
    const refuseStopped = () => {
      if (preview.era !== this.#era) refuseFor([UNKNOWN_TOKEN]);
      refuseFor(haltReasons(this, opens, options.arranged));
    };
    const noteFailure = (outcome: "failed" | "unknown", error: unknown) =>
      this.auditSafe(outcome, { ...row, detail: { error: errorText(error) } });

    refuseStopped();
    if (this.now() > preview.expiresAt) refuseFor(["token expired"], [this.expiredText()]);
    refuseFor(this.#accountProblems(account));
    const problems = await this.#recheck(request, options.checked).catch((error) => {
      noteFailure("failed", error);
      throw error;
    });
    refuseFor(problems);
    // The checks took time: the mode, the limits or the pause may have changed meanwhile.
    refuseStopped();

    let result: TradeReply;
    try {
      result = await this.broker.trade(request, dryRun);
    } catch (error) {
      const lost = !dryRun && error instanceof NoAnswerError;
      noteFailure(lost ? "unknown" : "failed", error);
      if (!lost) throw error;
      if (opens) this.#countOpen();
      throw answerLost(error);
    }
    if (opens) this.#countOpen();
    const unwritten = this.auditSafe(dryRun ? "dry_run" : "executed", { ...row, detail: result });
    return {
      mode: dryRun ? "DRY_RUN" : "LIVE",
      executed: !dryRun,
      ...(dryRun ? { note: "DRY_RUN: the broker accepted the request, but nothing was sent." } : { fate: "sent" }),
      ...(unwritten && {
        audit_error: `the order went through, but the audit log could not be written (${unwritten})`,
      }),
      result,
    };
  }

  expiredText(): string {
    return `confirm token expired after ${this.limits.confirm_ttl_seconds} s; run the preview again`;
  }

  #accountProblems(previewed: string | undefined): string[] {
    const connected = this.opts.account();
    if (!previewed || previewed === connected) return [];
    return [
      connected
        ? `the MT5 account changed since the preview (${previewed} -> ${connected}); run the preview again`
        : `the EA of account ${previewed} is not connected; reconnect it and run the preview again`,
    ];
  }

  async #recheck(request: TradeRequest, checked: QuickCheck | undefined): Promise<string[]> {
    const problems = request.action === "open" && !this.#covers(checked) ? await recheckOpen(this, request) : [];
    if (problems.length > 0) return problems;
    const unmarked = await magicProblem(this);
    return unmarked ? [unmarked] : [];
  }

  /** A quick order's check covers as many orders as there were free entries, whoever has taken them since. */
  #covers(check: QuickCheck | undefined): boolean {
    return check !== undefined && this.#opens - check.opens < check.free;
  }

  #countOpen(): void {
    this.#opens += 1;
    this.#opened.push(this.now());
  }

  /** What the audit log knows of the last hour: a restart must not lift a limit. */
  #openedBefore(): number[] {
    const { accountKey, log } = this.opts;
    if (!accountKey) return [];
    const now = this.now();
    const clock = this.timeOfDay();
    try {
      return this.audit.opened(accountKey, HOUR_MS).map((at) => now - Math.max(0, clock - at));
    } catch (error) {
      log?.("the orders of the last hour could not be read from the audit log:", errorText(error));
      return [];
    }
  }

  /** Checks again when the limits or the mode changed during the checks. */
  async #preview<F extends Figures>(prepare: () => Promise<Prepared<F>>): Promise<TradePreview<F>> {
    for (;;) {
      const era = this.#era;
      const prepared = await prepare();
      if (era === this.#era) return this.store(prepared);
    }
  }

  previewOpen(order: NewOrder) {
    return this.#preview(() => prepareOpen(this, order));
  }

  /** Without a volume the whole position. */
  previewClose(ticket: number, volume?: number) {
    return this.#preview(() => prepareClose(this, ticket, volume));
  }

  previewCloseMany(tickets: readonly number[], onlyProfit = false) {
    return this.#preview(() => prepareCloseMany(this, tickets, onlyProfit));
  }

  /** 0 removes a level, an absent one stays. */
  previewModify(ticket: number, sl?: number, tp?: number) {
    return this.#preview(() => prepareModify(this, ticket, { sl, tp }));
  }

  previewModifyOrder(ticket: number, change: OrderChange) {
    return this.#preview(() => prepareModifyOrder(this, ticket, change));
  }

  previewAuto(ticket: number, rule: AutoRule) {
    return this.#preview(() => prepareAuto(this, ticket, rule));
  }

  previewCancel(ticket: number) {
    return this.#preview(() => prepareCancel(this, ticket));
  }

  previewGrid(request: GridRequest) {
    return previewGrid(this, request);
  }

  listGrids() {
    return listGrids(this);
  }

  previewGridAction(gridId: number, action: GridAction, sl?: number, tp?: number) {
    return previewGridAction(this, gridId, action, { sl, tp });
  }

  previewBulkAction(request: BulkActionRequest) {
    return previewBulkAction(this, request);
  }

  status(): Promise<GuardStatus> {
    return guardStatus(this);
  }

  budget(): Promise<RiskBudget> {
    return riskBudget(this);
  }

  bracket(request: BracketRequest): Promise<Bracket> {
    return placeBracket(this, request);
  }

  quickOpen(order: QuickOrder): Promise<ConfirmResult> {
    return quickOpen(this, order);
  }

  closeAll(onlyProfit = false) {
    return closeAll(this, onlyProfit);
  }

  /** The break-even and trailing rules that the expert applies now. */
  autoRules(): Promise<unknown> {
    return this.broker.getAutoRules();
  }

  condRequest(order: NewOrder): CondOrder {
    return condRequest(this, order);
  }

  condGuard() {
    return condGuard(this);
  }

  condProblems(symbol: string, volume: number): Promise<string[]> {
    return condProblems(this, symbol, volume);
  }

  /** What became of a conditional order; one that the expert sent, or may have sent, counts in the hour. */
  condRecord(
    outcome: AuditOutcome,
    id: number,
    symbol: string,
    request: unknown,
    detail: unknown,
    source?: CallSource,
  ): void {
    if (outcome === "executed" || outcome === "unknown") this.#countOpen();
    this.audit.record(outcome, { token: `cond-${id}`, action: "open", symbol, request, detail, source });
  }
}
