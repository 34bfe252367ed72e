import { AI_DENY, aiConfirm } from "../base/widgets/ai-marks.ts";
import { offerTakeBack } from "../base/widgets/take-back.tsx";
import type { PriceAlert } from "./records.ts";
import { notStoredText } from "./words.ts";

/** For what changed an alert at one press: `putBack` makes it what it was, and answers whether that was stored. */
export function offerAlertBack(text: string, { notify }: PriceAlert, putBack: () => Promise<boolean>): void {
  const back = async () => {
    if (!(await putBack())) throw new Error(notStoredText());
  };
  // If the alert puts the team to work, only the user may put it back.
  offerTakeBack({ text, back, ai: notify.team === undefined ? aiConfirm("alert") : AI_DENY });
}
