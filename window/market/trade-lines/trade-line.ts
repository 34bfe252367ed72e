/** A trade whose price has moved by `gain` in its favour; NaN where that isn't known. */
export interface Reached {
  gain: number;
  volume: number;
  /** What the broker has taken or given for the nights so far; nothing for an order that waits. */
  swap: number;
  /** An order that the price's way to this level doesn't fill. */
  stillWaits?: boolean;
}

/** One horizontal line: of a position or a pending order, of an average, or of a group of orders. */
export interface TradeLine {
  /**
   * "p12", "p12:sl", "p12:tp" for a position; "o12:price", "o12:sl", "o12:tp" for a pending order; "avg:BUY";
   * "g:BUY:p12".
   */
  id: string;
  /** "p" or "o" and the ticket: all lines of one trade share it. */
  owner?: string;
  kind: "entry" | "pending" | "sl" | "tp" | "avg" | "group";
  price: number;
  label: string;
  /** While it is dragged, its label is this short name and the note of the price under the hand. */
  name?: string;
  note?: (price: number) => string;
  tip?: string;
  /** "BUY", "SELL LIMIT" … */
  type?: string;
  volume?: number;
  profit?: number;
  /** The label's last `chars` characters are a profit figure. */
  pl?: { chars: number; tone: "up" | "down" };
  /** Lines that have this in common stand at one price, or close together, and one label tells of them all. */
  common?: string;
  /** Of a level: it may share a label with those of the same kin. */
  kin?: number;
  /** Of a level: what its trade has come to there. */
  reached?: Reached;
  /** Of a level: the label that tells what these come to together. */
  labelFor?: (levels: readonly Reached[]) => Pick<TradeLine, "label" | "pl">;
  /** The trade may be changed and closed from the window. */
  own?: boolean;
  drag?: boolean;
  /** Shows a change that waits for confirmation; never grouped or shortened. */
  hold?: boolean;
  /** The handles for the SL and TP that the trade doesn't have. */
  add?: readonly TradeLine[];
  /** Drawn at the plot's right end only. */
  short?: boolean;
  /** Stands on the price axis in place of the price. */
  tag?: string;
}

/** The length of a short line. */
export const SHORT_LINE_PX = 80;
