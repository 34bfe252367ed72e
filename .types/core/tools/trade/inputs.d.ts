import { z } from "zod";
/** Ends the description of every preview. */
export declare const APPROVAL =
  " Returns a confirm_token; nothing is sent to the broker by this tool. Show the preview to the user and wait for their explicit approval before calling confirm_trade.";
/** For what may be hundreds of requests to the broker. */
export declare const BUNDLE_LIMIT_MS = 300000;
export declare const side: z.ZodEnum<{
  BUY: "BUY";
  SELL: "SELL";
}>;
export declare const ticket: z.ZodInt;
export declare const lots: z.ZodDefault<z.ZodNumber>;
export declare const price: z.ZodOptional<z.ZodNumber>;
/** A new stop loss or take profit: 0 removes it, an omitted one stays. */
export declare const level: z.ZodOptional<z.ZodNumber>;
export declare const expiresInMinutes: z.ZodOptional<z.ZodInt>;
