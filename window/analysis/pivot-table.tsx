/*
 * Shows the pivot levels of one finished candle as a table, with the current price as a marker row
 * between the levels it lies between. The candle and the chosen formula give the levels, and
 * `pivotSlot` finds the marker's place among them. The component keeps no state: the formula comes
 * in as a prop, and a new choice goes out through `onKind`.
 */
import { type PIVOT_FORMULAS, type PivotLevel, pivots } from "../../core/analysis/pivots.ts";
import type { Prices } from "../../core/studies/bars.ts";
import { t, tText } from "../../shared/i18n/t.ts";
import { formatNumber } from "../base/format.ts";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";

export type PivotKind = (typeof PIVOT_FORMULAS)[number];

/**
 * The labels stay untranslated here and pass through `tText` on rendering, as the language may be
 * unknown while modules load. A formula added to `PIVOT_FORMULAS` gets no choice until it is
 * listed here too.
 */
const PIVOT_KINDS = [
  ["classic", "Klasik"],
  ["fibonacci", "Fibonacci"],
  ["camarilla", "Camarilla"],
] as const;

/** The index of the level, from the top down, before which the price stands; past the last level if below all. */
export function pivotSlot(levels: readonly PivotLevel[], price: number): number {
  // Needs the levels in falling order. A price equal to a level counts as having reached it: with
  // levels 110, 100 and 90, a price of 100 gives 1, and 99.9 gives 2.
  const at = levels.findIndex((level) => level.price <= price);
  return at < 0 ? levels.length : at;
}

const PriceMarker = ({ price }: { price: string }) => (
  <tr className="summary-here">
    <td colSpan={2}>
      <div>
        <b>
          {t("Harga")} {price}
        </b>
      </div>
    </td>
  </tr>
);

/**
 * `here` is the formatted price on the one row that the marker precedes, and undefined on the
 * others.
 */
const PivotRow = ({ name, price, here }: { name: string; price: string; here: string | undefined }) => (
  <>
    {here && <PriceMarker price={here} />}
    <tr>
      <td>{name}</td>
      <td className="num copyable">{price}</td>
    </tr>
  </>
);

interface PivotTableProps {
  /** The last finished day or week. */
  candle: Prices;
  /**
   * Undefined while there is no price: the levels are then shown without a marker.
   */
  price: number | undefined;
  digits: number;
  kind: PivotKind;
  onKind(kind: PivotKind): void;
}

export function PivotTable({ candle, price, digits, kind, onKind }: PivotTableProps) {
  const levels = pivots(candle, kind);
  // Without a price the slot stays undefined, which equals neither a row's index nor the number of
  // levels, so `here` goes unused.
  const slot = price === undefined ? undefined : pivotSlot(levels, price);
  const here = formatNumber(price, digits);
  // The chart's own study draws the typical price as Camarilla's P.
  const middle = kind === "camarilla" ? `P (${t("Harga tutup")})` : "P";
  const kinds = PIVOT_KINDS.map(([value, label]) => ({ value, label: tText(label) }));
  // The marker appears at most once: before the row at the slot, or after the last row when the
  // slot is the number of levels, which no row's index reaches.
  return (
    <div>
      <div className="summary-head">
        <h4>Pivot</h4>
        <SegmentedChoice label={t("Jenis pivot")} value={kind} options={kinds} onChange={onKind} />
      </div>
      <table aria-label="Pivot">
        <thead className="unseen">
          <tr>
            <th>{t("Level")}</th>
            <th>{t("Harga")}</th>
          </tr>
        </thead>
        <tbody>
          {levels.map(({ name, price: level }, at) => (
            <PivotRow
              key={name}
              name={name === "P" ? middle : name}
              price={formatNumber(level, digits)}
              here={at === slot ? here : undefined}
            />
          ))}
          {slot === levels.length && <PriceMarker price={here} />}
        </tbody>
      </table>
    </div>
  );
}
