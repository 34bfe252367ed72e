import { armedAccounts } from "../core/accounts/armed.ts";
import { spokenName } from "../core/accounts/book.ts";
import { sum } from "../core/analysis/sum.ts";
import { isArmed, stillToRemove } from "../core/automation/ea-told.ts";
import { asProgram } from "../core/call/call.ts";
import type { Runtime } from "../core/runtime.ts";
import { keepAwake } from "../desktop/power.ts";

/** What an account's expert did by itself until its terminal was on another account: only this program gives it that again. */
export interface Strayed {
  label: string;
  stops: number;
  targets: number;
  alerts: number;
}

/** What runs only while the program does, and would be missed, by what becomes of it after a quit. */
export interface Waiting {
  /** Scheduled tasks, and watches that are switched on. */
  plans: number;
  /** Conditional orders that this program watches: while it is closed, nobody sends them. */
  watchedHere: number;
  /** Those that the experts keep, and send by themselves. */
  inExperts: number;
  /** Those of them that end unsent if their conditions come true: AI orders are paused, or simulated. */
  unsent: number;
  /** Those of them that go against what their user has written since, of which their experts haven't heard. */
  unheard: number;
  /** The cancelled ones of which their experts must still hear. */
  removals: number;
  strayed: readonly Strayed[];
}

export const NOTHING_WAITS: Waiting = {
  plans: 0,
  watchedHere: 0,
  inExperts: 0,
  unsent: 0,
  unheard: 0,
  removals: 0,
  strayed: [],
};

/** Without what has strayed: no computer has to stay awake for that. */
export const countOf = ({ plans, watchedHere, inExperts, removals }: Waiting): number =>
  plans + watchedHere + inExperts + removals;

function strayedFrom(rt: Runtime, account: string): Strayed | undefined {
  const known = rt.book.get(account);
  const alerts = rt.audit.rules.of(account).filter((rule) => rule.action === "alert" && rule.out).length;
  // No target that it never got.
  const rules = rt.audit.rules
    .inForce(account)
    .filter((rule) => rule.strayed && !("unset" in rule && rule.unset === true));
  if (!known || alerts + rules.length === 0) return undefined;
  const stops = rules.filter(({ action }) => action === "auto").length;
  return { label: spokenName(known, rt.book.list()), stops, targets: rules.length - stops, alerts };
}

export function waitingAutomations(rt: Runtime | undefined): Waiting {
  if (!rt) return NOTHING_WAITS;
  const orders = rt.automations.list("conditional", { status: "pending" });
  const inExperts = orders.filter(({ data }) => data.runner === "ea");
  return {
    plans: rt.automations.list("task", { status: "pending" }).length + rt.watches.switchedOn().length,
    watchedHere: orders.length - inExperts.length,
    inExperts: inExperts.length,
    unsent: inExperts.filter((row) => !isArmed(row)).length,
    unheard: sum(
      asProgram(() => armedAccounts(rt)),
      ({ under_old_wishes = 0 }) => under_old_wishes,
    ),
    removals: stillToRemove(rt).length,
    strayed: [...rt.accounts.keys()].flatMap((account) => strayedFrom(rt, account) ?? []),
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
