import type { BundleProgress, ConfirmResult, SentOrder } from "../../shared/orders.ts";
import type { IpcResult } from "../../shared/result.ts";
import { emit } from "../base/state/events.ts";
import { signal } from "../base/state/store.ts";
import type { SlipRequest } from "./open-slip.ts";
import { levelsSet } from "./preview.ts";
import { isUnsure, previewOf, type SlipOutside, SlipSession, type SlipSurroundings } from "./session.ts";

const subjectOf = ({ from, preview }: SlipRequest): string => JSON.stringify([from, preview?.account, preview?.about]);

/**
 * Whether an AI asks the older question again, with other lots or levels. A change of the target asks for nothing that a
 * change of the stop did: an older question that sets a level which the newer one leaves alone is still to be answered.
 */
function isAskedAgain(older: SlipRequest, newer: SlipRequest): boolean {
  const set = newer.preview ? levelsSet(newer.preview) : [];
  const isCovered = !older.preview || levelsSet(older.preview).every((level) => set.includes(level));
  return isCovered && subjectOf(older) === subjectOf(newer);
}

/** A question of an AI that its user answers in its own chat as well, and that nobody has answered yet. */
const asks = ({ request, phase }: SlipSession, ai: string | undefined): boolean =>
  ai !== undefined && request.from === ai && !request.ofChat && phase.at === "ready";

/** Put away before its user has answered: nothing of it was sent. */
const isAside = (slip: SlipSession): boolean => slip.isAway && slip.phase.at === "ready";

/** What came of its order is to be told. */
const isTold = (slip: SlipSession): boolean => slip.hasNews || slip.leftUndone;

/**
 * Shows one slip at a time, the newest. One whose order is just being sent is not lost to the next: it waits behind it
 * and comes back with its outcome.
 *
 * What an AI asks by itself never takes the place of another's question, or of the user's own order: the press that was
 * meant for that one would send the AI's. Among its own questions the newest stands in front, since an AI that corrects
 * itself may send that one on a yes in its own chat; the others wait behind it. When it asks the same again, with other
 * levels, the old one goes. The chat's user can't ask for anything while a slip stands there, so its orders wait for one
 * another. Only what it prepares anew goes before the order that it corrects; that one still waits, since its user may have
 * asked for both. What an AI has sent by itself while its question waited is told all the same. If there is something newer
 * to tell or to ask, that slip names it: of all that a busy AI does, its user has one slip to put away. What has left
 * something undone stays on the screen until its user has put it away.
 *
 * Whoever is writing, or has put a slip away and is on the way to something, perhaps to stop an AI that has run away, goes
 * on with that: until they rest, no AI's slip comes over it. Only after a yes to an AI's order its next one comes at once.
 */
export class SlipDesk {
  #slips: readonly SlipSession[] = [];
  /** The questions of AIs that came while another stood there; the oldest is next. */
  #waiting: SlipSession[] = [];
  /** What came of orders whose slips gave way before their user had put them away; the shown slip names it. */
  #passed: readonly SlipSession[] = [];
  #isUserOnWay = false;
  #around: SlipSurroundings | undefined;
  #lastId = 0;
  readonly #outside: SlipOutside;
  readonly #changed = signal();

  constructor(outside: SlipOutside) {
    this.#outside = outside;
  }

  readonly subscribe = this.#changed.subscribe;

  /** What came of an order goes before the next question: that may ask for the same order once more. */
  shown = (): SlipSession | undefined =>
    this.#slips.find((slip) => slip.isBack) ?? this.#slips.findLast((slip) => !slip.isAway);

  open = (request: SlipRequest): void => {
    const before = this.shown();
    this.#lastId += 1;
    const slip = new SlipSession(this.#lastId, request, this.#around, this.#outside, this.#changed.tell, () =>
      this.#remove(slip),
    );
    const asksAgain = (other: SlipSession) => !other.hasNews && isAskedAgain(other.request, request);
    if (request.ofChat) {
      if (request.aside) {
        this.#slips = [slip, ...this.#slips];
        return void slip.putAway();
      }
      const isCorrected = before?.mayReturn && asksAgain(before);
      if (before ? !isCorrected : this.#isUserBusy()) return void this.#wait(slip);
    } else if (request.from !== undefined) {
      for (const older of this.#waiting.filter(asksAgain)) {
        slip.replace(older);
        this.#remove(older);
      }
      const isHeld = before && (before.isUnderWay || isUnsure(before.phase) || before.leftUndone);
      const goesBefore = before && (asksAgain(before) || asks(before, request.from));
      const waits = before ? isHeld && !goesBefore : this.#isUserBusy();
      if (waits) return void this.#wait(slip);
    }
    if (before?.request.from !== undefined && request.from !== undefined) {
      slip.place = before.place;
      const isInstead = asksAgain(before) && !request.ofChat;
      if (isInstead) slip.replace(before);
      // A no to the same question is one to this as well. To another it isn't, and what had been answered asked for none.
      if (!before.isUnderWay || !isInstead) slip.comeUnderHand();
    }
    this.#slips = [...this.#slips, slip];
    if (before?.mayReturn && !request.ofChat) before.putAway();
    else if (before?.isUnderWay && (request.ofChat || (asks(before, request.from) && !asksAgain(before)))) {
      this.#slips = this.#slips.filter((other) => other !== before);
      this.#waiting = [before, ...this.#waiting];
    } else if (before && !before.isBack) {
      // Who goes on from their own order to the next has read what came of it.
      const isOwnNext = before.request.from === undefined && request.from === undefined;
      if (!isOwnNext && !asksAgain(before)) this.#pass(before);
      this.#remove(before);
    }
    this.#changed.tell();
  };

  /** The oldest first. */
  passed = (): readonly SlipSession[] => this.#passed;

  #pass(slip: SlipSession): void {
    if (isTold(slip)) this.#passed = [...this.#passed, slip];
  }

  /** An AI's newest question goes before its older ones, and after what is to be told of its orders; the chat's wait in turn. */
  #wait(slip: SlipSession): void {
    const { from } = slip.request;
    const told = this.#waiting.findLastIndex((other) => other.request.from === from && other.hasNews);
    const older = this.#waiting.findIndex((other, i) => i > told && asks(other, from));
    this.#waiting = this.#waiting.toSpliced(older < 0 ? this.#waiting.length : older, 0, slip);
    this.#changed.tell();
  }

  /** How many more questions of AIs its user has still to answer. */
  waiting = (): number => this.#waiting.filter((slip) => slip.phase.at === "ready" && slip.isUnderWay).length;

  /** The chat's user has written to it again, or has stopped it: what it had prepared no longer opens by itself. */
  putChatAside = (): void => {
    for (const slip of this.#waiting.filter(({ request }) => request.ofChat)) {
      if (!slip.mayReturn) {
        this.#remove(slip);
        continue;
      }
      this.#waiting = this.#waiting.filter((other) => other !== slip);
      this.#slips = [slip, ...this.#slips];
      slip.putAway();
    }
  };

  isUnanswered = (token: string): boolean =>
    [...this.#slips, ...this.#waiting].some(
      ({ phase }) => phase.at === "ready" && phase.preview.confirm_token === token,
    );

  isAside = (token: string): boolean => this.#aside(token) !== undefined;

  showAgain = (token: string): void => this.#aside(token)?.comeBack();

  #aside(token: string): SlipSession | undefined {
    return this.#slips.find((slip) => isAside(slip) && slip.request.preview?.confirm_token === token);
  }

  /** The user has read what it tells. */
  close(slip: SlipSession): void {
    if (!this.#putOff(slip)) this.#end(slip);
  }

  #end(slip: SlipSession): void {
    if (slip === this.shown()) this.#passed = [];
    this.#remove(slip);
    this.#letGo(slip);
  }

  /**
   * A press that came before anybody could read the slip was for what stood there before, and that has gone already. The
   * slip comes again once its user rests, as if they had pressed in time.
   */
  #putOff(slip: SlipSession): boolean {
    if (!slip.isUnread) return false;
    slip.keep();
    slip.place = slip.id;
    this.#slips = this.#slips.filter((other) => other !== slip);
    this.#waiting = [slip, ...this.#waiting];
    this.#letGo(slip);
    return true;
  }

  /** While orders are being sent the slip stays; if that takes long or was stopped, it is hidden until they have ended. */
  #remove(slip: SlipSession): void {
    if (slip.phase.at === "confirming") slip.putAway();
    else if (this.#slips.includes(slip) || this.#waiting.includes(slip)) {
      this.#slips = this.#slips.filter((other) => other !== slip);
      this.#waiting = this.#waiting.filter((other) => other !== slip);
      this.#changed.tell();
      if (slip.hasNews) for (const other of [...this.#slips, ...this.#waiting]) other.overtake(slip);
      if (slip.phase.at === "done" || slip.phase.at === "failed") slip.request.onSpent?.();
      if (slip.phase.at === "done") slip.request.onDone?.(slip.phase.answer.executed);
      slip.request.onClose?.();
      // What an AI's click has opened is told in the chat like its offers.
      if (!slip.userConfirms) emit("zuv:offer-closed");
    }
  }

  #letGo(slip: SlipSession): void {
    const goesOn = slip.isSent && slip.request.from !== undefined;
    if (!this.shown() && !goesOn && !this.#isUserOnWay) this.#waitFor(this.#outside.userOnWay());
    this.#showNext();
  }

  /** Who is writing would answer with the keys that were meant for the next field. */
  #isUserBusy(): boolean {
    if (!this.#isUserOnWay) this.#waitFor(this.#outside.userTyping());
    return this.#isUserOnWay;
  }

  #waitFor(rest: Promise<unknown> | undefined): void {
    if (!rest) return;
    this.#isUserOnWay = true;
    void rest.then(() => {
      this.#isUserOnWay = false;
      this.#showNext();
    });
  }

  /**
   * A question that was refused or ran out while it waited isn't asked any more, but the chat's user has asked for theirs,
   * and is shown that nothing was sent. One whose order has ended gives way to the next, which names it. `news`: an unsure
   * one that is known to be still worth telling.
   */
  #showNext(news?: SlipSession): void {
    // An AI's newest question waits before its older ones, but what came of them is told in the order in which it came.
    const told = this.#waiting.filter(isTold).sort((a, b) => a.ended - b.ended);
    this.#waiting = this.#waiting.map((slip) => (isTold(slip) ? told.shift()! : slip));
    while (!this.shown() && !this.#isUserOnWay && this.#waiting.length > 0) {
      if (isUnsure(this.#waiting[0].phase) && this.#waiting[0] !== news) {
        void this.#showNews(this.#waiting[0]);
        break;
      }
      const [next] = this.#waiting.splice(0, 1);
      // An unsure one may turn out to be no news, and then there would be no slip to name this.
      const givesWay =
        isTold(next) &&
        !isUnsure(next.phase) &&
        this.#waiting.some((later) => later.isUnderWay || later.phase.at === "done" || later.leftUndone);
      if ((next.request.ofChat || next.isUnderWay || isTold(next)) && !givesWay) this.#slips = [...this.#slips, next];
      else {
        this.#pass(next);
        next.request.onClose?.();
      }
    }
    this.#changed.tell();
  }

  /** Of an order whose answer was lost while its slip waited. */
  async #showNews(slip: SlipSession): Promise<void> {
    if (await slip.isOldNews()) this.#remove(slip);
    this.#showNext(slip);
  }

  /** The user's no. `isOver`: there was nothing left that they could say yes to. */
  async decline(slip: SlipSession, isOver?: boolean): Promise<void> {
    if (!this.#putOff(slip)) await this.#withdraw(slip, isOver);
  }

  async #withdraw(slip: SlipSession, isOver?: boolean): Promise<void> {
    if (await slip.decline(isOver)) this.#end(slip);
  }

  /** Escape or a press beside the slip: a no as well, unless its user may come back to it. */
  async leave(slip: SlipSession): Promise<void> {
    if (slip.isJustRefused) return;
    if (!slip.mayReturn) return this.decline(slip);
    this.#passed = [];
    slip.putAway();
    this.#letGo(slip);
  }

  /** The user has stopped this AI, or paused all: nothing that was asked so stands any more. */
  async declineAis(ai?: string): Promise<void> {
    const isMeant = ({ from }: SlipRequest) => from !== undefined && (ai === undefined || from === ai);
    const asking = [...this.#waiting, ...this.#slips].filter(({ request }) => isMeant(request));
    for (const slip of asking) if (slip.phase.at === "ready" || slip === this.shown()) await this.#withdraw(slip);
  }

  /** An AI sends the order that a slip asks about. */
  leaves = (token: string): void => {
    for (const slip of [...this.#slips, ...this.#waiting]) slip.leaves(token);
  };

  /** An AI client confirmed the order that a slip asks about. */
  answered = (token: string, answer: IpcResult<ConfirmResult>): void => {
    const asking = this.shown();
    const before = asking?.phase.at;
    const isAsked = before === "ready" || (before === "confirming" && !asking?.isSent);
    const all = [...this.#slips, ...this.#waiting];
    for (const slip of all) {
      const hadNews = slip.hasNews;
      slip.answered(token, answer);
      if (slip.hasNews && !hadNews) for (const other of all) if (other !== slip) other.overtake(slip);
    }
    // Where a no stood, there is what came of the order now.
    if (isAsked && asking?.phase.at !== before) asking?.comeUnderHand();
  };

  /** The new orders that have gone out while the one with this token waits. */
  alsoSent = (token: string, orders: readonly SentOrder[]): void => {
    const asking = [...this.#slips, ...this.#waiting];
    asking.find(({ phase }) => previewOf(phase)?.confirm_token === token)?.noteSent(orders);
  };

  progressed = (report: BundleProgress): void => {
    for (const slip of [...this.#slips, ...this.#waiting]) slip.progressed(report);
    const sending = this.#waiting.find(({ phase }) => previewOf(phase)?.confirm_token === report.token);
    if (sending) this.#showSending(sending);
  };

  /** A grid that an AI sends by itself can be stopped for as long as that takes, so it goes before that AI's next question. */
  #showSending(slip: SlipSession): void {
    const { phase, request } = slip;
    const asking = this.shown();
    const isGrid = phase.at === "confirming" && phase.preview.about.action === "grid";
    if (!isGrid || !asking || !asks(asking, request.from)) return;
    slip.comeUnderHand();
    this.#slips = [...this.#slips.filter((other) => other !== asking), slip];
    this.#waiting = [asking, ...this.#waiting.filter((other) => other !== slip)];
    this.#changed.tell();
  }

  follow(around: SlipSurroundings): void {
    this.#around = around;
    for (const slip of this.#waiting) slip.follow(around);
    for (const slip of this.#slips) {
      if (slip.leftBehind(around)) {
        this.#remove(slip);
        this.#letGo(slip);
      } else slip.follow(around);
    }
  }
}
