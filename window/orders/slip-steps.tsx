/*
 * Turns the outcome of a bundle into a list with one line for each step, and holds the wording for
 * an order that failed. An error that mayHaveBeenSent accepts gets a warning to look in MT5 first,
 * since a blind retry could place the order twice; other errors go through humaniseError.
 */
import { t } from "../../shared/i18n/t.ts";
import type { BundleStep } from "../../shared/orders.ts";
import { humaniseError } from "../errors.ts";
import { mayHaveBeenSent } from "./slip-session.ts";
import { stepLabel } from "./slip-support.ts";

/** Why an order did not go through, or that nobody knows whether it did. */
export const failureText = (error: string, unsure: boolean): string =>
  unsure
    ? t(
        "MT5 tidak menjawab. Order MUNGKIN sudah terkirim: periksa posisi dan order pending di Ringkasan sebelum mencoba lagi.",
      )
    : humaniseError(error);

/** What became of the steps of a bundle. */
export function SlipSteps({ steps }: { steps: readonly BundleStep[] }) {
  return (
    <ol className="slip-steps copyable">
      {steps.map(({ step, order, error }) => {
        const unsure = error !== undefined && mayHaveBeenSent(error);
        // A missing error is tested first, so a step without one gets the tick whatever unsure
        // holds.
        const [mark, tone] = error === undefined ? ["✓", "slip-step-ok"] : unsure ? ["?", "warn"] : ["✕", "loss"];
        return (
          <li key={step}>
            <span className={tone}>{mark}</span> {stepLabel(step)}
            {order !== undefined && <span className="muted"> (#{order})</span>}
            {error !== undefined && `: ${failureText(error, unsure)}`}
          </li>
        );
      })}
    </ol>
  );
}
