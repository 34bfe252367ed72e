import { marginState } from "../analysis/margin-state.ts";
import type { AccountInfo, TradeCheck } from "../bridge/records.ts";
import { theCall } from "../call/call.ts";

/** How long a yes to an order that leaves little margin also holds for the clicks after it. */
const AGREED_MS = 3_600_000;
/** A click that leaves less than this part of the margin level that its user has read is asked about again. */
const ABOUT_AS_MUCH = 0.8;

/**
 * Whether a click that sends without a preview first has to open its slip, since it would bring the account close to a margin
 * call. It is worked out from what the broker has taken for a lot before, so that all other clicks wait for nothing.
 */
export class MarginRoom {
  /** By symbol: the most margin for one lot that the broker has told of. */
  readonly #perLot = new Map<string, number>();
  #agreed: { level: number; at: number } | undefined;

  note(symbol: string, volume: number, { margin }: TradeCheck): void {
    this.#perLot.set(symbol, Math.max(this.#perLot.get(symbol) ?? 0, margin / volume));
  }

  /** Its user has read that an order leaves this margin level, and sends it. */
  agree(level: number, at: number): void {
    this.#agreed = { level, at };
  }

  /** They have agreed under other limits, or in simulation. */
  forget(): void {
    this.#agreed = undefined;
  }

  asksAt(account: AccountInfo, level: number, now: number): boolean {
    if (marginState({ ...account, margin_level_pct: level }) === "ok") return false;
    const { level: read, at } = this.#agreed ?? { level: Number.POSITIVE_INFINITY, at: 0 };
    return theCall().by.kind !== "owner" || now - at >= AGREED_MS || level < read * ABOUT_AS_MUCH;
  }

  /** The same before the broker was asked for the level. While nobody knows what a lot takes, it may take everything. */
  mayAskFor(account: AccountInfo, symbol: string, lots: number, now: number): boolean {
    const perLot = this.#perLot.get(symbol);
    const level = perLot === undefined ? 1 : (account.equity / (account.margin + perLot * lots)) * 100;
    return this.asksAt(account, level, now);
  }
}
