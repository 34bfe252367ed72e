import { t } from "../../shared/i18n/t.ts";
import { hasExpired, type PriceAlert } from "./records.ts";

/** How an alert is switched from the state that it is in. Without a `state` it needs a new expiry first. */
export function alertSwitch(alert: PriceAlert, now: number): { label: string; state?: "active" | "paused" } {
  if (alert.state === "active") return { label: t("Jeda"), state: "paused" };
  const label = alert.state === "paused" ? t("Lanjutkan") : t("Aktifkan lagi");
  return alert.state === "expired" || hasExpired(alert, now) ? { label } : { label, state: "active" };
}
