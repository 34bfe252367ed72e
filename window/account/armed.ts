import { t } from "../../shared/i18n/t.ts";
import type { ToolAnswer } from "../base/data/tools.ts";

/** What waits or runs by itself on one account. */
export type Armed = ToolAnswer<"list_automations">["armed"][number];

/** `alerts` are those that the window watches. */
export const armedText = (armed: Partial<Armed>, alerts = 0): string =>
  (
    [
      [t("order bersyarat"), armed.conditional_orders],
      [t("pantauan"), armed.watches],
      [t("tugas terjadwal"), armed.scheduled_tasks],
      [t("peluang Tim"), armed.team_cases],
      [t("alert"), alerts],
    ] as const
  )
    .filter(([, count]) => count)
    .map(([name, count]) => `${name} ${count}`)
    .join(", ");
