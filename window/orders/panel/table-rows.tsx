/*
 * Draws an open position or a pending order as one row of a table, from props that the panel
 * builds for that entry. Both rows begin with the same three cells, pass their editable levels
 * through LevelCell, and end with a button, or with a view-only mark where the entry is not
 * managed. They stand under one set of headings, so they must keep the same ten columns in the
 * same order.
 */
import { memo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Amount, SideLabel } from "../../account/figures.tsx";
import { countRender } from "../../base/count-render.ts";
import { formatPrice, formatTime, lotText } from "../../base/format.ts";
import { fixedPriceNote, limitPriceNote } from "../../base/limit-price.ts";
import { Button } from "../../base/widgets/button.tsx";
import { BoltIcon } from "../../closing/bolt-icon.tsx";
import { type ListedOrder, type ListedPosition, swapText } from "../../closing/position-rules.ts";
import { AutoStopMark } from "../auto-stop.tsx";
import { LevelCell } from "../level-cell.tsx";
import type { LevelName } from "../typed-levels.ts";
import { levelResultOf } from "./figures.ts";
import type { OrderRowProps, PositionRowProps, RowProps } from "./props.ts";
import {
  cancelAttributes,
  closeAttributes,
  closeWord,
  estimateNote,
  RowSymbol,
  rowAttributes,
  ViewOnly,
} from "./row-parts.tsx";

/**
 * Gives cells without a row around them, so it has to stand inside a `tr`. The symbol is the row's
 * heading cell, by which a screen reader can name the other cells.
 */
function FirstCells({ entry, row }: { entry: ListedPosition | ListedOrder; row: RowProps }) {
  return (
    <>
      <th scope="row">
        <RowSymbol symbol={entry.symbol} row={row} />
      </th>
      <td>
        <SideLabel side={entry.type} />
      </td>
      <td className="num">{lotText(entry.volume)}</td>
    </>
  );
}

/**
 * Without `onEdit` a level of an unmanaged entry is only shown. The whole entry goes along with
 * the press, because the panel reads the ticket and both levels from it, even when just one was
 * pressed.
 */
const levelProps = (entry: ListedPosition | ListedOrder, { digits, managed, actions }: RowProps) => ({
  digits,
  title: t("Ubah SL / TP…"),
  onEdit: managed ? (level: LevelName) => actions.onEdit(entry, digits, level) : undefined,
});

/**
 * `memo` compares the props one by one, so the caller has to spread them and keep `actions` and
 * the position object the same between draws. A new object in any of them draws the row again.
 */
export const PositionTableRow = memo(function PositionTableRow(props: PositionRowProps) {
  const { position, digits, worth, currency, managed, closed, instant } = props;
  countRender("row");
  // A position that was closed may still be listed for a while. `inert` takes clicks and focus
  // from its whole row until it goes.
  return (
    <tr inert={closed} {...rowAttributes(position, props)}>
      <FirstCells entry={position} row={props} />
      <td className="num">{formatPrice(position.price_open, digits)}</td>
      {(["sl", "tp"] as const).map((name) => {
        // Compared with undefined below, not by truth: a result of 0 is still a result and gets
        // its note.
        const result = levelResultOf(position, position[name], worth, currency);
        return (
          <LevelCell key={name} name={name} value={position[name]} {...levelProps(position, props)}>
            {result !== undefined && (
              <small className="level-result" title={estimateNote(position)}>
                <Amount value={result} />
              </small>
            )}
            {name === "sl" && <AutoStopMark position={position} digits={digits} />}
          </LevelCell>
        );
      })}
      <td className="num">{formatPrice(position.price_current, digits)}</td>
      <td className="num muted">{formatTime(position.time)}</td>
      <td className="num" title={swapText(position.countedSwap, currency)}>
        <b>
          <Amount value={position.profit} />
        </b>
      </td>
      <td className="num">
        {managed ? (
          <Button small {...closeAttributes(props)}>
            {closeWord(position)}
            {instant && <BoltIcon />}
          </Button>
        ) : (
          <ViewOnly />
        )}
      </td>
    </tr>
  );
});

export const OrderTableRow = memo(function OrderTableRow(props: OrderRowProps) {
  const { order, digits, managed, now } = props;
  countRender("row");
  // Shared by the three level cells. The price cell sets its `title` after the spread, and there
  // the later one wins; put before it, the general SL / TP title would replace it.
  const level = levelProps(order, props);
  return (
    <tr {...rowAttributes(order, props)}>
      <FirstCells entry={order} row={props} />
      <LevelCell
        name="price"
        value={order.price_open}
        {...level}
        title={order.limit_price === undefined ? t("Ubah harga order") : fixedPriceNote()}
      >
        {order.limit_price !== undefined && (
          <small className="order-limit">{limitPriceNote(order.limit_price, digits)}</small>
        )}
      </LevelCell>
      <LevelCell name="sl" value={order.sl} {...level} />
      <LevelCell name="tp" value={order.tp} {...level} />
      <td className="num">{formatPrice(now, digits)}</td>
      <td className="num muted">{formatTime(order.time_setup)}</td>
      <td className="num muted">{t("menunggu")}</td>
      <td className="num">
        {managed ? (
          <Button small {...cancelAttributes(order, props)}>
            {t("BATAL")}
          </Button>
        ) : (
          <ViewOnly />
        )}
      </td>
    </tr>
  );
});
