import { isPressHeld } from "../base/state/held-presses.ts";
import { type Readable, store } from "../base/state/store.ts";
import type { CloseAsk } from "./close-ask.ts";
import {
  type CloseProgress,
  type CloseRun,
  closeAllOneByOne,
  closeManyTogether,
  closeProfitableOneByOne,
} from "./close-many.ts";
import { type CloseOutcome, type CloseOutside, closeOneForReceipt, PAGE } from "./close-one.ts";
import { closeKindText, type FactsOf, type ListedPosition } from "./position-rules.ts";
import { type CloseReport, pushCloseReceipt } from "./receipts.ts";

/** A closed position takes this long to leave its list, which isn't read again before. */
const LEAVING_MS = 300;
const MARKED_MS = 5000;

/** The list that closes are asked from, as it is at that moment. */
interface CloseHost {
  account: string;
  positions: readonly ListedPosition[];
  factsOf: FactsOf;
  onChanged(): void;
  /** True pauses the reading of positions; false has them read at once. */
  onHold(held: boolean): void;
}

interface DeskState {
  /** What the dialog shows. */
  ask?: CloseAsk;
  busy: boolean;
  progress?: CloseProgress;
  /** Known to be closed, though the list may still hold them. Never one whose fate is unknown. */
  closed: ReadonlySet<number>;
}

/** The closes of one list of positions, one at a time: the question, the run, and its receipt. */
export class CloseDesk {
  readonly #state = store<DeskState>({ busy: false, closed: new Set() });
  readonly state: Readable<DeskState> = this.#state;
  readonly #host: () => CloseHost;
  readonly #outside: CloseOutside;
  #stopped = false;
  #unmarking: ReturnType<typeof setTimeout> | undefined;

  constructor(host: () => CloseHost, outside = PAGE) {
    this.#host = host;
    this.#outside = outside;
  }

  /**
   * Closing all always shows its dialog, where the run can be stopped even if there was no question. A press that is
   * held asks too, and the dialog says why.
   */
  ask(ask: CloseAsk, atOnce: boolean): void {
    if (this.#state.get().busy) return;
    const held = isPressHeld("account") || (ask.kind === "one" && isPressHeld("row"));
    const instant = atOnce && !held;
    if (!instant || ask.kind === "close") this.#state.patch({ ask });
    if (instant) void this.run(ask);
  }

  readonly cancel = (): void => this.#state.patch({ ask: undefined });

  readonly stop = (): void => {
    this.#stopped = true;
  };

  async run(ask: CloseAsk): Promise<void> {
    if (this.#state.get().busy) return;
    const { account, positions, factsOf, onChanged, onHold } = this.#host();
    const tickets = ask.kind === "one" ? [ask.ticket] : ask.tickets;
    const asked = positions.filter(({ ticket }) => tickets.includes(ticket));
    if (ask.kind === "one" && asked.length === 0) return this.cancel();

    const kind: CloseReport["kind"] =
      ask.kind === "one" ? closeKindText(asked[0]) : ask.kind === "all" ? "TAKE CUANS" : "TUTUP SEMUA";
    const begun = this.#outside.now();
    const onClosed = (ticket: number) => this.#state.patch({ closed: new Set(this.#state.get().closed).add(ticket) });
    clearTimeout(this.#unmarking);
    this.#state.patch({ busy: true });
    if (ask.kind !== "one") onHold(true);
    try {
      const outcome = await this.#close(ask, asked, { account, factsOf, onClosed });
      pushCloseReceipt({ kind, account, begun, asked: tickets.length, ...outcome });
    } finally {
      this.#state.patch({ busy: false, progress: undefined, ask: undefined });
      if (ask.kind !== "one") setTimeout(() => onHold(false), LEAVING_MS);
      else setTimeout(onChanged, this.#state.get().closed.has(ask.ticket) ? LEAVING_MS : 0);
      this.#unmarking = setTimeout(() => this.#state.patch({ closed: new Set() }), MARKED_MS);
    }
  }

  async #close(ask: CloseAsk, asked: readonly ListedPosition[], run: CloseRun): Promise<CloseOutcome> {
    const outside = this.#outside;
    if (ask.kind === "one") {
      const { closed, ...outcome } = await closeOneForReceipt(asked[0], run.factsOf, run.account, outside);
      if (closed) run.onClosed?.(ask.ticket);
      return outcome;
    }
    if (ask.kind === "all") {
      return (await closeManyTogether(asked, true, run, outside)) ?? closeProfitableOneByOne(ask.tickets, run, outside);
    }
    this.#stopped = false;
    const onProgress = (progress: CloseProgress) => this.#state.patch({ progress });
    const watched = { ...run, onProgress, stopped: () => this.#stopped };
    const start = { done: 0, total: ask.tickets.length, sum: 0 };
    onProgress({ ...start, together: true });
    const outcome = await closeManyTogether(asked, false, watched, outside);
    if (outcome) return outcome;
    onProgress({ ...start, together: false });
    return closeAllOneByOne(ask.tickets, watched, outside);
  }
}
