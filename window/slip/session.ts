import { deedOf } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import {
  type BundleProgress,
  type BundleStep,
  type ConfirmResult,
  countReply,
  type NotMeant,
  type SentOrder,
  type SlipOffer,
} from "../../shared/orders.ts";
import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { AccountView, AiPause, ExecutionMode } from "../../shared/status.ts";
import { type Actor, actorNow, aiOf } from "../base/data/actor.ts";
import { slipOpened } from "../base/data/set-off.ts";
import type { CallTool, ToolFailure } from "../base/data/tools.ts";
import { problemList } from "../base/errors.ts";
import { emit } from "../base/state/events.ts";
import type { SlipOrder, SlipRequest } from "./open-slip.ts";
import { marketEntry, type SlipPreview, shownLots } from "./preview.ts";
import { readLate } from "./read-late.ts";
import { isSuperseded } from "./superseded.ts";

const RECENT_STEPS = 4;
/** An answer to an order usually comes sooner. */
export const LATE_MS = 3000;
/** By then the gate has begun to check what a press opens, or the window or the program hung, and it doesn't go any more. */
export const PRESS_MS = 5000;
/** The least time in which anybody sees that an AI has put something else under their hand. */
const SEEN_MS = 1000;
/** What is known by now of a request whose answer was lost, and that hasn't done what was asked. */
const UNDONE = [
  "lost_order_absent",
  "lost_request_undone",
  "lost_change_undone",
  "lost_closes_undone",
  "order_closed",
] as const;
/** How long after its answer was lost an order may still arrive. */
const ARRIVES_MS = 10_000;

export interface SlipProgressState {
  since: number;
  /** For what was sent before it. */
  waits: boolean;
  /** When its turn came. */
  begun: number;
  last: BundleProgress | undefined;
  /** The last few steps, oldest first. */
  recent: readonly BundleStep[];
  /** Steps without an answer: they count as failed in the reports, but may have gone through. */
  unsure: number;
}

export type SlipPhase =
  | { at: "previewing" }
  | { at: "ready"; preview: SlipPreview; until: number }
  | { at: "rejected"; preview?: SlipPreview; error: string; why?: readonly Reason[] }
  | { at: "confirming"; preview: SlipPreview; progress: SlipProgressState }
  /** All of it happened between `since` and `until`. */
  | { at: "done"; preview: SlipPreview; answer: ConfirmResult; since: number; until: number }
  /** `unsure`: the order may have gone through all the same. */
  | { at: "failed"; preview: SlipPreview; error: string; why?: readonly Reason[]; unsure: boolean; when: number };

/**
 * Why a press has sent nothing: it was held up for too long, the position had changed right before, or an AI's order like this
 * one had just gone out.
 */
export type SlipMiss = "held up" | "changed" | "also sent";

/** What of the app's status an open slip depends on. */
export interface SlipSurroundings {
  accounts: readonly AccountView[];
  active: string | undefined;
  mode: ExecutionMode;
  /** The pause of AI orders, while there is one. */
  pause?: Pick<AiPause, "by" | "ais" | "at">;
}

export interface SlipOutside {
  call: CallTool;
  /** Withdraws a token, or tells what became of its slip instead of a no; answers whether its order has left already. */
  decline(token: string, how?: NotMeant): Promise<boolean>;
  /** The user has read what became of this order. */
  read(token: string): void;
  /** Until the user is through with what they are on the way to; nothing if they rest. */
  userOnWay(): Promise<unknown> | undefined;
  /** Until the user is through with what they are writing, or have open to act on; nothing without either. */
  userBusy(): Promise<unknown> | undefined;
  now(): number;
}

export const secondsLeft = (phase: SlipPhase, now: number): number =>
  phase.at === "ready" ? Math.max(0, Math.round((phase.until - now) / 1000)) : 0;

/** How many of its orders may have left by now: what the price does since says nothing about those. */
export function mayHaveLeft(phase: SlipPhase): number {
  if (phase.at === "confirming") return (phase.progress.last?.done ?? 0) + 1;
  return phase.at === "ready" ? 0 : Number.POSITIVE_INFINITY;
}

export const previewOf = (phase: SlipPhase): SlipPreview | undefined =>
  "preview" in phase ? phase.preview : undefined;

/** An order that may have gone through all the same. */
export const isUnsure = (phase: SlipPhase): boolean => phase.at === "failed" && phase.unsure;

/** The same of a part of it, too. */
const lacksAnswer = (phase: SlipPhase): boolean =>
  isUnsure(phase) || (phase.at === "done" && phase.answer.fate === "unknown");

/** What is being sent takes longer than a single order usually does. */
export const hangs = (phase: SlipPhase, now: number): boolean =>
  phase.at === "confirming" && now - phase.progress.since >= LATE_MS;

const noProgress = (since: number): SlipProgressState => ({
  since,
  waits: false,
  begun: since,
  last: undefined,
  recent: [],
  unsure: 0,
});

function progressAfter(before: SlipProgressState, report: BundleProgress): SlipProgressState {
  const { step } = report;
  // One whose answer was lost is told once more when it was found.
  const others = before.recent.filter((one) => one.step !== step.step);
  const found = before.recent.length - others.length;
  return {
    ...before,
    last: report,
    recent: [...others, step].slice(-RECENT_STEPS),
    unsure: before.unsure - found + (step.fate === "unknown" ? 1 : 0),
  };
}

/**
 * One slip from its preview to its outcome. What always holds: a token is sent at most once, by a press of the confirm
 * button, and never after the slip has said that its preview ran out or that nothing was sent.
 */
export class SlipSession {
  readonly id: number;
  readonly request: SlipRequest;
  /** Shared by the slips of AIs that took each other's place without a press of their user. */
  place: number;
  #replaced: readonly SlipSession[] = [];
  #instead: SlipPreview | undefined;
  #mustBeRead = false;
  /** The AI whose click has opened it. */
  readonly #clickedBy: Actor;
  /** The account that was active when the slip opened. */
  readonly #openedOn: string | undefined;
  readonly #outside: SlipOutside;
  readonly #changed: () => void;
  readonly #over: () => void;
  #around: SlipSurroundings | undefined;
  #phase: SlipPhase = { at: "previewing" };
  /** What came of the order when somebody else confirmed it. */
  #elsewhere: IpcResult<ConfirmResult> | undefined;
  /** When the preview was. */
  #made: number;
  #ended = 0;
  #isStopped = false;
  #isSent = false;
  #timesMissed = 0;
  #missed: SlipMiss | undefined;
  /** What the market stands at for an order like this one, as its user sees it. */
  #marketPrice: number | undefined;
  #isAway = false;
  /** It finds out whether what it has to tell is still news. */
  #isLooking = false;
  /** Its user has put it away while nobody knew what came of its order, or of a part of it. */
  #isLeftOpen = false;
  #isOvertaken = false;
  #isSuperseded = false;
  /** Its user's no came before its preview. */
  #isDeclinedEarly = false;
  /** When its order began to be sent, or was refused before. */
  #begun = Number.NaN;
  #cameUnderHandAt = Number.NEGATIVE_INFINITY;
  #isKept = false;
  #isWrittenSince = false;
  #alsoSent: readonly SentOrder[];
  /** The press, yes or no, came after somebody else had confirmed the order: their answer is the truth. */
  #isLate = false;

  constructor(
    id: number,
    request: SlipRequest,
    around: SlipSurroundings | undefined,
    outside: SlipOutside,
    changed: () => void,
    /** There is nothing left that its user should be told. */
    over: () => void,
  ) {
    this.id = id;
    this.request = request;
    this.place = id;
    this.#clickedBy = request.preview ? undefined : actorNow();
    this.#openedOn = around?.active;
    this.#alsoSent = request.alsoSent ?? [];
    this.#around = around;
    this.#outside = outside;
    this.#made = outside.now();
    this.#changed = changed;
    this.#over = over;
    if (request.preview) this.#ready(request.preview as SlipPreview);
    else void this.#preview(request);
    if (request.sent) this.#wasSent(request.preview.confirm_token, request.sent);
    this.#rejectOffline();
    this.#rejectPaused();
  }

  get phase(): SlipPhase {
    return this.#phase;
  }

  /** The user may still say yes or no, or has said yes and waits for what comes of it. */
  get isUnderWay(): boolean {
    const { at } = this.#phase;
    return (
      at === "previewing" || at === "confirming" || this.isBack || secondsLeft(this.#phase, this.#outside.now()) > 0
    );
  }

  /** Only an order that an AI's own click began may be sent by an AI's click; every other waits for the user. */
  get userConfirms(): boolean {
    return !this.#clickedBy;
  }

  /** The AI that has prepared the order, or whose click has opened the slip and isn't answered yet. */
  get askedBy(): string | undefined {
    const { at } = this.#phase;
    const isAsked = at === "previewing" || at === "ready";
    return this.request.from ?? (isAsked ? aiOf(this.#clickedBy) : undefined);
  }

  /** When it was known what came of the order. */
  get ended(): number {
    return this.#ended;
  }

  /** An order that went out, or may have, and whose user hasn't been shown that. */
  get hasNews(): boolean {
    return this.#phase.at === "done" || isUnsure(this.#phase);
  }

  /** Its user puts the slip away. If it has told what became of the order, the gate hears that they know. */
  noteRead(): void {
    const phase = this.#phase;
    const isTold = (phase.at === "done" || phase.at === "failed") && !lacksAnswer(phase);
    // What it told a moment ago was hardly read.
    if (!isTold || actorNow() || this.#outside.now() - this.#ended < SEEN_MS) return;
    this.#outside.read(phase.preview.confirm_token);
  }

  /** Its user may believe closed what is still open, or sent what isn't. */
  get leftUndone(): boolean {
    const phase = this.#phase;
    if (phase.at === "failed") return !phase.unsure && deedOf(phase.preview) === "close";
    if (phase.at !== "done") return false;
    const count = countReply({ ...phase.answer.result });
    return count !== undefined && count.done < count.total;
  }

  /**
   * Whether an AI's own order whose answer was lost is no news any more: nothing like it is open or waits, since it never
   * came or was closed meanwhile. Waits until it can't arrive any more.
   */
  async isOldNews(): Promise<boolean> {
    const phase = this.#phase;
    if (phase.at !== "failed" || !phase.unsure || this.#isSent || this.request.ofChat) return false;
    const { about } = phase.preview;
    if (this.request.from === undefined || about.action !== "open") return false;
    const left = phase.when + ARRIVES_MS - this.#outside.now();
    if (left > 0) await new Promise((done) => setTimeout(done, left));
    const { account } = this;
    const [positions, orders] = await Promise.all([
      this.#outcome(this.#outside.call("get_positions", { account })),
      this.#outcome(this.#outside.call("get_pending_orders", { account })),
    ]);
    // With a note, a list is only what was last known.
    if (!positions.ok || !orders.ok || positions.data.note || orders.data.note) return false;
    const entries = [...positions.data.positions, ...orders.data.orders];
    return !entries.some(({ symbol, type }) => symbol === about.symbol && type.startsWith(about.side ?? ""));
  }

  /** An order has gone out on its account since its preview, which doesn't count that one. */
  get isOvertaken(): boolean {
    return this.#isOvertaken;
  }

  /** The new orders that went out, or may have, or were set to, while this one waited: they may have been meant instead. */
  get alsoSent(): readonly SentOrder[] {
    return this.#alsoSent;
  }

  noteSent(orders: readonly SentOrder[]): void {
    this.#alsoSent = orders;
    this.#isOvertaken ||= orders.some(({ account, condition }) => account === this.account && !condition);
    this.#changed();
  }

  overtake(other: SlipSession): void {
    const isLive = previewOf(other.phase)?.mode === "LIVE";
    this.#isOvertaken ||= isLive && this.#made <= other.#ended && other.account === this.account;
  }

  /**
   * What it did, or may have done, to a position or order holds no more: a later change, cancel or close there has gone
   * through.
   */
  get isSuperseded(): boolean {
    return this.#isSuperseded;
  }

  /** It left after the `other` one, of which it is known by now what came of it. */
  hasFollowed(other: SlipSession): boolean {
    return other.#ended > 0 && other.#begun < this.#begun;
  }

  noteLater(other: SlipSession): void {
    const [phase, later] = [this.#phase, other.#phase];
    const preview = previewOf(phase);
    if (!preview || later.at !== "done" || later.answer.fate !== "sent" || other.account !== this.account) return;
    const { why } = later.answer.result as { why?: readonly Reason[] };
    if (other.leftUndone || isFor(why, "closed_in_part")) return;
    const waits = phase.at === "confirming" && phase.progress.waits;
    this.#isSuperseded ||= !waits && this.#begun < other.#begun && isSuperseded(preview, later.preview);
  }

  /** The key of the account that the order is for. */
  get account(): string | undefined {
    const preview = previewOf(this.#phase) ?? (this.request.preview as SlipPreview | undefined);
    return preview?.account || this.request.args?.account || this.#openedOn;
  }

  /** The form behind the slip belongs to an account that isn't active any more. */
  leftBehind({ active }: SlipSurroundings): boolean {
    const isOpen = this.#phase.at === "previewing" || this.#phase.at === "ready";
    return isOpen && !this.request.preview && this.#openedOn !== undefined && active !== this.#openedOn;
  }

  follow(around: SlipSurroundings): void {
    const { mode: before, pause } = this.#around ?? {};
    this.#around = around;
    this.#rejectOffline();
    this.#rejectPaused(pause);
    const phase = this.#phase;
    // The guard drops every preview when the mode changes: what this slip says of real money isn't true any more.
    if (phase.at === "ready" && before !== around.mode && phase.preview.mode !== around.mode) {
      this.#reject(t("Mode berganti sejak preview dibuat. Permintaan ini tidak dikirim; buat preview baru."));
    }
  }

  readonly seePrice = (price: number): void => {
    this.#marketPrice = price;
  };

  /** `shown`: the preview as its user has read it, which follows the market and the account; `age`: how long ago they pressed. */
  async confirm(shown?: SlipPreview, age = 0): Promise<void> {
    const phase = this.#phase;
    const since = this.#outside.now();
    if (phase.at !== "ready" || this.#mustBeRead || secondsLeft(phase, since) === 0) return;
    const { preview } = phase;
    const token = preview.confirm_token;

    this.#isSent = true;
    this.request.onSends?.();
    void this.#withdrawReplaced();
    this.#set({ at: "confirming", preview, progress: noProgress(since) });
    const clicked_price = this.#marketPrice ?? marketEntry(preview) ?? undefined;
    const shown_lots = shown && shownLots(shown);
    const leaves_by = since - age + PRESS_MS;
    const order = { confirm_token: token, clicked_price, shown_lots, leaves_by, waits_turn: true };
    const answer = await this.#outcome(this.#outside.call("confirm_trade", order));
    // It stays open to another press.
    if (!answer.ok && isFor(answer.why, "click_too_old")) return this.#miss(phase, "held up");
    // An AI has sent the same meanwhile, which the slip tells by now.
    if (!answer.ok && isFor(answer.why, "order_left_behind")) return this.#miss(phase, "also sent");
    // The position isn't what the slip showed: the next press is for what it shows by then.
    const isMissed = !answer.ok && isFor(answer.why, "part_closed_since", "position_grown");
    if (shown_lots && isMissed && !isFor(answer.why, "position_turned")) return this.#miss(phase, "changed");
    this.#isLate = !answer.ok && answer.spent === true;
    this.#end(preview, (this.#isLate && this.#elsewhere) || answer);
  }

  #miss(asking: SlipPhase, why: SlipMiss): void {
    this.#timesMissed += 1;
    this.#missed = why;
    this.#isSent = false;
    this.#isAway = false;
    this.#set(asking);
    this.#rejectOffline();
    this.#rejectPaused();
  }

  /** How many presses have sent nothing, and left the question open. */
  get timesMissed(): number {
    return this.#timesMissed;
  }

  /** Why the last of them did. */
  get missed(): SlipMiss | undefined {
    return this.#missed;
  }

  /** Its user has sent it, and what was sent before it goes first. */
  waits(token: string): void {
    const phase = this.#phase;
    if (phase.at !== "confirming" || phase.preview.confirm_token !== token) return;
    this.#set({ ...phase, progress: { ...phase.progress, waits: true } });
  }

  /** Its turn has come, or an AI sends it by itself. What its entry is from now on may be the order's own doing. */
  leaves(token: string): void {
    const phase = this.#phase;
    if (previewOf(phase)?.confirm_token !== token) return;
    const now = this.#outside.now();
    if (phase.at === "confirming" && phase.progress.waits) {
      this.#set({ ...phase, progress: { ...phase.progress, waits: false, begun: now } });
    }
    if (phase.at !== "ready") return;
    this.#isLate = true;
    this.#set({ at: "confirming", preview: phase.preview, progress: noProgress(now) });
  }

  /** Its user has sent it from a page that was loaded anew since. */
  #wasSent(token: string, { at, waits }: NonNullable<SlipOffer["sent"]>): void {
    this.leaves(token);
    if (waits) this.waits(token);
    this.#isSent = true;
    this.#made = at;
  }

  /** Asks for a new preview of the same change, since others have changed what the old one was about. */
  renew(): void {
    if (this.#phase.at !== "ready" || this.request.preview) return;
    this.#set({ at: "previewing" });
    void this.#preview(this.request);
  }

  /** One more step of a bundle has ended. An AI may have begun to send it while its slip still asked. */
  progressed(report: BundleProgress): void {
    const phase = this.#phase;
    const preview = previewOf(phase);
    if (preview?.confirm_token !== report.token || phase.at === "done" || phase.at === "failed") return;
    this.#isLate ||= phase.at !== "confirming";
    const before = phase.at === "confirming" ? phase.progress : noProgress(this.#outside.now());
    this.#set({ at: "confirming", preview, progress: progressAfter(before, report) });
  }

  /** By its user's own yes. */
  get isSent(): boolean {
    return this.#isSent;
  }

  /** The AI that sent the order by itself; nothing where its user did. */
  get sentBy(): string | undefined {
    const phase = this.#phase;
    const isTheirs = phase.at === "done" && this.#elsewhere && (!this.#isSent || this.#isLate);
    return isTheirs && !this.request.sent ? this.request.sender : undefined;
  }

  /** The user has stopped the bundle: its orders that haven't gone out stay unsent. */
  get isStopped(): boolean {
    return this.#isStopped;
  }

  /** The pause of the AIs has withdrawn it. */
  get isPaused(): boolean {
    return this.#phase.at === "rejected" && isFor(this.#phase.why, "withdrawn_by_pause");
  }

  /** Hidden until it can tell what came of the orders, or until its user wants to see it again. */
  get isAway(): boolean {
    if (this.#isLeftOpen && lacksAnswer(this.#phase)) return true;
    return this.#isAway && this.#phase.at !== "done" && (this.#phase.at !== "failed" || this.#isLooking);
  }

  /** Whoever opened it has heard that it is over: what it still tells is for its user alone. */
  get isLeftOpen(): boolean {
    return this.#isLeftOpen;
  }

  /** It was put away before it could tell what came of the order, and comes back with that. */
  get isBack(): boolean {
    return this.#isAway && !this.isAway;
  }

  /** Its user may look at something else before they answer. */
  get mayReturn(): boolean {
    return this.request.ofChat === true && this.#phase.at === "ready" && this.isUnderWay;
  }

  /** Keeps back the orders of a bundle that haven't gone out yet. */
  async stop(): Promise<void> {
    const phase = this.#phase;
    if (phase.at !== "confirming" || this.#isStopped) return;
    const mark = (isStopped: boolean) => {
      this.#isStopped = isStopped;
      this.#changed();
    };
    mark(true);
    try {
      await this.#outside.decline(phase.preview.confirm_token);
    } catch (error) {
      // Nobody heard of the stop: the user may press again.
      mark(false);
      throw error;
    }
  }

  /**
   * What is long on its way must not keep its user from the window, where they may have to close something. So the slip of a
   * late order or bundle, or of a stopped one, can go before its outcome is there.
   */
  putAway(): void {
    if (this.mayReturn) this.request.onAside?.();
    this.#isAway = this.mayReturn || this.#isStopped || hangs(this.#phase, this.#outside.now());
    this.#changed();
  }

  /**
   * Its step in the conversation tells that its time is over, since its user may not see the slip: it waits, or was put aside.
   * Of one that was put aside nothing else tells it.
   */
  #endInTime(): void {
    const phase = this.#phase;
    if (phase.at !== "ready" || this.request.from === undefined) return;
    const end = () => {
      if (this.#phase.at !== "ready") return;
      if (this.isAway) return this.#over();
      this.#changed();
      emit("zuv:offer-closed");
    };
    setTimeout(end, phase.until - this.#outside.now());
  }

  /** Its user has read that nobody knows what came of the order. Answers whether it comes back once that is known. */
  leaveOpen(): boolean {
    this.#isLeftOpen = lacksAnswer(this.#phase);
    this.#isAway ||= this.#isLeftOpen;
    return this.#isLeftOpen;
  }

  comeBack(): void {
    this.#isAway = false;
    this.#changed();
  }

  /**
   * The user's no to an order whose token an AI holds as well. Answers whether the slip may close: when the no came too
   * late, it stays and tells what came of the order. Of a slip that has said that nothing was sent, or whose subject has
   * changed ("over") or isn't there any more ("gone"), nothing leaves either, but its user has declined nothing.
   */
  async decline(why?: "over" | "gone"): Promise<boolean> {
    const phase = this.#phase;
    const isOpen = phase.at === "ready" || phase.at === "rejected";
    const how = phase.at === "rejected" ? "over" : why;
    // The AI whose click has opened a slip is told of its user's no as well.
    const isOfClick = !this.userConfirms && !actorNow();
    this.#isDeclinedEarly = isOfClick && phase.at === "previewing";
    const ofClick = isOfClick ? previewOf(phase) : undefined;
    const preview = (this.request.preview as SlipPreview | undefined) ?? ofClick;
    if (!isOpen || !preview) return true;
    const [hasLeft] = await Promise.all([this.#outside.decline(preview.confirm_token, how), this.#withdrawReplaced()]);
    const { at } = this.#phase;
    if (at !== "ready" && at !== "rejected") return false;
    if (!hasLeft) return true;
    this.#isLate = true;
    this.#set({ at: "confirming", preview, progress: noProgress(this.#outside.now()) });
    return false;
  }

  /** An AI has put what it says where something else stood a moment ago: a press still means that, and is no answer to this. */
  get isUnread(): boolean {
    return this.#outside.now() - this.#cameUnderHandAt < SEEN_MS;
  }

  /** It has just told what went wrong, if only in part: Escape was meant for the wait, or for another outcome. */
  get isJustWarning(): boolean {
    const phase = this.#phase;
    const warns = phase.at === "done" && ("warning" in phase.answer.result || this.leftUndone);
    return (phase.at === "failed" || warns) && this.#outside.now() - this.#ended < SEEN_MS;
  }

  /** Its user's no came before it could be meant for this. */
  get isKept(): boolean {
    return this.#isKept;
  }

  /** Nobody but its user sends it, until they have answered it. */
  keep(): void {
    const token = this.request.preview?.confirm_token;
    if (this.#phase.at !== "ready" || !token || this.#isKept) return;
    this.#isKept = true;
    this.#changed();
    void this.#outside.decline(token, "unread");
  }

  /** Its user has written to the AI since it was prepared, and may have asked for something else. */
  get isWrittenSince(): boolean {
    return this.#isWrittenSince;
  }

  noteWritten(): void {
    this.#isWrittenSince = true;
    this.#changed();
  }

  comeUnderHand(): void {
    this.#cameUnderHandAt = this.#outside.now();
  }

  /** It has come over what its user was reading, so that they may not have noticed: they have to say that they read it. */
  get mustBeRead(): boolean {
    return this.#mustBeRead;
  }

  comeUnasked(): void {
    this.#mustBeRead = true;
  }

  markRead(): void {
    this.#mustBeRead = false;
    this.#changed();
  }

  /** If its time is over, it says so from now on: nobody can answer it any more. */
  lapse(): void {
    const phase = this.#phase;
    if (phase.at !== "ready" || this.isUnderWay) return;
    const error = t(
      "Tidak dijawab sampai preview-nya kedaluwarsa. Tidak ada yang dikirim; minta lagi kalau masih perlu.",
    );
    this.#set({ at: "rejected", preview: phase.preview, error });
  }

  /** Takes the place of the AI's `older` one: what its user answers to this one is for both, and only this one may be sent. */
  replace(older: SlipSession): void {
    this.#replaced = [...this.#replaced, ...older.#replaced, older];
    this.#instead = (older.#mustBeRead && older.#instead) || previewOf(older.#phase);
  }

  /** What its user has read last of those that it replaces. */
  get instead(): SlipPreview | undefined {
    return this.#instead;
  }

  #withdrawReplaced(): Promise<unknown> {
    const tokens = this.#replaced.flatMap(({ request }) => request.preview?.confirm_token ?? []);
    return Promise.all(tokens.map((token) => this.#outside.decline(token, "replaced")));
  }

  /** An AI client confirmed the order that was offered here. What came of it is the truth for a late press too. */
  answered(token: string, answer: IpcResult<ConfirmResult>): void {
    for (const older of this.#replaced) {
      older.answered(token, answer);
      if (older.hasNews) this.overtake(older);
    }
    const phase = this.#phase;
    const isTold = phase.at === "done" && phase.preview.confirm_token === token;
    const read = isTold && answer.ok && readLate(phase.answer, answer.data);
    if (read) {
      this.#set({ ...phase, answer: read });
      return;
    }
    const lost = lacksAnswer(phase) ? previewOf(phase) : undefined;
    // Of a late press, a refusal tells nothing of the order itself.
    const isUndone = !answer.ok && isFor(answer.why, ...UNDONE);
    if (lost?.confirm_token === token && (answer.ok || isUndone)) {
      this.#end(lost, answer);
      return;
    }
    const preview = this.request.preview as SlipPreview | undefined;
    if (preview?.confirm_token !== token) return;
    // If this client came too late as well, its answer tells nothing of the order.
    if (!answer.ok && answer.spent && (this.#elsewhere || this.#isLate)) return;
    this.#elsewhere = answer;
    const { at } = this.#phase;
    if (at !== "ready" && at !== "rejected" && !this.#isLate) return;
    // The client that came too late may be answered first: the answer of the one that sent the order replaces it.
    this.#isLate ||= !answer.ok && answer.spent === true;
    this.#end(preview, answer);
  }

  #end(preview: SlipPreview, answer: IpcResult): void {
    const until = this.#outside.now();
    this.#ended = until;
    this.#begun ||= until;
    if (answer.ok) {
      const phase = this.#phase;
      const since = phase.at === "confirming" && !this.#isLate ? phase.progress.since : this.#made;
      this.#set({ at: "done", preview, answer: answer.data as ConfirmResult, since, until });
    } else {
      const { why, fate } = answer;
      const unsure = preview.mode === "LIVE" && fate === "unknown";
      // What an AI was told is not in the user's words.
      this.#isLooking = unsure && this.#isAway;
      this.#set({ at: "failed", preview, error: problemList(answer), why, unsure, when: until });
      if (this.#isLooking) void this.#comeBackWithNews();
    }
  }

  async #comeBackWithNews(): Promise<void> {
    if (await this.isOldNews()) return this.#over();
    this.#isLooking = false;
    this.#changed();
  }

  async #preview({ tool, args }: SlipOrder): Promise<void> {
    // Named, so that a change of the active account can't redirect it.
    const account = this.#openedOn && { account: this.#openedOn };
    const answer = await this.#outcome(this.#outside.call(tool, { ...account, ...args }));
    if (this.#phase.at !== "previewing") return;
    if (this.#isDeclinedEarly) {
      if (answer.ok) void this.#outside.decline(answer.data.confirm_token);
      return;
    }
    if (answer.ok) {
      slipOpened(answer.data);
      this.#ready(answer.data);
    } else this.#reject(problemList(answer), answer.why);
    this.#rejectOffline();
  }

  /** A call that broke by itself tells nothing of what came of it. */
  async #outcome<Answer>(call: Promise<Answer>): Promise<Answer | ToolFailure> {
    try {
      return await call;
    } catch (error) {
      return { ok: false, error: String(error), fate: "unknown" };
    }
  }

  #ready(preview: SlipPreview): void {
    this.#made = this.#outside.now();
    this.#alsoSent = preview.also_sent ?? this.#alsoSent;
    this.#set({ at: "ready", preview, until: this.#made + preview.expires_in_s * 1000 });
    this.#endInTime();
  }

  #rejectOffline(): void {
    if (this.#phase.at !== "previewing" && this.#phase.at !== "ready") return;
    const account = this.#around?.accounts.find(({ key }) => key === this.account);
    if (!account || account.online) return;
    const token = this.request.preview?.confirm_token;
    if (token) void this.#outside.decline(token, "cut");
    this.#reject(
      t(
        "EA akun {label} terputus sebelum permintaan ini dikirim. Permintaan ini tidak dikirim; sambungkan lagi lalu buat preview baru.",
        { label: account.label },
      ),
    );
  }

  /**
   * An AI that asks for a pause, as for a user who has changed their mind, means what it has prepared by then as well. What
   * others have still waits for its user's press, and so does all of it in a pause of their own.
   */
  #rejectPaused(before = this.#around?.pause): void {
    const { from, preview, ai = "", at = 0 } = this.request;
    const { pause } = this.#around ?? {};
    const isMeant = ({ by, ais = [] }: Partial<AiPause> = {}) => from !== undefined && by === "ai" && ais.includes(ai);
    if (!pause || !isMeant(pause) || !preview || this.#phase.at !== "ready") return;
    // No AI prepares anything in its pause: the window has yet to hear that this one is over.
    if (isMeant(before) && at > Date.parse(pause.at)) return;
    void this.#outside.decline(preview.confirm_token, "paused");
    const why = [because("withdrawn_by_pause")];
    this.#reject(problemList({ why }), why);
  }

  #reject(error: string, why?: readonly Reason[]): void {
    this.#set({ at: "rejected", preview: previewOf(this.#phase), error, why });
    if (this.#isAway) this.#over();
  }

  #set(phase: SlipPhase): void {
    this.#phase = phase;
    if (phase.at === "confirming") this.#begun = phase.progress.begun;
    this.#changed();
  }
}
