import { t } from "../../shared/i18n/t.ts";
import { mayLetWait } from "./case-pin.ts";
import { hasExpired, type PriceAlert } from "./records.ts";
import { patchAlert } from "./store.ts";

/** How an alert is switched from the state that it is in. Without a `state` it needs a new expiry first. */
export function alertSwitch(alert: PriceAlert, now: number): { label: string; state?: "active" | "paused" } {
  if (alert.state === "active") return { label: t("Jeda"), state: "paused" };
  const label = alert.state === "paused" ? t("Lanjutkan") : t("Aktifkan lagi");
  return alert.state === "expired" || hasExpired(alert, now) ? { label } : { label, state: "active" };
}

/** Answers false only where it couldn't be stored. Without the PIN, where that is asked for, the alert stays as it is. */
export const switchAlert = async (alert: PriceAlert, state: "active" | "paused"): Promise<boolean> =>
  !(await mayLetWait({ ...alert, state })) || patchAlert(alert.id, { state });
