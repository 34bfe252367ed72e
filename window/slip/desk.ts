import type { ConfirmResult } from "../../shared/orders.ts";
import type { IpcResult } from "../../shared/result.ts";
import { signal } from "../base/state/store.ts";
import type { SlipRequest } from "./open-slip.ts";
import { type SlipOutside, SlipSession, type SlipSurroundings } from "./session.ts";

/**
 * Shows one slip at a time, the newest. One whose order is just being sent is not lost to the next: it waits behind it
 * and comes back with its outcome.
 */
export class SlipDesk {
  /** The last one that isn't away is shown. */
  #slips: readonly SlipSession[] = [];
  #around: SlipSurroundings | undefined;
  #lastId = 0;
  readonly #outside: SlipOutside;
  readonly #changed = signal();

  constructor(outside: SlipOutside) {
    this.#outside = outside;
  }

  readonly subscribe = this.#changed.subscribe;

  shown = (): SlipSession | undefined => this.#slips.findLast((slip) => !slip.isAway);

  open = (request: SlipRequest): void => {
    const before = this.shown();
    this.#lastId += 1;
    const slip = new SlipSession(this.#lastId, request, this.#around, this.#outside, this.#changed.tell);
    this.#slips = [...this.#slips, slip];
    if (before) this.close(before);
    this.#changed.tell();
  };

  /** While orders are being sent the slip stays; if they hang or were stopped, it is hidden until they have ended. */
  close(slip: SlipSession): void {
    if (slip.phase.at === "confirming") slip.putAway();
    if (slip.phase.at === "confirming" || !this.#slips.includes(slip)) return;
    this.#slips = this.#slips.filter((other) => other !== slip);
    this.#changed.tell();
    if (slip.phase.at === "done" || slip.phase.at === "failed") slip.request.onSpent?.();
    if (slip.phase.at === "done") slip.request.onDone?.();
    slip.request.onClose?.();
  }

  /** "Batal". Escape and a press beside the slip only put it away. */
  async decline(slip: SlipSession): Promise<void> {
    if (await slip.decline()) this.close(slip);
  }

  /** An AI client confirmed the order that a slip asks about. */
  answered = (token: string, answer: IpcResult<ConfirmResult>): void => {
    for (const slip of this.#slips) slip.answered(token, answer);
  };

  follow(around: SlipSurroundings): void {
    this.#around = around;
    for (const slip of this.#slips) {
      if (slip.leftBehind(around)) this.close(slip);
      else slip.follow(around);
    }
  }
}
