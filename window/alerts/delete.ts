import { t } from "../../shared/i18n/t.ts";
import { joined } from "../base/joined.ts";
import { caseGoesOnText } from "./case-goes-on.ts";
import { copyStaysText } from "./ea/copies.ts";
import { offerAlertBack } from "./offer-back.ts";
import type { PriceAlert } from "./records.ts";
import { removeAlert, returnAlert } from "./store.ts";

/** Deletes without a question, and offers to put the alert back. Answers whether the change was stored. */
export async function deleteAlert(alert: PriceAlert): Promise<boolean> {
  const stored = await removeAlert(alert.id);
  const text = alert.line ? t("Alert garis dihapus.") : t("Alert dihapus.");
  if (!stored) return false;
  const goesOn = joined(" ", text, copyStaysText(alert), await caseGoesOnText(alert));
  offerAlertBack(goesOn, alert, () => returnAlert(alert));
  return true;
}
