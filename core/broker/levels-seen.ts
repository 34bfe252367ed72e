import type { Position } from "../bridge/records.ts";

export type Level = "sl" | "tp";

/** Which of an account's positions were seen with a stop or a target: one that is gone since was taken off by somebody. */
export class LevelsSeen {
  readonly #tickets = { sl: new Set<number>(), tp: new Set<number>() };

  /** `positions` as the terminal lists them. */
  note(positions: Position[]): Position[] {
    for (const position of positions) {
      if (position?.sl > 0) this.#tickets.sl.add(position.ticket);
      if (position?.tp > 0) this.#tickets.tp.add(position.ticket);
    }
    return positions;
  }

  has(ticket: number, level: Level): boolean {
    return this.#tickets[level].has(ticket);
  }
}
