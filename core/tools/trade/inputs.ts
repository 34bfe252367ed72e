import { z } from "zod";

/** Ends the description of every preview. */
export const APPROVAL =
  " Returns a confirm_token; nothing is sent to the broker by this tool. Show the preview to the user and wait for their explicit approval before calling confirm_trade.";

/** For what may be hundreds of requests to the broker. */
export const BUNDLE_LIMIT_MS = 300_000;

export const side = z.enum(["BUY", "SELL"]);
export const ticket = z.int().positive();
export const lots = z.number().positive().default(0.01);
export const price = z.number().positive().optional();
/** A new stop loss or take profit: 0 removes it, an omitted one stays. */
export const level = z.number().min(0).optional();
export const expiresInMinutes = z.int().min(2).max(525_600).optional();
