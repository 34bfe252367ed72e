import { accountKey } from "../../core/accounts/key.ts";
import type { AccountConflict, UnseenAlert } from "../../shared/status.ts";
import type { Push } from "../page/push.ts";

const MAX_UNSEEN = 20;

/** What the experts told and the user hasn't seen yet. */
export class Unseen {
  readonly #push: Push;
  #alerts: UnseenAlert[] = [];
  readonly #conflicts = new Map<string, AccountConflict>();

  constructor(push: Push) {
    this.#push = push;
  }

  get alerts(): UnseenAlert[] {
    return this.#alerts;
  }

  /** Those that aren't settled, the latest last. */
  get conflicts(): AccountConflict[] {
    return [...this.#conflicts.values()];
  }

  conflicting(conflict: AccountConflict): void {
    const account = accountKey(conflict.login, conflict.server);
    this.#conflicts.delete(account);
    this.#conflicts.set(account, conflict);
    if (this.#conflicts.size > MAX_UNSEEN) this.#conflicts.delete(this.#conflicts.keys().next().value!);
  }

  /** An expert that was turned away has found its place. Two that push each other out connect all the time. */
  connected(account: string): void {
    if (this.#conflicts.get(account)?.code !== "taking_turns") this.#conflicts.delete(account);
  }

  add(alert: Omit<UnseenAlert, "at">, at = Date.now()): void {
    this.#keep([...this.#alerts, { ...alert, at }].slice(-MAX_UNSEEN));
  }

  clear(): void {
    this.#keep([]);
  }

  #keep(alerts: UnseenAlert[]): void {
    this.#alerts = alerts;
    this.#push("onAlertsUnseen", alerts);
  }
}
