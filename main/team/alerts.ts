import { z } from "zod";
import type { AlertTrigger } from "../../core/tools/chart/alert-triggers.ts";

export const opensCase = z.object({ team: z.string().trim().min(1) });

/**
 * The window's alerts of this shape (window/alerts/records.ts), from the texts that it keeps in the data folder: it may be
 * closed, or locked.
 */
export function keptAlerts<Alert>(texts: Record<string, string>, shape: z.ZodType<Alert>): Alert[] {
  const list: unknown = JSON.parse(texts["zuv.priceAlerts"] ?? "[]");
  return Array.isArray(list) ? list.flatMap((alert) => shape.safeParse(alert).data ?? []) : [];
}

/** What the firing of an alert hangs on. */
const condition = z.object({
  line: z.object({ drawing: z.number() }).optional(),
  source: z.object({ type: z.string() }).optional(),
});
const keptAlert = condition.loose().extend({
  state: z.string(),
  and: z.array(condition).default([]),
  notify: opensCase.optional().catch(undefined),
});

/** Of an alert on the price itself; a move is a distance, and no place. */
const level = z.object({
  id: z.string(),
  account: z.string().optional(),
  symbol: z.string(),
  op: z.string().regex(/^(?!move_)/),
  price: z.number(),
  price2: z.number().optional(),
  digits: z.number(),
});

const scriptOf = (type = ""): number[] => (type.startsWith("script:") ? [Number(type.slice("script:".length))] : []);

/** One that is over counts only where it opens a team case: its user's press alone may have it fire again. */
export function alertTriggersAmong(alerts: readonly unknown[]): AlertTrigger[] {
  const read = alerts.flatMap((alert) => keptAlert.safeParse(alert).data ?? []);
  return read.flatMap(({ state, and, notify, ...first }) => {
    const opensCase = notify !== undefined;
    const waits = state === "active" || state === "paused";
    if (!opensCase && !waits) return [];
    const conditions = [first, ...and];
    return {
      drawings: conditions.flatMap(({ line }) => line?.drawing ?? []),
      scripts: conditions.flatMap(({ source }) => scriptOf(source?.type)),
      opensCase,
      level: waits && !first.line && !first.source ? level.safeParse(first).data : undefined,
    };
  });
}

export const alertTriggersIn = (texts: Record<string, string>): AlertTrigger[] =>
  alertTriggersAmong(keptAlerts(texts, z.unknown()));
