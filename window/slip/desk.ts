import { deedOf } from "../../shared/deed.ts";
import type { BundleProgress, ConfirmResult, SentOrder } from "../../shared/orders.ts";
import type { IpcResult } from "../../shared/result.ts";
import { emit } from "../base/state/events.ts";
import { signal } from "../base/state/store.ts";
import { changesSince } from "./instead.ts";
import type { SlipRequest } from "./open-slip.ts";
import { levelsSet, type SlipPreview } from "./preview.ts";
import { isUnsure, previewOf, type SlipOutside, SlipSession, type SlipSurroundings } from "./session.ts";
import { ticketsOf } from "./superseded.ts";

const subjectOf = ({ from, preview }: SlipRequest, type = preview?.about.type): string =>
  JSON.stringify([from, preview?.account, preview && { ...preview.about, type }]);

/** Closes of different positions are often prepared together, and all meant. */
function isOfSame(older: SlipRequest, newer: SlipRequest, type?: string): boolean {
  const [before, now] = [older, newer].map(({ preview }) => (preview ? ticketsOf(preview) : []));
  const isApart = before.length > 0 && !before.some((ticket) => now.includes(ticket));
  return !isApart && subjectOf(older, type) === subjectOf(newer, type);
}

/** Whether both changes set the same level: the newer one then corrects the older. */
const shareLevel = (older: SlipPreview, newer: SlipPreview): boolean =>
  levelsSet(older).some((level) => levelsSet(newer).includes(level));

/** Whether an AI may have meant the newer order instead of the older one. Its changes of other levels are mostly all meant. */
function mayCorrect(older: SlipRequest, newer: SlipRequest): boolean {
  if (!older.preview || !newer.preview || !isOfSame(older, newer, "any")) return false;
  return deedOf(newer.preview) !== "change" || shareLevel(older.preview, newer.preview);
}

/** Of new orders the gate tells which it takes for one: it sends only the newer preview. */
const isSame = (older: SlipPreview, newer: SlipPreview): boolean =>
  deedOf(newer) ? changesSince(older, newer).length === 0 : newer.instead_of?.includes(older.confirm_token) === true;

/**
 * Whether an AI asks the older question again, with other lots or levels. A change of the target asks for nothing that a
 * change of the stop did, so both are to be answered; but one that sets the target anew corrects an older change of both,
 * whose stop may have been the mistake. AI Chat's that differ are all to be answered: its user may have asked for both.
 */
function isAskedAgain(older: SlipRequest, newer: SlipRequest): boolean {
  if (!isOfSame(older, newer)) return false;
  if (!older.preview || !newer.preview) return true;
  if (newer.ofChat && !isSame(older.preview, newer.preview)) return false;
  return levelsSet(older.preview).length === 0 || shareLevel(older.preview, newer.preview);
}

/** A question of an AI that its user answers in its own chat as well, and that nobody has answered yet. */
const asks = ({ request, phase }: SlipSession, ai: string | undefined): boolean =>
  ai !== undefined && request.from === ai && !request.ofChat && phase.at === "ready";

/** An AI's question that ran out, or whose terminal left, before its user has answered. */
const isMissed = ({ request, phase }: SlipSession): boolean => request.from !== undefined && phase.at === "rejected";

/** Nothing of it was sent. */
const isOpen = ({ phase }: SlipSession): boolean => phase.at === "ready" || phase.at === "rejected";

/** Put away before its user has answered: nothing of it was sent. */
const isAside = (slip: SlipSession): boolean => slip.isAway && slip.phase.at === "ready";

/** What came of its order is to be told. */
const isTold = (slip: SlipSession): boolean => slip.hasNews || slip.leftUndone;

/**
 * Shows one slip at a time: what its user opens comes at once. One whose order is just being sent is not lost to the next:
 * it waits behind it and comes back with its outcome.
 *
 * What an AI asks never covers a question that its user is reading, be that its own: the press that was meant for that one
 * would send the other. It waits, and the slip in front names it, since it may be a correction, or more urgent. Of those that
 * wait an AI's newest is next, but AI Chat's come in turn. Only when an AI asks the same again, with other lots or levels,
 * the old one goes; and what came of an order gives way to the next question. A slip that has come so tells what it stands
 * instead of, and its user can't send it before they have said that they read it.
 *
 * What an AI has sent by itself while its question waited is told all the same. If there is something newer to tell or to
 * ask, that slip names it: of all that a busy AI does, its user has one slip to put away. What has left something undone
 * stays on the screen until its user has put it away, and names what AIs have done since.
 *
 * Whoever is writing, has a dialog, a menu or a question open, or has put a slip away and is on the way to something, perhaps
 * to stop an AI that has run away, goes on with that: until they rest, no AI's slip comes over it. Only after a yes to an
 * AI's order its next one comes at once. What came of an order that they have put away waits for what they write or have
 * open, too.
 */
export class SlipDesk {
  #slips: readonly SlipSession[] = [];
  /** The questions of AIs that came while another stood there; the oldest is next. */
  #waiting: SlipSession[] = [];
  /** What came of orders whose slips gave way before their user had put them away; the shown slip names it. */
  #passed: readonly SlipSession[] = [];
  #isUserOnWay = false;
  /** What came of an order is back, and stays hidden until its user is through with what they have open. */
  #isBackHeld = false;
  /** What stood there before the latest change. */
  #front: SlipSession | undefined;
  /** The conversation in AI Chat that its user reads; none while that is closed. */
  #talk: number | undefined;
  /** The conversation in which its user has written something that can't be sent before the AI is done. */
  #interrupted: number | undefined;
  #around: SlipSurroundings | undefined;
  #lastId = 0;
  readonly #outside: SlipOutside;
  readonly #changed = signal();

  constructor(outside: SlipOutside) {
    this.#outside = outside;
    this.#changed.subscribe(() => {
      this.#front = this.shown();
    });
  }

  readonly subscribe = this.#changed.subscribe;

  /** What came of an order goes before the next question: that may ask for the same order once more. */
  shown = (): SlipSession | undefined => {
    const slips = this.#slips.filter((slip) => !slip.isAway && !this.#passed.includes(slip));
    if (this.#isBackHeld && slips.every((slip) => slip.isBack)) return undefined;
    return slips.find((slip) => slip.isBack) ?? slips.at(-1);
  };

  open = (request: SlipRequest): void => {
    const before = this.shown();
    this.#lastId += 1;
    const slip = new SlipSession(this.#lastId, request, this.#around, this.#outside, this.#tell, () =>
      this.#remove(slip),
    );
    const asksAgain = (other: SlipSession) => !other.hasNews && isAskedAgain(other.request, request);
    const isAgain = [...this.#waiting, ...(before ? [before] : [])].some(asksAgain);
    const staysInChat = this.#isElsewhere(request) || this.#isInterrupted(request);
    const others = request.from === undefined ? [] : [...this.#waiting, ...this.#slips.filter(isAside)];
    for (const older of others.filter(asksAgain)) {
      slip.replace(older);
      this.#remove(older);
    }
    if (request.aside || (staysInChat && !request.sent && !isAgain)) {
      this.#slips = [slip, ...this.#slips];
      return void slip.putAway();
    }
    if (request.from !== undefined) {
      const isHeld = before && (request.ofChat || before.isUnderWay || isUnsure(before.phase) || before.leftUndone);
      const isInstead = before?.phase.at === "ready" && asksAgain(before);
      const waits = before ? isHeld && !isInstead : this.#isUserBusy();
      if (waits) return void this.#wait(slip);
      if (before) slip.comeUnasked();
    }
    if (before?.request.from !== undefined && request.from !== undefined) {
      slip.place = before.place;
      if (asksAgain(before)) slip.replace(before);
      // A no to the same question is one to this as well. What had been answered asked for none.
      if (!before.isUnderWay) slip.comeUnderHand();
    }
    this.#slips = [...this.#slips, slip];
    // The AI's question comes again after its user's own: its order could still be sent.
    const staysOpen = before?.phase.at === "ready" && before.isUnderWay && before.request.from !== undefined;
    if (before?.mayReturn && !request.ofChat) before.putAway();
    else if (before && staysOpen && request.from === undefined && !asksAgain(before)) {
      this.#slips = this.#slips.filter((other) => other !== before);
      this.#waiting = [before, ...this.#waiting];
    } else if (before && !before.isBack) {
      // Who goes on from their own order to the next has read what came of it.
      const isOwnNext = before.request.from === undefined && request.from === undefined;
      if (!isOwnNext && !asksAgain(before)) this.#pass(before);
      this.#remove(before);
      if (isOwnNext) this.#leaveOpen(before);
    }
    this.#tell();
  };

  readonly #tell = (): void => {
    for (const slip of this.#slips.filter((one) => this.#givesWay(one))) {
      this.#pass(slip);
      // What has left something undone comes back once that other slip is put away.
      if (!slip.leftUndone && !isUnsure(slip.phase)) this.#remove(slip);
    }
    // What its user is reading stays.
    const [shown, all] = [this.shown(), [...this.#slips, ...this.#waiting]];
    for (const slip of all) if (slip !== shown) for (const later of all) slip.noteLater(later);
    // The slip that tells what was done there since, or any other, names what was before.
    for (const slip of this.#superseded()) {
      this.#remove(slip);
      if (this.shown()) this.#pass(slip);
    }
    const front = this.shown();
    const before = this.#waiting.filter((slip) => front && slip.isSuperseded && !slip.hasFollowed(front));
    for (const slip of before.filter(isTold)) {
      this.#pass(slip);
      this.#remove(slip);
    }
    this.#holdBack();
    this.#changed.tell();
  };

  /** What comes back by itself would take the press that is meant for what lies under it. */
  #holdBack(): void {
    const busy = !this.#front && this.shown()?.isBack && this.#outside.userBusy();
    if (!busy) return;
    this.#isBackHeld = true;
    if (!this.#isUserOnWay) this.#waitFor(busy);
  }

  /**
   * Those that would come back with what came of a change though a later one has gone through there: they would read as if
   * theirs still held.
   */
  #superseded(): readonly SlipSession[] {
    return this.#slips.filter(
      (slip) => slip.isBack && slip.isSuperseded && isTold(slip) && !this.#passed.includes(slip),
    );
  }

  /**
   * It comes back with what came of a close, cancel or change, and its user has opened another slip since: that names it. A
   * new order is told before the next question, which may ask for the same once more.
   */
  #givesWay(slip: SlipSession): boolean {
    const preview = previewOf(slip.phase);
    if (!slip.isBack || !isTold(slip) || !preview || !deedOf(preview) || this.#passed.includes(slip)) return false;
    return this.#slips.some((other) => other.id > slip.id && other.request.from === undefined && !other.isAway);
  }

  /** The oldest first. */
  passed = (): readonly SlipSession[] => this.#passed;

  /**
   * What AIs have sent, or may have sent, after the shown slip's order, the oldest first: what came of that one may not hold any
   * more.
   */
  since = (): readonly SlipSession[] => {
    const shown = this.shown();
    const later = this.#waiting.filter((slip) => shown && slip.hasNews && slip.hasFollowed(shown));
    return later.sort((a, b) => a.ended - b.ended);
  };

  #pass(slip: SlipSession): void {
    if (slip.request.from !== undefined) slip.lapse();
    if (isTold(slip) || isMissed(slip)) this.#passed = [...this.#passed, slip];
  }

  /** An AI's newest question goes before its older ones, and after what is to be told of its orders; the chat's wait in turn. */
  #wait(slip: SlipSession): void {
    const { from } = slip.request;
    const told = this.#waiting.findLastIndex((other) => other.request.from === from && other.hasNews);
    const older = this.#waiting.findIndex((other, i) => i > told && asks(other, from));
    this.#waiting = this.#waiting.toSpliced(older < 0 ? this.#waiting.length : older, 0, slip);
    this.#changed.tell();
  }

  /** What else AIs ask its user, the next one first. */
  waiting = (): readonly SlipPreview[] => this.#asked(this.#waiting);

  /** Of those, what no slip names: it comes once its user is through with what they have open. */
  heldBack = (): readonly SlipPreview[] => (this.shown() ? [] : this.waiting());

  #asked = (slips: readonly SlipSession[]): readonly SlipPreview[] =>
    slips.flatMap((slip) => (slip.phase.at === "ready" && slip.isUnderWay ? slip.phase.preview : []));

  /** Of those, what the same AI has prepared after this one, and may have meant instead. */
  corrections = ({ id, request }: SlipSession): readonly SlipPreview[] =>
    this.#asked(this.#waiting.filter((slip) => slip.id > id && mayCorrect(request, slip.request)));

  /** The chat's user has stopped it: what it had prepared no longer opens by itself. */
  putChatAside = (): void => this.#putAside(({ ofChat }) => ofChat === true);

  /**
   * The chat's user has written to it again, perhaps to take back what they had asked for: what they haven't seen of that no
   * longer opens by itself. What they have open stays, and says so.
   */
  chatAsked = (): void => {
    this.#interrupted = undefined;
    this.putChatAside();
    for (const slip of this.#slips) if (slip.request.ofChat && !this.#isElsewhere(slip.request)) slip.noteWritten();
  };

  /** The same, but it is still at work: what it prepares until their text is sent doesn't know of that either. */
  chatInterrupted = (): void => {
    this.#interrupted = this.#talk;
    this.putChatAside();
  };

  #isInterrupted = ({ talk }: SlipRequest): boolean => talk !== undefined && talk === this.#interrupted;

  /** The chat's user has opened this conversation: what is prepared in another stays there until they ask for it. */
  readTalk = (talk: number | undefined): void => {
    this.#talk = talk;
    this.#putAside((request) => this.#isElsewhere(request));
    // It came while their press was on its way.
    const shown = this.shown();
    if (!shown?.mayReturn || !this.#isElsewhere(shown.request)) return;
    shown.putAway();
    this.#letGo(shown);
  };

  #isElsewhere = ({ talk }: SlipRequest): boolean =>
    talk !== undefined && this.#talk !== undefined && talk !== this.#talk;

  /** The user has deleted this conversation, or all: what they haven't sent of it is withdrawn, and that is no no to it. */
  withdrawTalk = async (talk: number | undefined): Promise<void> => {
    const isOfIt = ({ request }: SlipSession) => request.ofChat && (talk === undefined || request.talk === talk);
    const slips = [...this.#waiting, ...this.#slips].filter((slip) => isOfIt(slip) && isOpen(slip));
    for (const slip of slips) await this.#withdraw(slip, "over");
  };

  #ofAis(): readonly SlipSession[] {
    const shown = this.shown();
    return [...(shown?.request.from === undefined ? [] : [shown]), ...this.#waiting];
  }

  /** All that AIs ask, what its user reads before what waits. */
  asked = (): readonly SlipPreview[] => this.#asked(this.#ofAis());

  /** What this one asks about was closed or cancelled meanwhile: its AI hears that, and its user isn't asked. */
  withdrawGone = async (token: string): Promise<void> => {
    const slip = this.#ofAis().find(({ phase }) => previewOf(phase)?.confirm_token === token);
    if (slip?.phase.at !== "ready" || !(await slip.decline("gone"))) return;
    // What else it tells its user may not have read yet.
    this.#remove(slip);
    this.#letGo(slip);
  };

  #putAside(isMeant: (request: SlipRequest) => boolean): void {
    for (const slip of this.#waiting.filter((one) => isMeant(one.request) && isOpen(one))) {
      if (!slip.mayReturn) {
        this.#remove(slip);
        continue;
      }
      this.#waiting = this.#waiting.filter((other) => other !== slip);
      this.#slips = [slip, ...this.#slips];
      slip.putAway();
    }
  }

  isUnanswered = (token: string): boolean =>
    [...this.#slips, ...this.#waiting].some(
      ({ phase, isUnderWay }) => phase.at === "ready" && isUnderWay && phase.preview.confirm_token === token,
    );

  /** What AI Chat has prepared in this conversation, and its user has yet to answer there; the first one first. */
  asideIn = (talk: number): readonly SlipPreview[] =>
    this.#asked(this.#slips.filter((slip) => isAside(slip) && slip.request.talk === talk)).toReversed();

  isAside = (token: string): boolean => this.#aside(token) !== undefined;

  showAgain = (token: string): void => this.#aside(token)?.comeBack();

  #aside(token: string): SlipSession | undefined {
    return this.#slips.find((slip) => isAside(slip) && slip.request.preview?.confirm_token === token);
  }

  /** The slip of a grid that is being sent, for as long as its user hasn't stopped that: they may have put it away. */
  sendingGrid = (account: string | undefined, gridId: number): SlipSession | undefined =>
    [...this.#slips, ...this.#waiting].find(
      ({ phase, isStopped, account: its }) =>
        phase.at === "confirming" &&
        phase.preview.about.action === "grid" &&
        phase.preview.grid_id === gridId &&
        its === account &&
        !isStopped,
    );

  /** The user has read what it tells. */
  close(slip: SlipSession): void {
    if (this.#putOff(slip)) return;
    slip.noteRead();
    this.#end(slip);
  }

  #end(slip: SlipSession): void {
    const read = slip === this.shown() ? [...this.#passed, slip] : [slip];
    if (slip === this.shown()) this.#passed = [];
    this.#remove(slip);
    for (const one of read) this.#leaveOpen(one);
    this.#letGo(slip);
  }

  /** Whoever has looked for a lost order in vain may have looked too early: its slip comes back with what came of it. */
  #leaveOpen(slip: SlipSession): void {
    if (!this.#slips.includes(slip) && slip.leaveOpen()) this.#slips = [slip, ...this.#slips];
  }

  /**
   * A press that came before anybody could read the slip was for what stood there before, and that has gone already. The
   * slip comes again once its user rests, as if they had pressed in time.
   */
  #putOff(slip: SlipSession): boolean {
    if (!slip.isUnread) return false;
    slip.keep();
    slip.markRead();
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
      for (const named of this.#superseded()) this.#remove(named);
      this.#changed.tell();
      if (slip.hasNews) for (const other of [...this.#slips, ...this.#waiting]) other.overtake(slip);
      if (slip.isLeftOpen) return;
      if (slip.phase.at === "done" || slip.phase.at === "failed") slip.request.onSpent?.(isUnsure(slip.phase));
      if (slip.phase.at === "done") {
        const { executed } = slip.phase.answer;
        slip.request.onDone?.(executed);
        if (executed && slip.request.from === undefined) emit("zuv:own-order-sent");
      }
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

  /** They would answer with the keys that were meant for the next field, or with the press for what they have open. */
  #isUserBusy(): boolean {
    if (!this.#isUserOnWay) this.#waitFor(this.#outside.userBusy());
    return this.#isUserOnWay;
  }

  #waitFor(rest: Promise<unknown> | undefined): void {
    if (!rest) return;
    this.#isUserOnWay = true;
    void rest.then(() => {
      this.#isUserOnWay = false;
      this.#isBackHeld = false;
      this.#showNext();
    });
  }

  /**
   * A question that ran out while it waited, or whose terminal left, isn't asked any more, but its user is told that nothing
   * was sent. Such a one gives way to the next, which names it, and so does one whose order has ended. `news`: an unsure one
   * that is known to be still worth telling.
   */
  #showNext(news?: SlipSession): void {
    for (const slip of this.#waiting) slip.lapse();
    // An AI's newest question waits before its older ones, but what came of them is told in the order in which it came.
    const told = this.#waiting.filter(isTold).sort((a, b) => a.ended - b.ended);
    this.#waiting = this.#waiting.map((slip) => (isTold(slip) ? told.shift()! : slip));
    while (!this.shown() && !this.#isUserOnWay && this.#waiting.length > 0) {
      if (isUnsure(this.#waiting[0].phase) && this.#waiting[0] !== news) {
        void this.#showNews(this.#waiting[0]);
        break;
      }
      const [next] = this.#waiting.splice(0, 1);
      const isNews = isTold(next) || isMissed(next);
      // An unsure one may turn out to be no news, and then there would be no slip to name this.
      const givesWay =
        isNews &&
        !isUnsure(next.phase) &&
        this.#waiting.some(
          (later) => later.isUnderWay || later.phase.at === "done" || later.leftUndone || isMissed(later),
        );
      if ((next.isUnderWay || isNews) && !givesWay) this.#slips = [...this.#slips, next];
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
    if (this.#putOff(slip)) return;
    slip.noteRead();
    await this.#withdraw(slip, isOver ? "over" : undefined);
  }

  async #withdraw(slip: SlipSession, why?: "over"): Promise<void> {
    if (await slip.decline(why)) this.#end(slip);
  }

  /** Escape or a press beside the slip: a no as well, unless its user may come back to it. */
  async leave(slip: SlipSession): Promise<void> {
    if (slip.isJustWarning) return;
    if (!slip.mayReturn) return this.decline(slip);
    this.#passed = [];
    slip.putAway();
    this.#letGo(slip);
  }

  /** The user has stopped this AI, or paused all: nothing that was asked so stands any more. */
  async declineAis(ai?: string): Promise<void> {
    const asking = [...this.#waiting, ...this.#slips].filter(
      ({ askedBy }) => askedBy !== undefined && (ai === undefined || askedBy === ai),
    );
    // The stop may have cut short what it shows: that is still to be told.
    const goes = (slip: SlipSession) => slip.phase.at === "ready" || (slip === this.shown() && !slip.leftUndone);
    for (const slip of asking) if (goes(slip)) await this.#withdraw(slip);
  }

  waits = (token: string): void => {
    for (const slip of this.#slips) slip.waits(token);
  };

  /** An AI sends the order that a slip asks about, or the turn has come of one that waited. */
  leaves = (token: string): void => {
    for (const slip of [...this.#slips, ...this.#waiting]) slip.leaves(token);
  };

  /** An AI client confirmed the order that a slip asks about. */
  answered = (token: string, answer: IpcResult<ConfirmResult>): void => {
    const asking = this.shown();
    const before = asking?.phase.at;
    const isAsked = before === "ready" || (before === "confirming" && !asking?.isSent);
    const all = [...new Set([...this.#slips, ...this.#waiting, ...this.#passed])];
    // Those who show them see that one may tell something else now.
    this.#passed = [...this.#passed];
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
    const asking = [...this.#waiting, ...this.#slips].filter(({ phase }) => phase.at === "ready");
    const shown = this.shown();
    this.#around = around;
    for (const slip of this.#waiting) slip.follow(around);
    for (const slip of this.#slips) {
      if (slip.leftBehind(around)) {
        this.#remove(slip);
        this.#letGo(slip);
      } else slip.follow(around);
    }
    // Only the slip that its user is reading tells them of the pause.
    for (const slip of asking) {
      if (slip === shown || !slip.isPaused) continue;
      void slip.decline();
      this.#remove(slip);
    }
  }
}
