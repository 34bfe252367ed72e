import type { AutomationData, AutomationKind, AutomationOf, AutomationRow, TaskRepeat } from "./records.ts";

export * from "./records.ts";
/**
 * What is set to happen by itself. Whoever must act alone on a row claims its change of status first, and acts only
 * when the claim succeeds: an order that is being sent can't be cancelled, a cancelled one is never sent.
 */
export declare class AutomationStore {
  #private;
  constructor(file: string);
  /** `due` in unix milliseconds. */
  add<K extends AutomationKind>(
    kind: K,
    account: string | null | undefined,
    data: AutomationData[K],
    createdBy: string,
    due: number,
  ): AutomationOf<K>;
  get(id: number): AutomationRow | undefined;
  /** Newest first. Every account's when none is given; null for the rows that belong to none. */
  list<K extends AutomationKind>(
    kind: K,
    options?: {
      status?: string;
      account?: string | null;
      limit?: number;
    },
  ): AutomationOf<K>[];
  /** Doesn't look at the old status: after a claim, or where nobody else can act. `data` is replaced whole. */
  patch(
    id: number,
    change: {
      status?: string;
      data?: AutomationData[AutomationKind];
      due?: number;
    },
  ): void;
  /** Moves the row only while it is still in `from`; false when another was first. */
  claim(id: number, from: string, to: string): boolean;
  remove(id: number): void;
  close(): void;
}
/** The next time that clocks in WIB show `clock`; for "weekdays" not on a Saturday or Sunday. */
export declare function nextWib(clock: string, repeat: TaskRepeat, from: number): number;
