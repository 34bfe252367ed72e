import { z } from "zod";
import type { TeamAlert } from "../../core/tools/chart/case-triggers.ts";

/** Of the window's alert (window/alerts/records.ts), what its firing hangs on. */
const condition = z.object({
  line: z.object({ drawing: z.number() }).optional(),
  source: z.object({ type: z.string() }).optional(),
});
const teamAlert = condition.extend({
  id: z.string(),
  and: z.array(condition).default([]),
  notify: z.object({ team: z.string().trim().min(1) }),
});

const scriptOf = (type = ""): number[] => (type.startsWith("script:") ? [Number(type.slice("script:".length))] : []);

/** The alerts that open a team case, from what the window keeps in the data folder: it may be closed. */
export function teamAlertsIn(texts: Record<string, string>): TeamAlert[] {
  const alerts = z.array(z.unknown()).parse(JSON.parse(texts["zuv.priceAlerts"] ?? "[]"));
  return alerts.flatMap((one) => {
    const alert = teamAlert.safeParse(one).data;
    if (!alert) return [];
    const conditions = [alert, ...alert.and];
    return {
      id: alert.id,
      drawings: conditions.flatMap(({ line }) => line?.drawing ?? []),
      scripts: conditions.flatMap(({ source }) => scriptOf(source?.type)),
    };
  });
}
