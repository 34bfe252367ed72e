import type { AccountRow } from "../tool.ts";

interface Summary {
  currency: string;
  balance: number;
  equity: number;
  floating_profit: number;
  open_positions: number;
}
/** Real money only, and only where it can be expressed in dollars; what is left out is named with its reason. */
export declare function summaryTotal(rows: AccountRow<Summary>[]): {
  currency: string;
  note: string;
  balance: number;
  equity: number;
  floating_profit: number;
  open_positions: number;
  counted: string[];
  left_out: {
    account: string;
    why: string;
  }[];
};
export declare function positionsTotal(
  rows: AccountRow<{
    summary: {
      open_positions: number;
      total_lots: number;
    };
  }>[],
): {
  open_positions: number;
  total_lots: number;
  note: string;
};
