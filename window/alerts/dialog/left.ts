import { z } from "zod";
import { type Edits, NO_EDITS, withTyped } from "../../base/state/edits.ts";
import { Unsent } from "../../base/state/unsent.ts";
import { alertCondition } from "../records.ts";
import { type AlertChoices, type AlertDialogDraft, choicesOf } from "./draft.ts";
import { type AlertForm, alertForm, firstForm } from "./form.ts";
import { followedLine } from "./row-form.ts";

/** What was left in the dialog, with what its conditions hang on. */
const leftAlert = z.object({
  typed: alertForm.partial(),
  before: alertForm.partial(),
  /** As the conditions were typed. */
  bid: z.number().optional(),
  tf: z.string(),
  sources: z.array(alertCondition.shape.source.unwrap()),
  lines: z.array(alertCondition.shape.line.unwrap()),
});
export type LeftAlert = z.output<typeof leftAlert>;

const unsentAlert = new Unsent("price-alert", leftAlert);

/** Where the dialog keeps what is typed: for each alert, and for a new one by its symbol. */
export const leftOf = ({ edit, account, symbol }: AlertChoices) => unsentAlert.left(edit?.id ?? `${account} ${symbol}`);

/** A new alert is left as a whole: what its user hasn't touched was read, too, and the next one begins at another price. */
export function leave(choices: AlertChoices, { typed, before }: Edits<AlertForm>, bid: number | undefined): void {
  const { edit, tf, sources } = choices;
  const form = { ...firstForm(choices), ...typed };
  const lines = [form.main, ...form.extras].flatMap((row) => followedLine(row, choices) ?? []);
  leftOf(choices).set({ typed: edit ? typed : form, before, bid, tf, sources: [...sources], lines });
}

/** What the dialog opens with. An alert that is asked for at a price of its own is another one than that which was left. */
export function takeUp(draft: AlertDialogDraft) {
  const choices = choicesOf(draft);
  const left = draft.isAtPrice ? undefined : leftOf(choices).get();
  if (!left) return { choices, edits: NO_EDITS as Edits<AlertForm>, restored: false };
  const known = choicesOf(draft, left);
  const { typed, before, bid } = left;
  const edits = draft.edit ? { typed, before } : withTyped(NO_EDITS, firstForm(known), typed);
  return { choices: known, edits, bid, restored: true };
}
