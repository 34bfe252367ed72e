import { stillToRemove } from "../core/automation/ea-told.ts";
import type { Runtime } from "../core/runtime.ts";
import { keepAwake } from "../desktop/power.ts";

/** What runs only while the program does, and would be missed. */
export function waitingAutomations(rt: Runtime | undefined): number {
  if (!rt) return 0;
  const pending = (kind: "conditional" | "task") => rt.automations.list(kind, { status: "pending" }).length;
  return pending("conditional") + ordersToRemove(rt) + pending("task") + rt.watches.switchedOn().length;
}

/** The cancelled conditional orders of which their experts must still hear. */
export const ordersToRemove = (rt: Runtime | undefined): number => (rt ? stillToRemove(rt).length : 0);

/** The accounts with open positions whose expert moves stops or waits for a grid's profit: it does so only while awake. */
export function guardedByExperts(rt: Runtime | undefined): number {
  if (!rt) return 0;
  const isGuarded = (account: string) =>
    rt.book.get(account)?.last?.positions && rt.audit.rules.inForce(account).length > 0;
  return [...rt.accounts.keys()].filter(isGuarded).length;
}

interface AwakeHooks {
  waiting: () => number;
  /** Those of them that are only to be removed. */
  removals: () => number;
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

  /** 0 when they can't be counted: that must neither end the program nor keep it from quitting. */
  #count(what: "waiting" | "removals" | "running"): number {
    try {
      return this.#hooks[what]();
    } catch (error) {
      this.#hooks.log("automations not counted:", error);
      return 0;
    }
  }

  get waiting(): number {
    return this.#count("waiting");
  }

  get removals(): number {
    return this.#count("removals");
  }

  /** Call now and then, and after changes. */
  sync(): void {
    const { wanted, log } = this.#hooks;
    const on = wanted() && (this.waiting > 0 || this.#count("running") > 0);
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
