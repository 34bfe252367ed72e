import { sum } from "../core/analysis/sum.ts";
import { stillToRemove } from "../core/automation/ea-told.ts";
import type { Runtime } from "../core/runtime.ts";
import { keepAwake } from "../desktop/power.ts";

/** What runs only while the program does, and would be missed, by what becomes of it after a quit. */
export interface Waiting {
  /** Scheduled tasks, and watches that are switched on. */
  plans: number;
  /** Conditional orders that this program watches: while it is closed, nobody sends them. */
  watchedHere: number;
  /** Those that the experts keep, and send by themselves. */
  inExperts: number;
  /** The cancelled ones of which their experts must still hear. */
  removals: number;
}

export const NOTHING_WAITS: Waiting = { plans: 0, watchedHere: 0, inExperts: 0, removals: 0 };

export const countOf = (waiting: Waiting): number => sum(Object.values(waiting), (n) => n);

export function waitingAutomations(rt: Runtime | undefined): Waiting {
  if (!rt) return NOTHING_WAITS;
  const orders = rt.automations.list("conditional", { status: "pending" });
  const inExperts = orders.filter(({ data }) => data.runner === "ea").length;
  return {
    plans: rt.automations.list("task", { status: "pending" }).length + rt.watches.switchedOn().length,
    watchedHere: orders.length - inExperts,
    inExperts,
    removals: stillToRemove(rt).length,
  };
}

/** The accounts with open positions whose expert moves stops or waits for a grid's profit: it does so only while awake. */
export function guardedByExperts(rt: Runtime | undefined): number {
  if (!rt) return 0;
  const isGuarded = (account: string) =>
    rt.book.get(account)?.last?.positions && rt.audit.rules.inForce(account).length > 0;
  return [...rt.accounts.keys()].filter(isGuarded).length;
}

interface AwakeHooks {
  waiting: () => Waiting;
  /** What goes on by itself beside those. */
  running: () => number;
  /** The user's setting. */
  wanted: () => boolean;
  log: (...parts: unknown[]) => void;
}

/** Keeps the computer from going to sleep while automations wait or run. */
export class Awake {
  readonly #hooks: AwakeHooks;
  #release: (() => void) | undefined;

  constructor(hooks: AwakeHooks) {
    this.#hooks = hooks;
  }

  /** `none` when they can't be counted: that must neither end the program nor keep it from quitting. */
  #count<Count>(count: () => Count, none: Count): Count {
    try {
      return count();
    } catch (error) {
      this.#hooks.log("automations not counted:", error);
      return none;
    }
  }

  get waiting(): Waiting {
    return this.#count(this.#hooks.waiting, NOTHING_WAITS);
  }

  /** Call now and then, and after changes. */
  sync(): void {
    const { running, wanted, log } = this.#hooks;
    const on = wanted() && (countOf(this.waiting) > 0 || this.#count(running, 0) > 0);
    if (on === (this.#release !== undefined)) return;
    if (on) {
      this.#release = keepAwake("Zuvara: an automation is waiting", (reason) => log("keep awake:", reason));
      log("keep awake: on (an automation is waiting)");
    } else {
      this.#release?.();
      this.#release = undefined;
      log("keep awake: off");
    }
  }
}
