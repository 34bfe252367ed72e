import { t } from "../../shared/i18n/t.ts";
import { joined } from "../base/joined.ts";
import { offerTakeBack } from "../base/widgets/take-back.tsx";
import { caseGoesOnText } from "./case-goes-on.ts";
import { mayLetWait } from "./case-pin.ts";
import { copyLagsText, copyStaysText } from "./ea/copies.ts";
import { hasExpired, type PriceAlert } from "./records.ts";
import { patchAlert } from "./store.ts";
import { willWaitText } from "./will-wait.ts";

/** How an alert is switched from the state that it is in. Without a `state` it needs a new expiry first. */
export function alertSwitch(alert: PriceAlert, now: number): { label: string; state?: "active" | "paused" } {
  if (alert.state === "active") return { label: t("Jeda"), state: "paused" };
  const label = alert.state === "paused" ? t("Lanjutkan") : t("Aktifkan lagi");
  return alert.state === "expired" || hasExpired(alert, now) ? { label } : { label, state: "active" };
}

/**
 * Answers false only where it couldn't be stored. Without the PIN, where that is asked for, the alert stays as it is. Give
 * the `bid` where no list shows what the alert waits for.
 */
export async function switchAlert(alert: PriceAlert, state: "active" | "paused", bid?: number): Promise<boolean> {
  if (!(await mayLetWait({ ...alert, state }))) return true;
  if (!(await patchAlert(alert.id, { state }))) return false;
  const text =
    state === "paused"
      ? joined(" ", copyStaysText(alert), await caseGoesOnText(alert))
      : joined(" ", willWaitText({ ...alert, state }, bid), copyLagsText(alert.id));
  if (text) offerTakeBack({ text });
  return true;
}
