import type { Side } from "../../core/bridge/records.ts";
import type { GridRequest } from "../../core/risk/bundles/grid-legs.ts";
import type { Reason } from "../../shared/refusals/wording.ts";

/** A grid while it is being planned, in the form or on the chart. It keeps the values of the modes that are off. */
export interface GridFormState {
  side: Side;
  kind: GridRequest["kind"];
  orders: number;
  /** Price distance between neighbours. */
  step: number;
  /** The first order is a market order, and `first` is not used. */
  atMarket: boolean;
  first: number;
  /** Lots of the first order. */
  volume: number;
  lotMode: "same" | "add" | "multiply";
  lotAdd: number;
  lotMul: number;
  slMode: "price" | "distance" | "none";
  /** None: automatic, as for `tp`. */
  sl: number | undefined;
  slDist: number;
  tpMode: "distance" | "price" | "basket" | "none";
  tp: number | undefined;
  tpDist: number;
  /** Profit target of the whole grid, in the account's currency. None: it follows the grid's lots and distance. */
  basket: number | undefined;
  /** Minutes after which waiting orders are removed; 0 for never. */
  expiry: number;
}

/** An order that another screen has begun; the order form fills itself from it. */
export interface OrderDraft {
  symbol?: string;
  side?: "BUY" | "SELL";
  type?: string;
  price?: number;
  sl?: number;
  tp?: number;
  /** 0: none is right, so its user has to choose. */
  volume?: number;
  /** Why none is, where that is known. */
  noLot?: readonly Reason[];
  /**
   * An order at the market: where it was planned to enter, and in USD the risk that its lot was worked out for, if any.
   * `why` holds what there is to say of that lot, such as the limit that has cut it.
   */
  insteadOf?: { price: number; risk: number; why?: readonly Reason[] };
  /** The AI that has changed the user's drawing from which the levels come. */
  changer?: string;
  /** Opens the form in its grid mode. */
  grid?: GridFormState;
  /** The hash of the screen where it was refused for want of a stop loss; that is shown again once it was sent. */
  refusedAt?: string;
}
