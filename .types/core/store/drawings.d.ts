import { type ChartDrawing, type DrawingSource } from "../../shared/drawings.ts";
import { type AccountRef, type AccountScope } from "./db.ts";
import { type DrawingShape } from "./drawing-check.ts";
import { type StoredRow } from "./snapshot.ts";
export interface DrawingInput extends DrawingShape {
  symbol: string;
  set?: string | null;
  layer?: string | null;
  dim?: boolean;
  source?: DrawingSource;
}
/** What is left out stays as it is; null clears `text` and `tfs`. */
type DrawingPatch = Partial<Omit<DrawingShape, "kind">>;
export interface DrawingChange {
  account: string | null;
  symbol: string;
  action: "add" | "remove" | "update";
  /** Empty after a restore. */
  ids: number[];
}
/**
 * The drawings on the charts, for each account and symbol. No account means the drawings made while none was known:
 * a drawing never crosses from one account to another.
 */
export declare class DrawingStore {
  #private;
  constructor(file: string, scope: AccountScope, listener?: (change: DrawingChange) => void);
  /** From the lowest to the topmost. */
  list(symbol?: string, account?: AccountRef): ChartDrawing[];
  get(id: number, account?: AccountRef): ChartDrawing | undefined;
  add(input: DrawingInput, account?: AccountRef, now?: Date): ChartDrawing;
  /** Puts `inputs` in the place of the set's drawings, locked ones too: the program places a set, no hand does. */
  replaceSet(
    symbol: string,
    set: string,
    inputs: Omit<DrawingInput, "symbol" | "set">[],
    source?: DrawingSource,
    account?: AccountRef,
    now?: Date,
  ): {
    drawings: ChartDrawing[];
    replaced: number;
  };
  /** Hides or shows the set, or one layer of it; answers how many drawings changed. */
  showSet(symbol: string, set: string, hidden: boolean, layer?: string, account?: AccountRef, now?: Date): number;
  removeSet(symbol: string, set: string, layer?: string, account?: AccountRef): number;
  update(id: number, patch: DrawingPatch, account?: AccountRef, now?: Date): ChartDrawing;
  remove(id: number, account?: AccountRef): boolean;
  /** With a timeframe, only drawings that name it: one that shows on all of them belongs to none. */
  removeWhere(
    filter: {
      symbol: string;
      sources: readonly DrawingSource[];
      timeframe?: string;
    },
    account?: AccountRef,
  ): {
    removed: ChartDrawing[];
    kept_locked: number;
  };
  snapshot(account?: AccountRef): StoredRow[];
  /** Answers how many rows changed; `after` as in `restoreRows`. */
  restore(rows: StoredRow[], account?: AccountRef, after?: StoredRow[]): number;
  close(): void;
}
