import type { Runtime } from "../core/runtime.ts";
import { keepAwake } from "../desktop/power.ts";

/** What runs only while the program does, and would be missed. */
export function waitingAutomations(rt: Runtime | undefined): number {
  if (!rt) return 0;
  const pending = (kind: "conditional" | "task") => rt.automations.list(kind, { status: "pending" }).length;
  return pending("conditional") + pending("task") + rt.watches.switchedOn().length;
}

interface AwakeHooks {
  waiting: () => number;
  /** The user's setting. */
  wanted: () => boolean;
  log: (...parts: unknown[]) => void;
}

/** Keeps the computer from going to sleep while automations wait. */
export class Awake {
  readonly #hooks: AwakeHooks;
  #release: (() => void) | undefined;

  constructor(hooks: AwakeHooks) {
    this.#hooks = hooks;
  }

  /** 0 when they can't be counted: that must neither end the program nor keep it from quitting. */
  get waiting(): number {
    try {
      return this.#hooks.waiting();
    } catch (error) {
      this.#hooks.log("automations not counted:", error);
      return 0;
    }
  }

  /** Call now and then, and after changes. */
  sync(): void {
    const { wanted, log } = this.#hooks;
    const on = wanted() && this.waiting > 0;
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
