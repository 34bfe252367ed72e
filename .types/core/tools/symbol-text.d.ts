import { z } from "zod";
/** A symbol as callers write it. No broker's name has more than 31 characters. */
export declare const symbolText: z.ZodString;
