import { randomBytes } from "node:crypto";
import type { Condition } from "../../shared/condition-text.ts";
import { errorText } from "../../shared/error-text.ts";
import { recordOf } from "../../shared/is-record.ts";
import type { NotMeant, PreviewSubject, SentOrder, TradePreview } from "../../shared/orders.ts";
import { because, Refusal, reasonsOf, refuse, remarks } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf, type OrderFate } from "../../shared/result.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { EaAutoRule, SymbolInfo, TradeReply, TradeRequest } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { chooseByLimits } from "../broker/symbol-names.ts";
import { byAi, isAi, OWNER, sourceOf, theCall } from "../call/call.ts";
import { whyNot } from "../call/may.ts";
import { steadyNow } from "../steady-clock.ts";
import { type AuditLog, type AuditOutcome, type AuditRecord, conditionalToken } from "../store/audit.ts";
import { isHeldOnce, leftBehind, newOrderOf, openedOrder, type Sender, stillStanding } from "./also-sent.ts";
import { type AutoRule, keptRules } from "./auto-stops.ts";
import { type Bracket, type BracketRequest, placeBracket } from "./bracket.ts";
import { type BulkActionRequest, previewBulkAction } from "./bundles/bulk.ts";
import { type Bundle, bundleRow } from "./bundles/bundle.ts";
import { type BracketSending, holdBack } from "./bundles/end-sending.ts";
import { previewGrid } from "./bundles/grid.ts";
import { type GridAction, listGrids, previewGridAction } from "./bundles/grid-groups.ts";
import type { GridRequest } from "./bundles/grid-legs.ts";
import { confirmBundle } from "./bundles/send-bundle.ts";
import { blockedWarnings } from "./checks.ts";
import { type CondEnd, type CondOrder, condGuard, condProblems, condRequest } from "./conditional.ts";
import { type ConfirmResult, confirmNow, previewRow } from "./confirm.ts";
import { corrects, noLongerAsked } from "./corrected.ts";
import { confirmNoted } from "./cut-requests.ts";
import { Declined, doneBy } from "./declined.ts";
import { addWarnings } from "./filled.ts";
import type { GuardOptions } from "./guard-options.ts";
import { aiStopReason } from "./halt.ts";
import { MarginRoom } from "./margin-room.ts";
import { type Confirmable, OpenPreviews, type StoredPreview } from "./open-previews.ts";
import { changeRests } from "./order-rest.ts";
import { lookForOthersNow, OthersEntries } from "./others-entries.ts";
import { OwnCloses } from "./own-closes.ts";
import { type NewOrder, prepareOpen } from "./previews/new-order.ts";
import { prepareCancel, prepareModifyOrder } from "./previews/pending-order.ts";
import { prepareAuto, prepareClose, prepareCloseMany, prepareModify } from "./previews/position.ts";
import type { Figures, OrderChange, Prepared } from "./previews/prepared.ts";
import { closeAll, type QuickBurst, type QuickOrder, quickOpen } from "./quick.ts";
import type { QuickCheck } from "./quick-check.ts";
import { agreeTo, asksAgain, type ShownLots } from "./recheck.ts";
import { SentOrders } from "./sent-orders.ts";
import { type GuardStatus, guardStatus, type RiskBudget, riskBudget } from "./status.ts";
import { goesAtOnce, Turns } from "./turns.ts";
import { UnlistedEntries } from "./unlisted.ts";
import { UnnoticedOrders } from "./unnoticed.ts";
import { ToldFirst } from "./unread.ts";
import { UnsureOrders } from "./unsure-orders.ts";

/** Nobody reads a slip and answers it within this time. */
const ASKING_MS = 10_000;
/** A slip of which the window hasn't told for longer isn't in sight any more. */
const SIGHT_MS = 1500;
/** What a slip has told for a shorter time, nobody has read as they press. */
const READ_MS = 1000;

/** For how long its user could have read the slip by then. */
function inSight({ seen }: NonNullable<StoredPreview["toldNo"]>, now: number): number {
  if (!seen) return 0;
  const since = now - seen.at;
  return since > SIGHT_MS ? seen.ms : seen.ms + since;
}

/** What a caller asked for, as the audit log keeps it. */
export type Asked = { action: string; [field: string]: unknown };

function aboutOf(request: Asked | TradeRequest, symbol: string): PreviewSubject {
  const { action } = request;
  const { side, type, kind = type, order_types, ticket, grid_id } = request as PreviewSubject & { kind?: string };
  return { action, symbol, side, type: kind, order_types, ticket, grid_id };
}

type Price = Pick<SymbolInfo, "symbol" | "bid" | "ask" | "spread">;

/**
 * The gate that every order to one account passes. What always holds:
 *
 * - Only a request that was checked and previewed is sent, exactly as it was previewed, and only on its confirmation.
 * - No order exceeds a limit. Confirmations take turns, and each sees what the one before has sent.
 * - Nothing is sent twice: a token is spent by the first attempt, whatever comes of it, and an order whose answer was
 *   lost counts as sent, also when it was lost with the program. Only what has sent nothing and may be asked for again leaves
 *   the token for the next attempt (`asksAgain`).
 * - Nothing leaves after its user has declined it.
 * - An order is sent by its user, or by the very caller who prepared it; see `core/call/may.ts`.
 * - No new order is judged by a figure that can't be read; closing, cancelling and protecting need none of those.
 * - Closing, cancelling and protecting wait for no other order; see `Turns`.
 * - In DRY_RUN nothing is sent, and what was begun in one mode never sends in the other. Only the total target of a grid still
 *   reaches the expert, for the orders that have left.
 * - While trading by AI is paused, no AI sends anything.
 */
export class TradeGuard {
  readonly broker: Broker;
  /** The runtime overwrites the values in place when the limits change. */
  readonly limits: RiskLimits;
  readonly audit: AuditLog;
  readonly opts: Readonly<GuardOptions>;
  readonly previews = new OpenPreviews();
  readonly turns = new Turns();
  readonly sent: SentOrders;
  readonly unsure = new UnsureOrders((tokens) => this.#keepTold(tokens));
  readonly others = new OthersEntries((order) => this.#noteSent("mt5", order));
  readonly unlisted: UnlistedEntries;
  readonly closes = new OwnCloses();
  readonly declined: Declined;
  readonly toldFirst = new ToldFirst();
  readonly #unnoticed = new UnnoticedOrders();
  /** The refusals that stand in the log. */
  readonly #written = new WeakSet<Refusal>();
  quickBurst: QuickBurst | undefined;
  readonly marginRoom = new MarginRoom();
  /** The latest price that the expert has told of the symbol on the chart or of a burst, and when. */
  lastPrice: (Price & { at: number }) | undefined;
  /** The ids that this guard has given to grids. */
  readonly gridIds = new Set<number>();
  /** Those that are being sent. */
  readonly brackets = new Set<BracketSending>();
  /** How often somebody has closed all positions. */
  closedAll = 0;

  #dryRun: boolean;

  constructor(broker: Broker, limits: RiskLimits, audit: AuditLog, opts: GuardOptions) {
    this.broker = broker;
    this.limits = limits;
    this.audit = audit;
    this.opts = opts;
    this.#dryRun = opts.dryRun;
    this.sent = new SentOrders(this);
    this.unlisted = new UnlistedEntries(this);
    this.declined = new Declined(this);
    chooseByLimits(broker, limits);
  }

  get mode(): ExecutionMode {
    return this.#dryRun ? "DRY_RUN" : "LIVE";
  }

  get era(): number {
    return this.previews.era;
  }

  /** The time for measuring ages; it never goes back. */
  now(): number {
    return this.opts.now?.() ?? steadyNow();
  }

  timeOfDay(): number {
    return this.opts.now?.() ?? Date.now();
  }

  /** `at`: when it was asked for, or pushed. */
  notePrice({ symbol, bid, ask, spread }: Price, at = this.now()): void {
    if (!this.lastPrice || this.lastPrice.at <= at) this.lastPrice = { symbol, bid, ask, spread, at };
  }

  has(token: string): boolean {
    return this.previews.has(token);
  }

  /** Changes the mode and drops all previews: their readers were told that the order would, or would not, be sent. */
  setDryRun(dryRun: boolean): void {
    if (dryRun === this.#dryRun) return;
    if (dryRun) this.#noteCutShort();
    this.#dryRun = dryRun;
    this.forgetPreviews(true);
  }

  forgetPreviews(modeChanged = false): number {
    this.quickBurst = undefined;
    this.marginRoom.forget();
    return this.previews.forget(modeChanged);
  }

  /** Throws if all previews were dropped since the caller's work began. */
  assertEra(era: number): void {
    if (era !== this.era) throw new Refusal([this.previews.whyOver(era)], { spent: true });
  }

  ordersLastHour(): number {
    return this.sent.lastHour();
  }

  /** Writes down a refusal; the caller throws it. */
  refusal(request: Asked | TradeRequest, symbol: string | undefined, reasons: readonly Reason[]): Refusal {
    const account = this.opts.account() ?? this.opts.accountKey;
    this.auditSafe("rejected", {
      action: request.action,
      symbol,
      request,
      detail: remarks("reasons", reasons),
      account,
    });
    const refusal = new Refusal(reasons);
    this.#written.add(refusal);
    return refusal;
  }

  /** The confirmation of this preview was refused before it came here. */
  noteTurnedAway(preview: StoredPreview | Bundle, error: unknown): void {
    if (!(error instanceof Refusal) || this.#written.has(error)) return;
    this.refusal("legs" in preview ? preview.asked : preview.request, preview.symbol, reasonsOf(error));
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

  /** On a full disk, their user is only told once more after the next start. */
  #keepTold(tokens: readonly string[]): void {
    try {
      this.audit.lost.noteTold(this.opts.accountKey ?? "", tokens);
    } catch (error) {
      this.opts.log?.("what became known of lost orders could not be written down:", errorText(error));
    }
  }

  /** Keeps a checked request under a new token. */
  store<F extends Figures>({ figures, removedAfter, ...prepared }: Prepared<F>): TradePreview<F> {
    const { request, symbol } = prepared;
    const stop = aiStopReason(this, prepared.raisesRisk);
    if (stop) throw this.refusal(request, symbol, [stop]);
    this.previews.sweep(this.now());
    const preview = { ...this.#confirmable(figures, removedAfter), ...prepared };
    const { bracket } = preview;
    const answer = this.#offer(preview, request, figures, bracket ? { ...figures, bracket } : figures);
    this.previews.keep(preview);
    return answer;
  }

  /** Keeps previews that are confirmed together. `asked` is the request for all of them. */
  storeBundle<F extends Figures>(
    parts: Omit<Bundle, Exclude<keyof Confirmable, "symbol"> | "asked">,
    asked: Asked,
    figures: F,
    removedAfter?: number,
  ): TradePreview<F> {
    const bundle = { ...this.#confirmable(figures, removedAfter), ...parts, asked };
    const legs = parts.legs.map((leg) => leg.preview.token);
    const answer = this.#offer(bundle, asked, figures, { legs });
    this.previews.keep(bundle);
    return answer;
  }

  /** An order that the broker removes `removedAfter` so many minutes can't be sent any more by then. */
  #confirmable(
    { order, estimated_result: result = 0 }: Figures,
    removedAfter = Number.POSITIVE_INFINITY,
  ): Omit<Confirmable, "symbol"> {
    const token = randomBytes(8).toString("hex");
    const standsFor = Math.min(this.limits.confirm_ttl_seconds, removedAfter * 60);
    const at = this.now();
    const gain = result > 0 ? { result, at } : undefined;
    const expiresAt = at + standsFor * 1000;
    const { by, begun: madeIn, press } = theCall();
    return { token, order, by, madeIn, press, standsFor, expiresAt, account: this.opts.account(), era: this.era, gain };
  }

  /**
   * Writes the preview down and answers it. Nothing new is opened without its row, but a full disk must not keep a user
   * from closing and protecting what is open. `logged` stands there instead of the figures of the same names.
   */
  #offer<F extends Figures>(
    preview: StoredPreview | Bundle,
    request: Asked | TradeRequest,
    figures: F,
    logged?: object,
  ): TradePreview<F> {
    const { token, symbol, standsFor, account } = preview;
    const label = account && this.opts.accountLabel?.();
    const about = aboutOf(request, symbol);
    const { action } = about;
    const afterNo = this.#warnOfNo(preview, figures);
    if (afterNo) preview.toldNo = { at: this.now() };
    const told = { ...figures, ...afterNo };
    const replaced = noLongerAsked(this, preview);
    const isRead = newOrderOf(preview) && !byAi();
    const unnoticed = isRead ? stillStanding(this, this.#unnoticed.like(about, this.now()), symbol) : [];
    if (unnoticed.length > 0) preview.alsoSent = unnoticed;
    const detail = { ...told, ...logged, account };
    const unwritten = this.auditSafe("previewed", { token, action, symbol: symbol || "*", request, detail, account });
    if (unwritten && (action === "open" || action === "grid")) throw refuse("log_unwritten", { cause: unwritten });
    return {
      mode: this.mode,
      about,
      ...(account && { account }),
      ...(label && { account_label: label }),
      ...told,
      ...(preview.alsoSent && { also_sent: preview.alsoSent }),
      confirm_token: token,
      expires_in_s: standsFor,
      next: replaced ? `${this.#next()} ${replaced}` : this.#next(),
    };
  }

  /**
   * A no of a moment ago is told to an AI that may send this by itself, and to its user. What any other prepares goes out by
   * its user's press alone.
   */
  #warnOfNo(preview: StoredPreview | Bundle, { why = [] }: Figures) {
    if (this.declined.last(doneBy(preview)) === undefined) return undefined;
    if (whyNot({ do: "send an order", preparedBy: preview.by }, this.opts.rules())) return undefined;
    return remarks("warnings", [because("declined_before"), ...why]);
  }

  /**
   * Why an AI may not send this yet, after its user's no. It may once it has read of that in this very preview, and its user
   * could read its slip. `confirmed`: when it has asked to send the preview, which may have waited for its turn since.
   */
  #afterNo(preview: StoredPreview | Bundle, confirmed: number): Reason | undefined {
    const deed = doneBy(preview);
    const no = this.declined.last(deed);
    if (no === undefined) return undefined;
    const { by, begun } = theCall();
    const { toldNo, madeIn } = preview;
    const isTold = toldNo && toldNo.at >= no && madeIn !== begun && !(by.kind === "ai" && by.click);
    if (!isTold) return this.declined.askFirst(deed);
    const wait = ASKING_MS - inSight(toldNo, confirmed);
    return wait > 0 ? because("declined_just_told", { seconds: Math.ceil(wait / 1000) }) : undefined;
  }

  /** The slip with this token stands in sight of its user. Told every second, for as long as that lasts. */
  slipShown(token: string): void {
    const { toldNo } = this.previews.find(token) ?? {};
    if (toldNo) toldNo.seen = { ms: inSight(toldNo, this.now()), at: this.now() };
  }

  #next(): string {
    if (sourceOf() === "chat") {
      const does = this.#dryRun ? "only validates it, as DRY_RUN is on" : "sends it";
      return `The user sees this preview as a slip, and only a press there ${does}: ask them to check it.`;
    }
    if (this.#dryRun) return "DRY_RUN is on: confirm_trade will only validate, no order is sent.";
    if (sourceOf() !== "terminal" || !this.opts.rules().terminalSends) {
      return "Show this preview to the user. Call confirm_trade only after the user explicitly approves it.";
    }
    return theCall().thread?.orderlessTask?.()
      ? "Check this preview against what the user asked, then call confirm_trade yourself: a new order of the scheduled task that you work for then waits for its user in the slip of the app's window, and closing goes out at once."
      : "Automatic sending is on: check this preview against what the user asked, then call confirm_trade yourself. If they asked to see it first, show it and wait for their yes.";
  }

  /**
   * Confirmations take turns: two of them can't both pass the last free entry or the last order of the hour. `clicked`: what
   * the market stood at as its user said yes; `shown`: how many lots the slip said that each position holds.
   */
  confirm(token: string, checked?: QuickCheck, clicked?: number, shown?: ShownLots): Promise<ConfirmResult> {
    const confirmed = this.previews.find(token);
    const confirmedAt = this.now();
    const { by } = theCall();
    const isPress = by.kind === "owner" || (by.kind === "ai" && by.click);
    const waits = isPress && confirmed && this.turns.isTaken && !goesAtOnce(confirmed);
    if (waits) this.opts.onTurn?.(token, false);
    if (confirmed) confirmed.awaitsTurn = true;
    return this.turns.take(confirmed, async () => {
      if (confirmed && isHeldOnce(confirmed)) await lookForOthersNow(this);
      if (confirmed) confirmed.awaitsTurn = false;
      if (waits) this.opts.onTurn?.(token, true);
      this.#checkSender(token, confirmedAt);
      return this.previews.spend(token, async (preview) => {
        if (preview.onlyUserSends && !preview.declined)
          this.declined.takeBack(preview.by, { ...doneBy(preview), of: token });
        let fate: OrderFate | undefined;
        try {
          const answer = await this.#send(preview, checked, clicked, shown);
          ({ fate } = answer);
          addWarnings(answer.result, await changeRests(this, preview));
          if (answer.mode === "DRY_RUN") addWarnings(answer.result, await blockedWarnings(this));
          return answer;
        } catch (error) {
          fate = fateOf(error);
          throw error;
        } finally {
          const hasLeft = fate === "sent" || fate === "unknown";
          const order = hasLeft ? newOrderOf(preview) : undefined;
          if (order) this.#noteSent(preview.by, { ...order, ...(fate === "unknown" && { unsure: true }) });
          if (hasLeft) this.declined.addCancelled(preview);
        }
      });
    });
  }

  async #send(
    preview: StoredPreview | Bundle,
    checked?: QuickCheck,
    clicked?: number,
    shown?: ShownLots,
  ): Promise<ConfirmResult> {
    try {
      if ("legs" in preview) return await confirmBundle(this, preview, clicked);
      preview.clicked = clicked ?? preview.clicked;
      if (shown && !byAi()) agreeTo(preview, shown);
      const answer = await confirmNoted(this, preview, () => confirmNow(this, preview, checked));
      this.closes.end(preview, "sent", this.now());
      return answer;
    } catch (error) {
      if (asksAgain(preview, reasonsOf(error)) && !preview.declined) this.previews.keep(preview);
      if (!("legs" in preview)) this.closes.end(preview, fateOf(error), this.now());
      throw error;
    }
  }

  #noteSent(by: Sender, order: SentOrder): void {
    const account = this.opts.accountKey;
    const sent = { ...order, ...(account && { account }) };
    this.#unnoticed.note(by, sent, this.now());
    this.opts.onNewOrder?.(by, sent);
  }

  /** Refuses a caller who may not send the order, before its token is spent: the order still waits for its user. */
  #checkSender(token: string, confirmedAt: number): void {
    const preview = this.previews.find(token);
    if (!preview) return;
    const expired = this.expired(preview);
    const isOver = preview.declined || expired;
    const isHeld = preview.onlyUserSends && !preview.left && !isOver && byAi();
    // Whoever has ended it, or has paused the AIs, reads that, and not of a no that came with it.
    const isEnded = isOver || aiStopReason(this) || (newOrderOf(preview) && theCall().revoked?.());
    const atOnce = preview.madeIn === theCall().begun;
    const opens = newOrderOf(preview) !== undefined;
    const notTheirs = whyNot({ do: "send an order", preparedBy: preview.by, atOnce, opens }, this.opts.rules());
    const reason = isHeld
      ? because("slip_unread")
      : ((notTheirs && (expired ?? notTheirs)) ??
        (isEnded ? undefined : this.#afterNo(preview, confirmedAt)) ??
        leftBehind(this, preview) ??
        (isEnded ? undefined : (this.#sentUnseen(preview, confirmedAt) ?? this.#corrected(preview))));
    if (!reason) return;
    this.#reject(preview, remarks("reasons", [reason]));
    throw new Refusal([reason]);
  }

  /**
   * An AI may have been sending the same order as its user pressed in the slip, which had yet to tell them. They are asked
   * once more, and read of it by then.
   */
  #sentUnseen(preview: StoredPreview | Bundle, pressed: number): Reason | undefined {
    const order = newOrderOf(preview);
    const { by, inSlip } = theCall();
    if (by.kind !== "owner" || !inSlip || !order) return undefined;
    const { symbol, expiresAt, standsFor } = preview;
    const since = Math.max(pressed - READ_MS, expiresAt - standsFor * 1000);
    const sent = stillStanding(this, this.#unnoticed.like(order.about, this.now(), since), symbol);
    const others = sent.map(({ by = "", order }) => ({ by, order }));
    return others.length > 0 ? because("order_left_behind", { symbol, prepared: [], sent: [], others }) : undefined;
  }

  /** An AI that confirms its earlier preview may have mixed up the tokens. It is told once: asked again, it means this one. */
  #corrected(preview: StoredPreview | Bundle): Reason | undefined {
    const { by, arranged } = theCall();
    const { corrected, order } = preview;
    if (!corrected || by.kind !== "ai" || by.click || arranged) return undefined;
    preview.corrected = undefined;
    return because("preview_corrected", { order, newer: corrected.order, token: corrected.token });
  }

  #reject(preview: StoredPreview | Bundle, detail: object): void {
    const row = "legs" in preview ? bundleRow(preview) : previewRow(preview);
    this.auditSafe("rejected", { ...row, detail });
  }

  /**
   * An AI that previews the very same order once more means one order, and its user has seen one slip: the earlier preview no
   * longer holds. Who is to have two asks for the second once the first was sent. One that does something else to the same
   * position or order mostly corrects the earlier one. Answers the tokens that no longer hold.
   */
  replaceEarlier(token: string): string[] {
    const preview = this.previews.find(token);
    if (preview?.by.kind !== "ai") return [];
    const repeated = this.previews.repeatedBy(preview);
    for (const earlier of repeated) {
      earlier.declined = because("preview_repeated");
      this.#reject(earlier, remarks("reasons", [earlier.declined]));
    }
    const { order } = preview;
    for (const earlier of this.previews.openOf(preview.by)) {
      if (!earlier.awaitsTurn && corrects(preview, earlier)) earlier.corrected = { token, order };
    }
    return repeated.map((earlier) => earlier.token);
  }

  /** The user's no: nothing more leaves with this token. Answers whether it came too late for some or all of the order. */
  decline(token: string, how?: NotMeant): boolean {
    const preview = this.previews.find(token) ?? (how ? undefined : this.previews.past(token));
    if (!preview) return false;
    if (how && how !== "over" && preview.left) return true;
    if (how === "unread") {
      preview.onlyUserSends = true;
      this.declined.add(preview.by, { ...doneBy(preview), of: token });
      return false;
    }
    // Why it can't be sent is known already.
    if ((how === "cut" || how === "gone" || how === "over") && preview.declined && !preview.left) return false;
    const isPaused = this.opts.rules().pause?.by === "user";
    const codes = {
      replaced: "slip_replaced",
      cut: "slip_cut",
      paused: "withdrawn_by_pause",
      gone: "slip_gone",
      over: "preview_over",
    } as const;
    const notMeant = how && codes[how];
    // Who puts away what has run out may want it anew, or not at all: its AI has to ask.
    const no = this.expired(preview) ? "declined_late" : "declined";
    const unsent = isPaused ? "withdrawn_by_pause" : (notMeant ?? no);
    const reason = because(preview.left ? "sending_stopped" : unsent);
    holdBack(preview, reason);
    if (preview.left) {
      if (!how) this.declined.add(preview.by, doneBy(preview));
      return true;
    }
    // The pause of an AI is no answer of its user's.
    if (unsent === no || isPaused) this.declined.add(preview.by, doneBy(preview));
    this.#reject(preview, remarks("reasons", [reason]));
    return false;
  }

  /**
   * Its user has paused the orders of AIs. Of what these have prepared, the rest stays unsent also where its user had sent it
   * off, but for what closes and protects.
   */
  notePause(): void {
    for (const bundle of this.#noteCutShort()) holdBack(bundle, because("sending_stopped"));
  }

  /** Its user ends what AIs were sending: that says no to the rest. Answers the bundles among these. */
  #noteCutShort(): Bundle[] {
    const going = this.previews.bundles().filter((one) => isAi(one.by) && !one.declined && !goesAtOnce(one));
    const coming = [...this.brackets].flatMap((bracket) => bracket.coming());
    this.declined.addEnded([...going, ...coming], OWNER);
    return going;
  }

  /** Why it can't be confirmed, once it has stood too long. */
  expired({ standsFor, expiresAt }: Confirmable): Reason | undefined {
    return this.now() > expiresAt ? because("preview_expired", { seconds: standsFor }) : undefined;
  }

  /** Checks again when the limits or the mode changed during the checks. */
  async #preview<F extends Figures>(prepare: () => Promise<Prepared<F>>): Promise<TradePreview<F>> {
    for (;;) {
      const era = this.era;
      const prepared = await prepare();
      if (era === this.era) return this.store(prepared);
    }
  }

  /** `ofGrid`: what its stop means for the day is told of the whole grid. */
  previewOpen(order: NewOrder, ofGrid?: boolean) {
    return this.#preview(() => prepareOpen(this, order, false, ofGrid));
  }

  /** Without a volume the whole position. `unread`: it is confirmed at once. */
  previewClose(ticket: number, volume?: number, unread?: boolean) {
    return this.#preview(() => prepareClose(this, ticket, volume, unread));
  }

  /**
   * `unread`: it is confirmed at once, by whoever has just read the lists. `ofAll`: these were all that its user saw, and more may
   * have opened since.
   */
  previewCloseMany(tickets: readonly number[], onlyProfit = false, unread?: boolean, ofAll?: boolean) {
    return this.#preview(() => prepareCloseMany(this, tickets, onlyProfit, unread, ofAll));
  }

  /** 0 removes a level, an absent one stays. `ofGrid`: it is changed with its whole grid. */
  previewModify(ticket: number, sl?: number, tp?: number, rules?: readonly EaAutoRule[], ofGrid?: boolean) {
    return this.#preview(() => prepareModify(this, ticket, { sl, tp }, rules, ofGrid));
  }

  previewModifyOrder(ticket: number, change: OrderChange, ofGrid?: boolean) {
    return this.#preview(() => prepareModifyOrder(this, ticket, change, ofGrid));
  }

  /** `ruled`: the rule that the position had when its caller decided on this one, where that was before now. */
  previewAuto(ticket: number, rule: AutoRule, ruled?: AutoRule) {
    return this.#preview(() => prepareAuto(this, ticket, rule, ruled));
  }

  /** `isListed`: its caller has just read the lists. */
  previewCancel(ticket: number, isListed?: boolean) {
    return this.#preview(() => prepareCancel(this, ticket, isListed));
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

  budget(asked?: Parameters<typeof riskBudget>[1]): Promise<RiskBudget> {
    return riskBudget(this, asked);
  }

  bracket(request: BracketRequest): Promise<Bracket> {
    return this.turns.opens(placeBracket(this, request));
  }

  quickOpen(order: QuickOrder): Promise<ConfirmResult> {
    return this.turns.opens(quickOpen(this, order));
  }

  closeAll(onlyProfit = false) {
    return closeAll(this, onlyProfit);
  }

  /** The break-even and trailing rules that the expert applies now, or gets again. */
  autoRules() {
    return keptRules(this);
  }

  condRequest(order: NewOrder): CondOrder {
    return condRequest(this, order);
  }

  condGuard() {
    return condGuard(this);
  }

  condProblems(symbol: string, volume: number): Promise<Reason[]> {
    return condProblems(this, symbol, volume);
  }

  /** This conditional order waits from now on: an order that somebody has prepared may be meant to be the same. */
  condSet(id: number, order: NewOrder, condition: Condition): void {
    if (this.#dryRun) return;
    this.#noteSent(theCall().by, { ...openedOrder(order, order.symbol, conditionalToken(id)), condition });
  }

  /** What became of a conditional order; one that the expert sent, or may have sent, counts in its hour. */
  condRecord(outcome: AuditOutcome, { id, ...end }: CondEnd): void {
    if (outcome === "executed" || outcome === "unknown") this.sent.add(false, end.at);
    if (outcome === "executed") {
      const { order, fill_price } = recordOf(end.detail) as TradeReply;
      if (order) this.unlisted.sent(order, end.request, fill_price);
    }
    if (outcome === "unknown") {
      const token = conditionalToken(id);
      this.unsure.leave({ ...end.request, token });
      this.unsure.lose(token, this.now());
    }
    if (outcome === "executed" || outcome === "unknown") {
      this.#noteSent(theCall().by, openedOrder(end.request, end.symbol, conditionalToken(id)));
    }
    this.audit.recordSoon(outcome, { ...end, token: conditionalToken(id), action: "open" });
  }
}
