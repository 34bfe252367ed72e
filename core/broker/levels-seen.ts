import type { PendingOrder, Position } from "../bridge/records.ts";

export type Level = "sl" | "tp";

/** An account's positions, or its waiting orders, as they were listed last. */
export class LevelsSeen<Entry extends Position | PendingOrder> {
  readonly #last = new Map<number, { entry: Entry; at: number }>();
  readonly #tickets = { sl: new Set<number>(), tp: new Set<number>() };

  /** `entries` as the terminal lists them now. */
  note(entries: Entry[], at: number): Entry[] {
    for (const entry of entries) {
      if (entry?.ticket) this.#last.set(entry.ticket, { entry, at });
      if (entry?.sl > 0) this.#tickets.sl.add(entry.ticket);
      if (entry?.tp > 0) this.#tickets.tp.add(entry.ticket);
    }
    return entries;
  }

  knows(ticket: number): boolean {
    return this.#last.has(ticket);
  }

  /** Whether it was seen with a stop or a target: one that is gone since was taken off by somebody. */
  has(ticket: number, level: Level): boolean {
    return this.#tickets[level].has(ticket);
  }

  /** Those that were listed after this time. */
  since(time: number): Entry[] {
    return [...this.#last.values()].flatMap(({ entry, at }) => (at > time ? entry : []));
  }
}
