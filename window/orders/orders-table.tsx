import { memo } from "react";
import { t } from "../../shared/i18n/t.ts";
import { formatTime } from "../format.ts";
import { type SlipOrder, useSlip } from "../slip/open-slip.ts";
import { aiConfirm } from "../widgets/ai-marks.ts";
import { Button } from "../widgets/button.tsx";
import { EntryCells } from "./entry-cells.tsx";
import { LevelCell } from "./level-cell.tsx";
import { LevelsForm } from "./levels-form.tsx";
import { canManage, type ListedOrder, type OwnershipLimits } from "./position-rules.ts";
import type { LevelName } from "./typed-levels.ts";
import { type EditableRow, useEditedRow } from "./use-edited-row.ts";
import "./entry-table.css";

interface PendingOrdersTableProps {
  /** The key of the account whose orders they are. */
  account: string;
  orders: readonly ListedOrder[];
  limits: OwnershipLimits | undefined;
  /** Decimals of each symbol's prices. */
  digits: ReadonlyMap<string, number>;
  onChanged(): void;
}

export function PendingOrdersTable({ account, orders, limits, digits, onChanged }: PendingOrdersTableProps) {
  const { edited, edit, endEdit } = useEditedRow();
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
          <th>{t("Kedaluwarsa")}</th>
          <th>
            <span className="unseen">{t("Aksi")}</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {orders.map((order) => (
          <OrderRow
            key={order.ticket}
            account={account}
            order={order}
            digits={digits.get(order.symbol) ?? 2}
            managed={canManage(order, limits)}
            focus={edited?.ticket === order.ticket ? edited.focus : undefined}
            onEdit={edit}
            onEndEdit={endEdit}
            onChanged={onChanged}
          />
        ))}
      </tbody>
    </table>
  );
}

interface OrderRowProps extends EditableRow {
  order: ListedOrder;
}

const OrderRow = memo(function OrderRow({
  account,
  order,
  digits,
  managed,
  focus,
  onEdit,
  onEndEdit,
  onChanged,
}: OrderRowProps) {
  const openSlip = useSlip();
  const { ticket, price_open, sl, tp, time_expiration } = order;
  const open = focus !== undefined;
  const level = { digits, open, onEdit: managed ? (name: LevelName) => onEdit(ticket, name) : undefined };
  const preview = (title: string, asked: SlipOrder) =>
    openSlip({
      title,
      ...asked,
      digits,
      onDone: () => {
        onEndEdit();
        onChanged();
      },
    });
  return (
    <>
      <tr data-ticket={ticket} data-open={open || undefined}>
        <EntryCells entry={order} />
        <LevelCell name="price" value={price_open} {...level} />
        <LevelCell name="sl" value={sl} {...level} />
        <LevelCell name="tp" value={tp} {...level} />
        <td>{time_expiration === "GTC" ? t("Sampai dibatalkan") : formatTime(time_expiration)}</td>
        <td className="num">
          {managed && (
            <Button
              small
              onClick={() =>
                preview(t("Batalkan order #{ticket}", { ticket }), {
                  tool: "preview_cancel_order",
                  args: { account, ticket },
                })
              }
            >
              {t("Batalkan")}
            </Button>
          )}
        </td>
      </tr>
      {open && (
        <tr className="entry-table-form">
          <td colSpan={8}>
            <LevelsForm
              levels={{ price: price_open, sl, tp }}
              digits={digits}
              focus={focus}
              onClose={onEndEdit}
              onPreview={(changes) =>
                preview(t("Ubah order #{ticket}", { ticket }), {
                  tool: "preview_modify_order",
                  args: { account, ticket, ...changes },
                })
              }
            />
          </td>
        </tr>
      )}
    </>
  );
});
