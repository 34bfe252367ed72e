import { goesBy } from "../../core/analysis/positions.ts";
import { t } from "../../shared/i18n/t.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import { isUnaccepted } from "../account/choice.ts";
import { setOffUnsent } from "../base/data/set-off.ts";
import { emit } from "../base/state/events.ts";
import { executionMode } from "../base/state/execution-mode.ts";
import { isPressHeld } from "../base/state/held-presses.ts";
import { type Readable, store } from "../base/state/store.ts";
import { hedgeReasons } from "../slip/hedge-reasons.ts";
import { LATE_MS } from "../slip/session.ts";
import { type CloseAsk, closeOffer, endsAll } from "./close-ask.ts";
import {
  type CloseProgress,
  type CloseRun,
  closeLosing,
  closeManyTogether,
  closeOneByOne,
  closeProfitable,
} from "./close-many.ts";
import { type CloseOutcome, type CloseOutside, closeWithReceipt, noteCloses, PAGE } from "./close-one.ts";
import { MovedRows, OfferedRows } from "./moved-rows.ts";
import { type FactsOf, isGain, type ListedPosition } from "./position-rules.ts";
import { pushCloseReceipt } from "./receipts.ts";
import { stillWaiting, stillWaitingOn } from "./still-waiting.ts";

type SeveralAsk = Exclude<CloseAsk, { kind: "one" }>;

/** A closed position takes this long to leave its list, which isn't read again before. */
const LEAVING_MS = 300;
const MARKED_MS = 5000;
/** A position around its entry price comes into profit again and again, and is taken only while it is there. */
const AROUND_ENTRY_MS = 2000;

/**
 * Whether others have given the active chart its symbol and the user hasn't met it yet, asked at every press; `meet`: now
 * they have.
 */
export interface ChartNews {
  isUnmet(): boolean;
  meet(): void;
}

/** The list that closes are asked from, as it is at that moment. */
interface CloseHost {
  account: string;
  positions: readonly ListedPosition[];
  /** Where it shows the symbol of whichever chart is active. */
  follows: ChartNews | undefined;
  factsOf: FactsOf;
  onChanged(): void;
  /** True pauses the reading of positions; false has them read at once. */
  onHold(held: boolean): void;
}

interface DeskState {
  /** What the dialog shows. */
  ask?: CloseAsk;
  /** Several are being closed: no others are, until they are through or MT5 is late. */
  busy: boolean;
  /** Which ones. */
  closing: ReadonlySet<number>;
  progress?: CloseProgress;
  /** Known to be closed, though the list may still hold them. Never one whose fate is unknown. */
  closed: ReadonlySet<number>;
}

/** Several that are being closed, until their user goes on without waiting for them. */
interface Run {
  ask: SeveralAsk;
  isStopped: boolean;
}

const IDLE = { busy: false, closing: new Set<number>(), progress: undefined };

/**
 * The closes of one list of positions: the question, the run, and its receipt. Several are closed by one run at a time. What
 * MT5 is late to answer holds up no other close.
 */
export class CloseDesk {
  readonly #state = store<DeskState>({ ...IDLE, closed: new Set() });
  readonly state: Readable<DeskState> = this.#state;
  readonly moved = new MovedRows(true);
  /** What the buttons that close several have in sight. */
  readonly offered = { all: new OfferedRows(AROUND_ENTRY_MS), close: new OfferedRows() };
  readonly #host: () => CloseHost;
  readonly #outside: CloseOutside;
  #present: Run | undefined;
  #late: ReturnType<typeof setTimeout> | undefined;
  #unmarking: ReturnType<typeof setTimeout> | undefined;

  constructor(host: () => CloseHost, outside = PAGE) {
    this.#host = host;
    this.#outside = outside;
  }

  /**
   * Closing all always shows its dialog, where the run can be stopped even if there was no question. A press that is
   * held asks too, and the dialog says why. So does one on an account that the user hasn't accepted yet.
   */
  ask(ask: CloseAsk, atOnce: boolean): void {
    if (this.#isHeldUp(ask)) return void this.#tellUntaken(ask);
    const { account, follows } = this.#host();
    if (endsAll(ask)) emit("zuv:closing-all", account);
    const isUnmet = follows?.isUnmet();
    const held =
      isPressHeld("account") ||
      isPressHeld("screen") ||
      isPressHeld("list") ||
      (follows && isPressHeld("chart")) ||
      isUnmet ||
      isUnaccepted() ||
      (ask.kind === "one" ? this.moved.isHeld(ask.ticket) : this.offered[ask.kind].isHeld(ask.tickets));
    const instant = atOnce && !held;
    if (!instant || ask.kind === "close") this.#state.patch({ ask });
    if (instant) void this.run(ask);
  }

  readonly cancel = (): void => this.#state.patch({ ask: undefined });

  /** The run goes on, and its receipt comes with its end. */
  readonly putAway = (): void => {
    this.#end(this.#present);
    this.#host().onHold(false);
  };

  /** Where there is a dialog, its user may leave it. */
  #makeWayWhenLate(): void {
    clearTimeout(this.#late);
    if (!this.#state.get().ask) this.#late = setTimeout(this.putAway, LATE_MS);
  }

  #isHeldUp(ask: CloseAsk): boolean {
    const { busy, closing } = this.#state.get();
    return ask.kind === "one" ? closing.has(ask.ticket) : busy;
  }

  /** Whoever presses to close all while those in profit are being closed must not take that for it. */
  #tellUntaken(ask: CloseAsk): void {
    if (ask.kind !== "close" || this.#present?.ask.kind !== "all") return;
    const { closing } = this.#state.get();
    const open = ask.tickets.filter((ticket) => !closing.has(ticket));
    if (open.length === 0) return;
    const notes = [t("TAKE CUANS masih berjalan saat TUTUP SEMUA ditekan. Tekan sekali lagi untuk menutup sisanya.")];
    const { account } = this.#host();
    const begun = this.#outside.now();
    const left = { asked: open.length, rows: [], validated: 0, notes, open, refused: open };
    pushCloseReceipt({ kind: "TUTUP SEMUA", account, begun, ...left });
  }

  /** Makes way for other closes. Another run may have begun since this one did. */
  #end(run: Run | undefined): void {
    if (run === undefined || run !== this.#present) return;
    this.#present = undefined;
    const { ask } = this.#state.get();
    // Another question may stand there by now.
    this.#state.patch({ ...IDLE, ask: ask?.kind === run.ask.kind ? undefined : ask });
  }

  /** Its question goes by itself: whoever was about to say yes must not take that for their closing. */
  readonly lapse = (ask: CloseAsk): void => {
    if (ask.kind === "one") return;
    const { account, positions } = this.#host();
    const n = positions.filter(({ ticket }) => ask.tickets.includes(ticket)).length;
    if (n === 0 && ask.kind === "all") return;
    const [gone, others] = [ask.tickets.length - n, positions.length - n];
    const isLoss = ask.kind === "close" && ask.only === "lose";
    const left = isLoss ? t("{n} dilewati: sudah tidak rugi.", { n }) : t("{n} dilewati: sudah tidak untung.", { n });
    const notes = [
      ...(n > 0 ? [left] : []),
      ...(gone > 0 ? [t("{n} dilewati: sudah tertutup.", { n: gone })] : []),
      ...(others > 0 && ask.kind === "close" ? [t("{n} posisi lain tetap terbuka.", { n: others })] : []),
    ];
    const kind = ask.kind === "all" ? "TAKE CUANS" : "TUTUP SEMUA";
    const begun = this.#outside.now();
    pushCloseReceipt({ kind, account, begun, asked: ask.tickets.length, rows: [], validated: 0, notes });
  };

  readonly stop = (): void => {
    if (this.#present) this.#present.isStopped = true;
  };

  run(ask: CloseAsk): Promise<void> {
    // Where there was something to meet, the question has named the symbol, and this is its yes.
    this.#host().follows?.meet();
    const run = this.#run(ask);
    // Between its requests it only looks.
    setOffUnsent(run.then(() => undefined));
    return run;
  }

  async #run(ask: CloseAsk): Promise<void> {
    if (this.#isHeldUp(ask)) return;
    if (ask.kind === "one") return this.#runOne(ask.ticket);
    const { account, positions, factsOf, onHold } = this.#host();
    const { tickets } = ask;
    const asked = positions.filter(({ ticket }) => tickets.includes(ticket));
    const { others } = closeOffer(ask, positions);
    const kind = ask.kind === "all" ? "TAKE CUANS" : "TUTUP SEMUA";
    const begun = this.#outside.now();
    const mode = executionMode();
    const run: Run = { ask, isStopped: false };
    this.#present = run;
    this.#state.patch({ busy: true, closing: new Set(tickets) });
    onHold(true);
    this.#makeWayWhenLate();
    const isThrough = noteCloses(account, tickets, this.#outside);
    const onClosed = (ticket: number) => {
      this.#mark(ticket);
      if (run === this.#present) this.#makeWayWhenLate();
    };
    try {
      const outcome = await this.#close(run, asked, {
        ...{ account, mode, seen: asked, factsOf, onClosed },
        ofAll: endsAll(ask),
      });
      const hasClosed = outcome.rows.length > 0;
      const onceClosed = async () => {
        const gone = hasClosed ? outcome.rows : asked;
        if (ask.kind !== "close") {
          const closed = asked.filter(({ ticket }) => gone.some((one) => one.ticket === ticket));
          return stillWaitingOn(closed, account, this.#outside);
        }
        const loosened = hedgeReasons(positions, gone).map(toUser);
        const known = positions.map(({ ticket }) => ticket);
        return [
          ...loosened,
          ...(ask.locked > 0 ? [t("{n} posisi bergembok tetap terbuka.", { n: ask.locked })] : []),
          ...(others > 0 ? [t("{n} posisi lain tetap terbuka.", { n: others })] : []),
          ...(await stillWaiting(account, known, this.#outside)),
        ];
      };
      if (hasClosed) outcome.notes.push(...(await onceClosed()));
      pushCloseReceipt({ kind, account, begun, asked: tickets.length, ...outcome, ...(!hasClosed && { onceClosed }) });
    } finally {
      isThrough();
      if (run === this.#present) clearTimeout(this.#late);
      this.#end(run);
      setTimeout(() => {
        if (!this.#present) onHold(false);
      }, LEAVING_MS);
      this.#unmarkLater();
    }
  }

  /** The question goes with its yes, so that the hand is free for the next while the broker answers. */
  async #runOne(ticket: number): Promise<void> {
    const { account, positions, factsOf, onChanged } = this.#host();
    const position = positions.find((one) => goesBy(one, ticket));
    this.cancel();
    if (!position) return;
    const closed = await closeWithReceipt(position, factsOf, account, isGain(position), this.#outside);
    if (closed) this.#mark(ticket);
    setTimeout(onChanged, closed ? LEAVING_MS : 0);
    this.#unmarkLater();
  }

  readonly #mark = (ticket: number): void =>
    this.#state.patch({ closed: new Set(this.#state.get().closed).add(ticket) });

  #unmarkLater(): void {
    clearTimeout(this.#unmarking);
    // While several are being closed the list isn't read, and still holds what has closed.
    this.#unmarking = setTimeout(() => this.#state.get().busy || this.#state.patch({ closed: new Set() }), MARKED_MS);
  }

  async #close(run: Run, asked: readonly ListedPosition[], how: CloseRun): Promise<CloseOutcome> {
    const outside = this.#outside;
    const { ask } = run;
    if (ask.kind === "all" && !this.#state.get().ask) return closeProfitable(asked, how, outside);
    const onProgress = (progress: CloseProgress) => {
      if (run === this.#present) this.#state.patch({ progress });
    };
    const watched = { ...how, onProgress, stopped: () => run.isStopped };
    const start = { done: 0, total: ask.tickets.length, sum: 0 };
    onProgress({ ...start, together: true });
    if (ask.kind === "all" || ask.only === "win") return closeProfitable(asked, watched, outside);
    if (ask.only === "lose") return closeLosing(asked, watched, outside);
    const outcome = await closeManyTogether(asked, false, watched, outside);
    if (outcome) return outcome;
    onProgress({ ...start, together: false });
    return closeOneByOne(ask.tickets, "all", watched, outside);
  }
}
