import { z } from "zod";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { FROM_WINDOW } from "../listing.ts";

/** Ends the description of every preview. */
export const APPROVAL =
  " Returns a confirm_token; nothing is sent to the broker by this tool. Show the preview to the user and wait for their explicit approval before calling confirm_trade.";

/** For what may be hundreds of requests to the broker. */
export const BUNDLE_LIMIT_MS = 300_000;

export const side = z.enum(["BUY", "SELL"]);
export const ticket = z.int().positive();
export const lots = z.number().positive().default(0.01);
export const price = z.number().positive().optional();

/** A token knows its account. Whoever names it all the same must mean that one. */
export const tokensAccount = z.string().max(80).optional().meta(FROM_WINDOW);
/** The user has closed all that they saw open. */
export const ofAll = z.boolean().optional().meta(FROM_WINDOW);
/** What the market stood at when the user clicked. */
export const clickedPrice = price.meta(FROM_WINDOW);
/** The moment, by the computer's clock, after which the user's press opens nothing any more. */
export const leavesBy = z.number().optional().meta(FROM_WINDOW);
/** The slip stays with the user's press, and tells them that it waits while others are being sent. */
export const waitsTurn = z.boolean().optional().meta(FROM_WINDOW);
/** Of each position that the user closes, by ticket: what it held on the screen. */
export const shownLots = z.record(z.string(), z.number().positive()).optional().meta(FROM_WINDOW);

/**
 * Whoever gives a price without a type means an order at that price and has forgotten to say so. The usual type would
 * send it at the market, however far that is.
 */
export function orderType<Type extends string>(type: Type | undefined, price: number | undefined): Type | "market" {
  if (type === undefined && price !== undefined) {
    throw unfit(
      'price needs a type: "limit" or "stop" for an order that waits at that price, "market" (without price) for one at the current price',
    );
  }
  return type ?? "market";
}

/** A new stop loss or take profit: 0 removes it, an omitted one stays. */
export const level = z.number().min(0).optional();
export const expiresInMinutes = z.int().min(2).max(525_600).optional();
