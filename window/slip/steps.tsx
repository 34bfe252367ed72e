/*
 * Turns the steps of a bundle into a list, one item for each step, with a mark, a label and what
 * became of it. `stepLabel` makes the raw step readable, and `SlipSteps` compares that label with
 * the failure text and the order number, so that neither is told twice.
 */
import { changedText } from "../../shared/changed-levels.ts";
import { t } from "../../shared/i18n/t.ts";
import type { BundleStep } from "../../shared/orders.ts";
import { problemLine } from "../base/errors.ts";
import { lotText } from "../base/format.ts";
import { failureText } from "./failure.ts";
import { ticketsText } from "./figures.ts";

/** "order 3" is the third of a grid; tickets are longer: "order 5120441", "positions 11, 12". */
export function stepLabel(step: string): string {
  // A step of another form leaves `list` undefined and is returned as it came. "order 3" is below
  // 100 and becomes a place in the grid, while "positions 11, 12" gets a "#" before both tickets.
  const [, kind, list] = /^(order|positions?) ([\d, ]+)$/.exec(step) ?? [];
  if (!list) return step;
  if (kind === "order" && !list.includes(",") && Number(list) < 100) return t("Order ke-{n}", { n: list });
  if (kind === "position") return t("Posisi #{ticket}", { ticket: list });
  return `${kind === "order" ? "Order" : t("Posisi")} #${list.replaceAll(", ", ", #")}`;
}

/** Of what was to be closed. */
export const goneText = (tickets: readonly number[]): string =>
  t("Sudah tertutup sebelumnya: {tickets}.", { tickets: ticketsText(tickets) });

/** What became of the steps of a bundle. */
export function SlipSteps({ steps }: { steps: readonly BundleStep[] }) {
  return (
    <ol className="slip-steps copyable">
      {steps.map(({ step, order, filled_volume: lots, gone, changed, error, why, fate }) => {
        const unsure = fate === "unknown";
        // The error decides first: without one, even an unknown fate gets the tick.
        const [mark, tone] = error === undefined ? ["✓", "slip-step-ok"] : unsure ? ["?", "warn"] : ["✕", "loss"];
        const label = stepLabel(step);
        const failed = error === undefined ? "" : failureText(problemLine({ error, why }), unsure, why);
        // Some reasons name the order themselves.
        const isNamed = failed.startsWith(`${label} `);
        // "Order #5120441" already ends with its order number, so only a label such as that of
        // "order 3" has it added.
        return (
          <li key={step}>
            <span className={tone}>{mark}</span> {!isNamed && label}
            {order !== undefined && !label.endsWith(`#${order}`) && <span className="muted"> (#{order})</span>}
            {changed && ` ${changedText(changed)}`}
            {gone && `. ${goneText(gone)}`}
            {lots !== undefined && ` ${t("Terisi {lots} lot.", { lots: lotText(lots) })}`}
            {failed && (isNamed ? failed : `: ${failed}`)}
          </li>
        );
      })}
    </ol>
  );
}
