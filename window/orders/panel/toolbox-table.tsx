/*
 * Shows positions and pending orders in one sortable table, with filters above it and the
 * account's totals below. The filtered lists, the figures and the props of a row come from the
 * panel; here the lists are sorted and handed to two sections, which draw the rows. Filters write
 * through the panel's `setView` and headings through the shared `toolboxSort`; either change comes
 * back as a new draw.
 */
import { type ReactNode, useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Amount } from "../../account/figures.tsx";
import { formatAmount } from "../../base/format.ts";
import { RowsInSight } from "../../base/widgets/rows-in-sight.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import type { MovedRows } from "../../closing/moved-rows.ts";
import { nextToolboxSort, TOOLBOX_SORT_COLUMNS, type ToolboxSort, toolboxSort } from "../list-views.ts";
import { CloseShownButtons, NO_FILTERS, SideControls } from "./controls.tsx";
import { listFigures } from "./figures.ts";
import { sortedByColumn, symbolChoices } from "./lists.ts";
import { useSteadyOrder } from "./steady-order.ts";
import { OrderTableRow, PositionTableRow } from "./table-rows.tsx";
import type { Panel } from "./use-panel.ts";
import "./toolbox-table.css";

/**
 * The sortable columns and the one for actions, which Headings adds itself. Section headings and
 * empty notes span this many, so a further unsortable column would have to be counted here too.
 */
const SPAN = TOOLBOX_SORT_COLUMNS.length + 1;

/** The wide form: positions and pending orders in one table. */
export function ToolboxTable({ panel }: { panel: Panel }) {
  // `all` and `allOrders` are the unfiltered lists, `shown` and `shownOrders` what the filters
  // leave. `figures` belongs to the shown positions, so it can't stand in for `whole` below.
  const { all, allOrders, shown, shownOrders, nameOf, priceFor, balance, equity, currency, figures } = panel;
  const { closed, can } = panel;
  // Beside the balance and the equity it is the whole account's, whatever the filters leave.
  const whole = useMemo(() => listFigures(all, closed, can), [all, closed, can]);
  const sort = toolboxSort.use();
  // `priceFor` is new whenever a quote is, so the lists are sorted again as prices move, not just
  // when entries change. Both lists follow the same sort, with `priceFor` giving the current price
  // of an order.
  const [positions, orders] = useMemo(
    () => [sortedByColumn(shown, sort, nameOf, priceFor), sortedByColumn(shownOrders, sort, nameOf, priceFor)] as const,
    [shown, shownOrders, sort, nameOf, priceFor],
  );
  // The empty note depends on the unfiltered count: with 12 positions of which none match, the
  // filter is named as the reason; with 0 there simply are none. The second total appears only
  // while the filters hide positions: 5 shown of 12 gives "Tampil 5 dari 12" with the floating
  // result of those 5.
  return (
    <>
      <Filters panel={panel} />
      <div className="positions-panel-list">
        <table className="toolbox-table">
          <Headings sort={sort} />
          <Section
            moved={panel.desk.moved}
            name={t("Posisi")}
            entries={positions}
            total={all.length}
            empty={t(all.length > 0 ? "Tidak ada posisi yang cocok dengan filter ini." : "Belum ada posisi.")}
          >
            {(position) => <PositionTableRow key={position.ticket} {...panel.positionRow(position)} />}
          </Section>
          <Section
            moved={panel.desk.moved}
            name="Pending"
            entries={orders}
            total={allOrders.length}
            empty={t(
              allOrders.length > 0
                ? "Tidak ada order pending yang cocok dengan filter ini."
                : "Belum ada order pending.",
            )}
          >
            {(order) => <OrderTableRow key={order.ticket} {...panel.orderRow(order)} />}
          </Section>
        </table>
      </div>
      <footer>
        <Total name={t("Saldo")}>
          {formatAmount(balance)} {currency}
        </Total>
        {equity !== undefined && <Total name="Equity">{formatAmount(equity)}</Total>}
        <Total name="Floating">
          <Amount value={whole.floating} />
        </Total>
        {shown.length < all.length && (
          <Total name={t("Tampil {n} dari {total}", { n: shown.length, total: all.length })}>
            <Amount value={figures.floating} />
          </Total>
        )}
        <CloseShownButtons panel={panel} />
      </footer>
    </>
  );
}

function Total({ name, children }: { name: string; children: ReactNode }) {
  return (
    <p>
      <span className="muted">{name}</span> <b>{children}</b>
    </p>
  );
}

/**
 * The select and the reset button patch `all` and `sym` together, because a symbol left over from
 * before would contradict `all`. The other controls patch just their own field and leave the rest
 * as chosen.
 */
function Filters({ panel }: { panel: Panel }) {
  const { view, setView, scope, chartSymbol, all, allOrders, nameOf } = panel;
  // Decides whether the button that shows everything is offered. A new filter has to be added here
  // and to what that button resets, or it could hide rows without a way back in one press.
  const narrowed = !view.all || view.f !== "all" || view.buy || view.sell || view.own;
  return (
    <fieldset className="positions-panel-row toolbox-filters" aria-label={t("Tampilkan")}>
      <select
        aria-label={t("Simbol yang ditampilkan")}
        value={scope ?? ""}
        onChange={({ target: { value } }) => setView({ all: value === "", sym: value })}
      >
        <option value="">{t("Semua simbol")}</option>
        {symbolChoices(chartSymbol, [...all, ...allOrders], scope).map((symbol) => (
          <option key={symbol} value={symbol}>
            {nameOf(symbol)}
          </option>
        ))}
      </select>
      <SegmentedChoice
        label={t("Tampilkan")}
        value={view.f}
        options={[
          { value: "all", label: t("Semua") },
          { value: "win", label: "Profit" },
          { value: "lose", label: t("Rugi") },
        ]}
        onChange={(f) => setView({ f })}
      />
      <SideControls panel={panel} />
      {narrowed && (
        <button type="button" className="link" onClick={() => setView({ ...NO_FILTERS, all: true, sym: "" })}>
          {t("Tampilkan semua")}
        </button>
      )}
    </fieldset>
  );
}

function Headings({ sort }: { sort: ToolboxSort | undefined }) {
  // Typed as a Record over the sort columns, so a column added to that type without a name here
  // fails to compile.
  const names: Record<ToolboxSort["col"], string> = {
    sym: t("Simbol"),
    type: t("Tipe"),
    lot: "Lot",
    price: t("Harga"),
    sl: "SL",
    tp: "TP",
    now: t("Harga kini"),
    time: t("Waktu server"),
    pl: "Profit",
  };
  return (
    <thead>
      <tr>
        {TOOLBOX_SORT_COLUMNS.map((col) => {
          // Undefined for the columns that aren't sorted by, which leaves out both `aria-sort` and
          // the arrow. With the sort on `lot` and `dir` 1, only the Lot heading says "ascending"
          // and shows ▲. The arrow is hidden from screen readers, since `aria-sort` already tells
          // them.
          const dir = sort?.col === col ? sort.dir : undefined;
          return (
            <th
              key={col}
              className={col === "sym" || col === "type" ? undefined : "num"}
              aria-sort={dir && (dir === 1 ? "ascending" : "descending")}
            >
              <button type="button" title={t("Urutkan")} onClick={() => toolboxSort.set(nextToolboxSort(sort, col))}>
                {names[col]}
                {dir && <small aria-hidden="true">{dir === 1 ? " ▲" : " ▼"}</small>}
              </button>
            </th>
          );
        })}
        <th aria-label={t("Aksi")} />
      </tr>
    </thead>
  );
}

interface SectionProps<Entry> {
  moved: MovedRows;
  name: string;
  entries: readonly Entry[];
  /**
   * The count before the filters.
   */
  total: number;
  empty: string;
  /**
   * Called with an entry to draw its row; the row sets its own `key`.
   */
  children(entry: Entry): ReactNode;
}

/**
 * A table body with a heading row and either its entries or the empty note. The heading adds the
 * total only when it differs: 5 of 12 reads "5 / 12", and 12 of 12 just "12".
 */
function Section<Entry extends { ticket: number }>({
  moved,
  name,
  entries,
  total,
  empty,
  children,
}: SectionProps<Entry>) {
  // Rows are drawn from `steady`, while the count and the choice of the empty note go by
  // `entries`. `hold` belongs on the `tbody`, so that it covers the rows of this section and not
  // those of the other.
  const { steady, hold } = useSteadyOrder(entries, moved);
  return (
    <tbody {...hold}>
      <tr className="toolbox-table-section">
        <th colSpan={SPAN} scope="rowgroup">
          <b>{name}</b> {entries.length}
          {entries.length !== total && ` / ${total}`}
        </th>
      </tr>
      {entries.length > 0 ? (
        <RowsInSight items={steady} as="tr" within=".positions-panel-list">
          {children}
        </RowsInSight>
      ) : (
        <tr>
          <td colSpan={SPAN} className="muted">
            {empty}
          </td>
        </tr>
      )}
    </tbody>
  );
}
