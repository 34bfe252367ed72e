import type { z } from "zod";
/** Reads a JSON column that another version may have written; `otherwise` when it isn't what the schema says. */
export declare function readJson<T>(schema: z.ZodType<T>, text: string | null, otherwise: T): T;
