import { z } from "zod";
import type { TeamAlert } from "../../core/tools/chart/case-triggers.ts";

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
const teamAlert = condition.extend({
  and: z.array(condition).default([]),
  notify: opensCase,
});

const scriptOf = (type = ""): number[] => (type.startsWith("script:") ? [Number(type.slice("script:".length))] : []);

/** The alerts that open a team case. */
export function teamAlertsIn(texts: Record<string, string>): TeamAlert[] {
  return keptAlerts(texts, teamAlert).map((alert) => {
    const conditions = [alert, ...alert.and];
    return {
      drawings: conditions.flatMap(({ line }) => line?.drawing ?? []),
      scripts: conditions.flatMap(({ source }) => scriptOf(source?.type)),
    };
  });
}
