import { z } from "zod";

/** Times are unix seconds of the broker's clock. Of `at`, `from` with `to`, and `back_seconds` one is given at most. */
export type ChartMove = {
  /** The broker's name. */
  symbol?: string;
  timeframe?: string;
  at?: number;
  from?: number;
  to?: number;
  back_seconds?: number;
  /** Counted from 1; it becomes the active one. */
  chart?: number;
  /** What the window calls the AI that asks. */
  label?: string;
};

/** What the chart's tools ask of the window. */
export type ChartViewRequest = { op: "view_get" } | ({ op: "view_set" } & ChartMove);

const flag = z.boolean().optional();

/** What charts side by side keep in step. */
export const chartSync = z.strictObject({ symbol: flag, tf: flag, cross: flag, draw: flag, time: flag });

/** What the active chart shows. */
export const chartViewAnswerSchema = z.object({
  symbol: z.string(),
  timeframe: z.string(),
  visible: z.object({ from: z.string(), to: z.string(), from_unix: z.number(), to_unix: z.number() }).nullable(),
  charts_side_by_side: z.number().optional(),
  note: z.string().optional(),
  // After a move: the chart that was named.
  chart: z.number().optional(),
  // Until its candles have come it shows those before.
  settling: z.literal(true).optional(),
  settling_note: z.string().optional(),
});

export type ChartViewAnswer = z.output<typeof chartViewAnswerSchema>;
