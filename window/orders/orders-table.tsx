/*
 * Draws the pending orders as a table in which price, SL and TP are edited in place and an order
 * can be cancelled. useEditableRows takes the listed orders together with the unsent edits in
 * `editedOrder` and gives back the rows to draw, so the body maps `rows` and not `orders`. Each
 * row gets its own slip from useRowSlip, through which the cancel button works. The store is
 * shared at module level: whoever draws the table can ask it whether a form is still open.
 */
import { memo } from "react";
import { getLang, t } from "../../shared/i18n/t.ts";
import { serverTimeText } from "../base/format.ts";
import { fixedPriceNote, limitPriceNote } from "../base/limit-price.ts";
import { Unsent } from "../base/state/unsent.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import type { ListedOrder, ListedPosition } from "../closing/position-rules.ts";
import {
  type EditableRow,
  EntryRow,
  type EntryTableProps,
  levelCellProps,
  type UnsentRow,
  useEditableRows,
  useRowSlip,
} from "./entry-rows.tsx";
import { LevelCell } from "./level-cell.tsx";

export const editedOrder: UnsentRow<ListedOrder> = new Unsent("order-levels");

interface PendingOrdersProps extends EntryTableProps {
  orders: readonly ListedOrder[];
  /** Among them are the orders that have filled. */
  positions: readonly ListedPosition[] | undefined;
}

export function PendingOrdersTable({ orders, positions, ...table }: PendingOrdersProps) {
  const { rows, rowOf } = useEditableRows(orders, table, editedOrder);
  // A filled order is found again by its ticket, which the position it opened carries too.
  // Undefined while the positions aren't known or none matches.
  const filledOf = (order: ListedOrder) => positions?.find(({ ticket }) => ticket === order.ticket);
  return (
    <table className="entry-table" {...aiConfirm("position")}>
      <thead>
        <tr>
          <th>{t("Simbol")}</th>
          <th>{t("Jenis")}</th>
          <th className="num">Lot</th>
          <th className="num">{t("Harga")}</th>
          <th className="num">SL</th>
          <th className="num">TP</th>
          {/* The translator knows this word as the state "Expired". */}
          <th>{getLang() === "en" ? "Expires" : "Kedaluwarsa"}</th>
          <th>
            <span className="unseen">{t("Aksi")}</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {rows.map((order) => {
          const row = rowOf(order);
          // The positions are searched only for a row whose order has left the list. The others
          // get a plain undefined, so new position figures alone give the memoised row no changed
          // `filled`.
          return (
            <OrderRow key={order.ticket} order={order} filled={row.hasLeft ? filledOf(order) : undefined} {...row} />
          );
        })}
      </tbody>
    </table>
  );
}

interface OrderRowProps extends EditableRow {
  order: ListedOrder;
  filled: ListedPosition | undefined;
}

const OrderRow = memo(function OrderRow({ order, filled, ...row }: OrderRowProps) {
  const preview = useRowSlip(row);
  const { ticket, price_open, limit_price, sl, tp, time_expiration } = order;
  const level = levelCellProps(order, row);
  // The click names the tool and the ticket and leaves the rest to the row's slip.
  const cancel = () =>
    preview(t("Batalkan order #{ticket}", { ticket }), {
      tool: "preview_cancel_order",
      args: { account: row.account, ticket },
    });
  // Eight is the number of headings in PendingOrdersTable, so a column added there has to be
  // counted here too.
  return (
    <EntryRow entry={order} filled={filled} row={row} columns={8}>
      <LevelCell
        name="price"
        value={price_open}
        {...level}
        title={limit_price === undefined ? undefined : fixedPriceNote()}
      >
        {limit_price !== undefined && <small>{limitPriceNote(limit_price, row.digits)}</small>}
      </LevelCell>
      <LevelCell name="sl" value={sl} {...level} />
      <LevelCell name="tp" value={tp} {...level} />
      <td>{time_expiration === "GTC" ? t("Sampai dibatalkan") : serverTimeText(time_expiration)}</td>
      <td className="num">
        {row.managed && (
          <Button small disabled={row.away} onClick={cancel}>
            {t("Batalkan")}
          </Button>
        )}
      </td>
    </EntryRow>
  );
});
