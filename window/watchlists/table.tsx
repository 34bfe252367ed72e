/*
 * Shows a watchlist as a table with sortable heads, arrow-key movement and a context menu.
 * `symbols` is the whole list and `rows` the part on show; sorting and filtering happen before the
 * rows get here, and a press on a head just reports the next sort. The table keeps one piece of
 * state, the open menu, and hands the rest to the caller through `actions`, `onSort` and
 * `onOrder`. Reordering by hand is offered only while the rows stand in the list's own order.
 */
import { type KeyboardEvent, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import type { Point } from "../base/widgets/floating.tsx";
import { ContextMenu, type MenuItem } from "../base/widgets/menu.tsx";
import type { SymbolRow } from "../symbols/rows.ts";
import { nextSort, type WatchRow, type WatchSort } from "./order.ts";
import { Row, type RowActions } from "./row.tsx";
import { arrowStep, useReorder } from "./use-reorder.ts";
import "./table.css";

interface TableProps {
  /** All of the list, in its own order. */
  symbols: readonly string[];
  /** What is shown of them. */
  rows: readonly WatchRow[];
  /**
   * Searched by base name for each row's description; a row without a match has no tooltip.
   */
  described: readonly SymbolRow[];
  current: string;
  /**
   * Base names, as `current` is too.
   */
  withPosition: ReadonlySet<string>;
  scanOver: boolean;
  filtered: boolean;
  sort: WatchSort | undefined;
  onSort(sort: WatchSort | undefined): void;
  onOrder(symbols: string[]): void;
  actions: RowActions;
}

/**
 * Actions the caller left out yield undefined entries, which are dropped at the end, so the menu
 * has no dead items.
 */
function rowMenu({ symbol, base, favourite }: WatchRow, actions: RowActions, alone: boolean): MenuItem[] {
  const { onOpen, onSecond, onAlert, onFavourite, onRemove } = actions;
  const items: (MenuItem | undefined)[] = [
    { label: t("Buka {symbol} di chart", { symbol: base }), run: () => onOpen(base) },
    onSecond && { label: t("Buka di chart kedua"), run: () => onSecond(base) },
    onAlert && { label: t("Pasang alert harga {symbol}", { symbol: base }), icon: "alert", run: () => onAlert(base) },
    {
      label: favourite ? t("Lepas dari favorit") : t("Jadikan favorit"),
      icon: "star",
      sep: true,
      run: () => onFavourite(base),
    },
    onRemove && {
      label: t("Hapus dari watchlist"),
      icon: "trash",
      danger: true,
      when: !alone,
      ai: aiConfirm("watchlist"),
      // Removal needs the symbol as the list holds it, while the other items pass the base name.
      run: () => onRemove(symbol),
    },
  ];
  return items.filter((item) => item !== undefined);
}

function SortHead(props: { by: WatchSort["key"]; label: string } & Pick<TableProps, "sort" | "onSort">) {
  const { by, label, sort, onSort } = props;
  // Undefined for a column that isn't the sorted one, which leaves out both the arrow and
  // `aria-sort`. A positive `dir` means ascending.
  const dir = sort?.key === by ? sort.dir : undefined;
  return (
    <th className={by === "sym" ? "watchlist-name" : "num"} aria-sort={dir && (dir > 0 ? "ascending" : "descending")}>
      <button type="button" onClick={() => onSort(nextSort(sort, by))}>
        {label}
        {dir && (dir > 0 ? " ▴" : " ▾")}
      </button>
    </th>
  );
}

export function WatchTable(props: TableProps) {
  const { symbols, rows, described, current, withPosition, scanOver, filtered, sort, onSort, actions } = props;
  // Holds the symbol and not the row. The row is looked up again in each render, so the menu shows
  // the current favourite state and disappears once a filter or a removal takes its row away.
  const [menu, setMenu] = useState<Point & { symbol: string }>();
  const menuRow = rows.find(({ symbol }) => symbol === menu?.symbol);
  // Called in every render, as React's hooks must be, even when the result is then withheld from
  // the rows.
  const reorder = useReorder(symbols, rows, props.onOrder);
  // Under a sort or a filter the neighbours on screen need not be neighbours in the list, so a
  // dragged row would have no clear place.
  const byHand = !sort && !filtered;
  // Counts the whole list, not the rows: when a filter leaves one row of five, that symbol may
  // still be removed.
  const alone = symbols.length === 1;
  const sorting = { sort, onSort };

  function onKeyDown(event: KeyboardEvent<HTMLTableElement>): void {
    const step = arrowStep(event);
    // Arrows with Alt are left alone because the grip uses them to move a row.
    if (!step || event.altKey || event.ctrlKey || event.metaKey || rows.length === 0) return;
    // The arrow must neither scroll the panel nor move a selected drawing.
    event.preventDefault();
    event.stopPropagation();
    const at = rows.findIndex(({ base }) => base === current);
    // Stops at both ends: with five rows, `at` 4 and a step of 1, the result is min(4, 5) = 4. If
    // the current symbol isn't among the rows, `at` is -1 and the first row is taken, whichever
    // the arrow.
    const next = at < 0 ? 0 : Math.max(0, Math.min(rows.length - 1, at + step));
    // The index fits because each row draws one such button, in the order of `rows`. Another
    // element with this class in the table would shift the focus.
    event.currentTarget.querySelectorAll<HTMLElement>(".watchlist-symbol")[next].focus();
    // At either end the focus is set but the symbol isn't opened a second time.
    if (next !== at) actions.onOpen(rows[next].base);
  }

  // The head has five columns besides the edges, plus one for removing, hence the 6 or 5 that the
  // empty row spans. The grip column isn't counted, since a filter that hides every row also turns
  // off ordering by hand.
  return (
    <div className="watchlist-table">
      <table aria-label="Watchlist" onKeyDown={onKeyDown}>
        <thead>
          <tr>
            {byHand && <td className="watchlist-edge" />}
            <SortHead by="sym" label={t("Simbol")} {...sorting} />
            <th className="num">{t("Harga")}</th>
            <SortHead by="chg" label={t("Hari ini")} {...sorting} />
            <SortHead by="rsi" label="RSI" {...sorting} />
            <SortHead by="rate" label={t("Rating")} {...sorting} />
            {actions.onRemove && <td className="watchlist-edge" />}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <Row
              key={row.symbol}
              row={row}
              description={described.find(({ base }) => base === row.base)?.description}
              current={row.base === current}
              hasPosition={withPosition.has(row.base)}
              scanOver={scanOver}
              alone={alone}
              reorder={byHand ? reorder : undefined}
              actions={actions}
              onMenu={(at) => setMenu({ ...at, symbol: row.symbol })}
            />
          ))}
          {rows.length === 0 && (
            <tr>
              <td colSpan={actions.onRemove ? 6 : 5} className="watchlist-none">
                {t("Tidak ada simbol yang memenuhi semua saringan.")}
              </td>
            </tr>
          )}
        </tbody>
      </table>
      {menu && menuRow && (
        <ContextMenu
          x={menu.x}
          y={menu.y}
          label={menuRow.base}
          items={rowMenu(menuRow, actions, alone)}
          onClose={() => setMenu(undefined)}
        />
      )}
    </div>
  );
}
