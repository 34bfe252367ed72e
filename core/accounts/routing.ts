/*
 * Passes work on to the risk guard of one account, and reads one account's limits, both looked up
 * anew at each use. The methods that act for the current account go through one private getter,
 * which asks the given function for the account. Confirming a token, looking one up and switching
 * the mode go over the known accounts instead. The dry-run flag is the only state kept here, and a
 * change of it is handed on to the guards.
 */
import type { RiskLimits } from "../../shared/risk.ts";
import { type Mode, type TradeGuard, unknownToken } from "../risk/guard.ts";
import type { RoutedAccount } from "./context.ts";

/**
 * The parameters of a guard's method, so that the forwarding signatures below follow the guard's
 * own. A member that isn't a function gives never.
 */
type Args<K extends keyof TradeGuard> = TradeGuard[K] extends (...args: infer A) => unknown ? A : never;

/** The risk guard of whichever account the current work is about, and the mode of all guards. */
export class GuardRouter {
  readonly #pick: () => RoutedAccount;
  readonly #accounts: () => Iterable<RoutedAccount>;
  /**
   * The constructor only stores this and tells no guard, so guards that exist by then must already
   * be in the same mode.
   */
  #dryRun: boolean;

  /** `accounts` answers every known account, in their order. */
  constructor(pick: () => RoutedAccount, accounts: () => Iterable<RoutedAccount>, dryRun: boolean) {
    this.#pick = pick;
    this.#accounts = accounts;
    this.#dryRun = dryRun;
  }

  get mode(): Mode {
    return this.#dryRun ? "DRY_RUN" : "LIVE";
  }

  setDryRun(dryRun: boolean): void {
    this.#dryRun = dryRun;
    // Reaches the accounts that are known at this moment. One that is added later has to get the
    // mode where it is made.
    for (const { guard } of this.#accounts()) guard.setDryRun(dryRun);
  }

  /** Whether some account's guard still waits for the confirmation of this preview. */
  has(token: string): boolean {
    return [...this.#accounts()].some(({ guard }) => guard.has(token));
  }

  /** A preview is confirmed on the account that it was made for, whatever account the call is about. */
  async confirm(...[token, options]: Args<"confirm">) {
    // Nothing is awaited between the lookup and the call, so the token can't go away in between.
    // If several guards had it, the first in the accounts' order would confirm it.
    for (const { guard } of this.#accounts()) if (guard.has(token)) return guard.confirm(token, options);
    throw unknownToken();
  }

  async status() {
    return this.#guard.status();
  }

  async budget() {
    return this.#guard.budget();
  }

  async closeAll(...args: Args<"closeAll">) {
    return this.#guard.closeAll(...args);
  }

  async bracket(...args: Args<"bracket">) {
    return this.#guard.bracket(...args);
  }

  async autoRules() {
    return this.#guard.autoRules();
  }

  async previewOpen(...args: Args<"previewOpen">) {
    return this.#guard.previewOpen(...args);
  }

  async quickOpen(...args: Args<"quickOpen">) {
    return this.#guard.quickOpen(...args);
  }

  /**
   * Not async, unlike most of its neighbours: if no account can be picked, this throws at once
   * instead of giving a rejected promise. The same goes for condRecord.
   */
  condRequest(...args: Args<"condRequest">) {
    return this.#guard.condRequest(...args);
  }

  async condGuard() {
    return this.#guard.condGuard();
  }

  async condProblems(...args: Args<"condProblems">) {
    return this.#guard.condProblems(...args);
  }

  condRecord(...args: Args<"condRecord">) {
    return this.#guard.condRecord(...args);
  }

  async previewClose(...args: Args<"previewClose">) {
    return this.#guard.previewClose(...args);
  }

  async previewCloseMany(...args: Args<"previewCloseMany">) {
    return this.#guard.previewCloseMany(...args);
  }

  async previewModify(...args: Args<"previewModify">) {
    return this.#guard.previewModify(...args);
  }

  async previewAuto(...args: Args<"previewAuto">) {
    return this.#guard.previewAuto(...args);
  }

  async previewCancel(...args: Args<"previewCancel">) {
    return this.#guard.previewCancel(...args);
  }

  async previewModifyOrder(...args: Args<"previewModifyOrder">) {
    return this.#guard.previewModifyOrder(...args);
  }

  async previewGrid(...args: Args<"previewGrid">) {
    return this.#guard.previewGrid(...args);
  }

  async listGrids() {
    return this.#guard.listGrids();
  }

  async previewGridAction(...args: Args<"previewGridAction">) {
    return this.#guard.previewGridAction(...args);
  }

  async previewBulkAction(...args: Args<"previewBulkAction">) {
    return this.#guard.previewBulkAction(...args);
  }

  /**
   * Picked when the method is called, so work that is already under way stays with its guard when
   * the current account changes.
   */
  get #guard(): TradeGuard {
    return this.#pick().guard;
  }
}

/** The current account's limits as they are at each look; `fallback` stands in while no account can be picked. */
export function routedLimits(pick: () => RoutedAccount, fallback: () => RiskLimits): Readonly<RiskLimits> {
  const limits = () => {
    try {
      return pick().limits;
    } catch {
      return fallback();
    }
  };
  // A trap that answers false makes an assignment or a delete throw a TypeError in strict code,
  // which modules are.
  const readOnly = () => false;
  // The target stays empty, and the traps answer from the limits of the moment. Two reads in a row
  // can therefore come from different accounts; copy the object first where the fields have to fit
  // together.
  return new Proxy({} as RiskLimits, {
    get: (_, field) => Reflect.get(limits(), field),
    has: (_, field) => Reflect.has(limits(), field),
    ownKeys: () => Reflect.ownKeys(limits()),
    // Spreading and Object.keys need this besides ownKeys. The fields must be configurable: a
    // proxy may not report a fixed property that its target lacks, so frozen limits would throw
    // here.
    getOwnPropertyDescriptor: (_, field) => Reflect.getOwnPropertyDescriptor(limits(), field),
    set: readOnly,
    defineProperty: readOnly,
    deleteProperty: readOnly,
  });
}
