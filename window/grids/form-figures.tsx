/*
 * Shows a computed grid in figures: a table with a row for each order, and a list of sums for the
 * whole. Both only format what they are given and write nothing back. With a basket target, the
 * table has no take profit for single orders, and the sums show the target in place of the profit.
 */
import type { GridLeg } from "../../core/risk/bundles/grid-legs.ts";
import { t } from "../../shared/i18n/t.ts";
import { formatNumber, formatPrice, formatSigned, lotText } from "../base/format.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { NumberHeads } from "../base/widgets/number-heads.tsx";
import { gridKindLabel } from "./grid-kinds.ts";
import type { GridPlanView } from "./grid-plan.ts";

/**
 * Only a market leg is named by its own type; the others share the label of the plan's kind. The
 * leg's n is the row key, so it must be unique within the grid.
 */
export function GridLegsTable({ plan, legs, digits }: { plan: GridFormState; legs: GridLeg[]; digits: number }) {
  return (
    <div className="grid-form-legs">
      <table>
        <thead>
          <tr>
            <th>#</th>
            <th>{t("Jenis")}</th>
            <NumberHeads names={[t("Harga"), "Lot", "SL", "TP"]} />
          </tr>
        </thead>
        <tbody>
          {legs.map((leg) => (
            <tr key={leg.n}>
              <td className="muted">{leg.n}</td>
              <td>{leg.type === "market" ? "Market" : gridKindLabel(plan)}</td>
              <td className="num">{formatNumber(leg.price, digits)}</td>
              <td className="num">{lotText(leg.volume)}</td>
              <td className="num">{formatPrice(leg.sl, digits)}</td>
              <td className="num">{plan.tpMode === "basket" ? t("total") : formatPrice(leg.tp, digits)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

interface GridSumsProps {
  plan: GridFormState;
  view: GridPlanView;
  digits: number;
  currency: string;
  entriesLeft: number | undefined;
}

export function GridSums({ plan, view, digits, currency, entriesLeft }: GridSumsProps) {
  // Null means that there is no figure and gives a dash; 0 is a real amount and is formatted.
  const money = (amount: number | null) => (amount === null ? "–" : `${formatSigned(amount)} ${currency}`);
  const basket = plan.tpMode === "basket";
  // With 12 slots left, 5 orders leave 7; with 3 left, the difference of -2 is shown as 0. An
  // unknown number of slots hides the row, because a 0 would say that they are used up.
  return (
    <dl className="grid-figures">
      <dt>{t("Total lot bila semua terisi")}</dt>
      <dd>{lotText(view.volume)}</dd>
      <dt>{t("Harga rata-rata")}</dt>
      <dd>{formatPrice(view.average, digits)}</dd>
      <dt>{t("Rugi bila semua kena SL")}</dt>
      <dd className="loss">{plan.slMode === "none" ? t("Tidak terbatas") : money(view.loss)}</dd>
      <dt>{basket ? t("Target total") : t("Untung bila semua kena TP")}</dt>
      <dd className="gain">{money(basket ? (view.input.basket_profit ?? null) : view.profit)}</dd>
      {entriesLeft !== undefined && (
        <>
          <dt>{t("Sisa slot entry setelah ini")}</dt>
          <dd>{formatNumber(Math.max(0, entriesLeft - plan.orders), 0)}</dd>
        </>
      )}
    </dl>
  );
}
