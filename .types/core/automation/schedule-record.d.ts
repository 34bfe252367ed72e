import { z } from "zod";
export declare const SCHEDULE_KINDS: readonly ["once", "repeat", "session", "candle"];
export declare const SESSION_IDS: readonly ["asia", "london", "newyork"];
export declare const CANDLE_TFS: readonly ["H1", "H4", "D1"];
/** WIB. */
export declare const DEFAULT_TZ = "Asia/Jakarta";
export declare const MIN_EVERY_MIN = 30;
/** Clock times that may be given for a day. */
export declare const MAX_TIMES = 12;
/** How late a missed run may still start, by the schedule's `missed`. */
export declare const CATCH_UP_MS: number;
export declare const SKIP_GRACE_MS: number;
/** When a piece of work runs, as the window and AI callers give it. */
export declare const scheduleInput: z.ZodObject<
  {
    kind: z.ZodEnum<{
      candle: "candle";
      once: "once";
      repeat: "repeat";
      session: "session";
    }>;
    tz: z.ZodOptional<z.ZodString>;
    date: z.ZodOptional<z.ZodString>;
    time: z.ZodOptional<z.ZodString>;
    days: z.ZodOptional<z.ZodArray<z.ZodInt>>;
    times: z.ZodOptional<z.ZodArray<z.ZodString>>;
    every_min: z.ZodOptional<z.ZodInt>;
    until: z.ZodOptional<z.ZodString>;
    session: z.ZodOptional<
      z.ZodEnum<{
        asia: "asia";
        london: "london";
        newyork: "newyork";
      }>
    >;
    offset_min: z.ZodOptional<z.ZodInt>;
    timeframe: z.ZodOptional<
      z.ZodEnum<{
        D1: "D1";
        H1: "H1";
        H4: "H4";
      }>
    >;
    end: z.ZodOptional<
      z.ZodObject<
        {
          date: z.ZodOptional<z.ZodString>;
          count: z.ZodOptional<z.ZodInt>;
        },
        z.core.$strip
      >
    >;
    skip: z.ZodOptional<
      z.ZodObject<
        {
          open_position: z.ZodOptional<z.ZodBoolean>;
          busy: z.ZodOptional<z.ZodBoolean>;
          closed: z.ZodOptional<z.ZodBoolean>;
        },
        z.core.$strip
      >
    >;
    missed: z.ZodOptional<
      z.ZodEnum<{
        catch_up: "catch_up";
        skip: "skip";
      }>
    >;
  },
  z.core.$strip
>;
/** The stored record. */
export type Schedule = z.infer<typeof scheduleInput> & {
  /** What the broker's clock is ahead of UTC; read from the broker, never taken from a caller. */
  server_offset_min?: number;
};
/** What tools that take a schedule say of it. */
export declare const SCHEDULE_HELP =
  "schedule: { kind: once (date, time) | repeat (days, times, optional every_min + until) | session (session, offset_min) | candle (timeframe), tz?, end?, missed? }";
/** The first thing wrong with a record, for the AI or the person who made it. */
export declare function scheduleProblem(s: Schedule): string | undefined;
