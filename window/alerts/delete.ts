import { t } from "../../shared/i18n/t.ts";
import { AI_DENY, aiConfirm } from "../base/widgets/ai-marks.ts";
import { offerTakeBack } from "../base/widgets/take-back.tsx";
import type { PriceAlert } from "./records.ts";
import { removeAlert, returnAlert } from "./store.ts";
import { notStoredText } from "./words.ts";

/** Deletes without a question, and offers to put the alert back. Answers whether the change was stored. */
export async function deleteAlert(alert: PriceAlert): Promise<boolean> {
  const stored = await removeAlert(alert.id);
  if (stored) {
    const back = async () => {
      if (!(await returnAlert(alert))) throw new Error(notStoredText());
    };
    // If the alert puts the team to work, only the user may put it back.
    const ai = alert.notify.team === undefined ? aiConfirm("alert") : AI_DENY;
    offerTakeBack({ text: alert.line ? t("Alert garis dihapus.") : t("Alert dihapus."), back, ai });
  }
  return stored;
}
