import type { AccountConflict, UnseenAlert } from "../../shared/status.ts";
import type { Push } from "../page/push.ts";

const MAX_UNSEEN = 20;

/** What the experts told and the user hasn't seen yet. */
export class Unseen {
  readonly #push: Push;
  #alerts: UnseenAlert[] = [];
  /** The last expert that was turned away. */
  conflict: AccountConflict | undefined;

  constructor(push: Push) {
    this.#push = push;
  }

  get alerts(): UnseenAlert[] {
    return this.#alerts;
  }

  add(text: string, at = Date.now()): void {
    this.#keep([...this.#alerts, { text, at }].slice(-MAX_UNSEEN));
  }

  clear(): void {
    this.#keep([]);
  }

  #keep(alerts: UnseenAlert[]): void {
    this.#alerts = alerts;
    this.#push("onAlertsUnseen", alerts);
  }
}
