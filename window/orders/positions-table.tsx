/*
 * Lists open positions with editable SL and TP and a close button in each managed row. A press
 * either asks first, through the one dialog that the table holds, or closes at once when instant
 * close is on. An instant press falls back to the same dialog while presses are held, so both ways
 * meet in `asked`. The table also keeps one MovedRows, which the rows consult before closing.
 */
import { memo, useCallback, useState } from "react";
import { goesBy } from "../../core/analysis/positions.ts";
import { orNaN } from "../../core/analysis/round.ts";
import { t } from "../../shared/i18n/t.ts";
import { isUnaccepted } from "../account/choice.ts";
import { SignedValue } from "../account/figures.tsx";
import { countRender } from "../base/count-render.ts";
import { formatPrice } from "../base/format.ts";
import { isPressHeld } from "../base/state/held-presses.ts";
import { ONE_PRESS } from "../base/state/stray-presses.ts";
import { Unsent } from "../base/state/unsent.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { BoltIcon } from "../closing/bolt-icon.tsx";
import { CloseOneDialog } from "../closing/close-dialog.tsx";
import { closeWithReceipt, closingKey, closingNow } from "../closing/close-one.ts";
import { MovedRows, useHeldRows } from "../closing/moved-rows.ts";
import { type ListedPosition, swapText } from "../closing/position-rules.ts";
import { useInstantClose } from "../slip/quick-settings.ts";
import { AutoStopMark } from "./auto-stop.tsx";
import {
  type EditableRow,
  EntryRow,
  type EntryTableProps,
  levelCellProps,
  type UnsentRow,
  useEditableRows,
} from "./entry-rows.tsx";
import { LevelCell } from "./level-cell.tsx";

/**
 * Made once for the module and not per table, so what it holds outlives a table that is taken off
 * the screen.
 */
export const editedPosition: UnsentRow<ListedPosition> = new Unsent("position-levels");

export function PositionsTable({ positions, ...table }: EntryTableProps & { positions: readonly ListedPosition[] }) {
  const { digits, onChanged } = table;
  const instant = useInstantClose();
  const { rows, rowOf } = useEditableRows(positions, table, editedPosition);
  // Kept in state so that the hook below and the rows work on the same instance in all draws.
  const [moved] = useState(() => new MovedRows());
  useHeldRows(positions, moved);
  // The ticket the dialog asks about, or undefined while it is shut. A ticket and not the position
  // itself, so the dialog works with the current list after a new reading.
  const [asked, setAsked] = useState<number>();
  // Stays the same function between draws, so the dialog doesn't get a new `onClose` with each
  // reading of the positions.
  const endAsking = useCallback(() => setAsked(undefined), []);
  return (
    <>
      <table className="entry-table" {...aiConfirm("position")} {...ONE_PRESS}>
        <thead>
          <tr>
            <th>{t("Simbol")}</th>
            <th>{t("Arah")}</th>
            <th className="num">Lot</th>
            <th className="num">{t("Harga buka")}</th>
            <th className="num">{t("Sekarang")}</th>
            <th className="num">SL</th>
            <th className="num">TP</th>
            <th className="num">Profit</th>
            <th>
              <span className="unseen">{t("Aksi")}</span>
            </th>
          </tr>
        </thead>
        <tbody>
          {rows.map((position) => (
            <PositionRow
              key={position.ticket}
              {...{ position, instant, moved }}
              {...rowOf(position)}
              onAsk={setAsked}
            />
          ))}
        </tbody>
      </table>
      {asked !== undefined && (
        <CloseOneDialog
          ticket={asked}
          list={positions}
          digits={digits.get(positions.find((one) => goesBy(one, asked))?.symbol ?? "") ?? 2}
          onClose={endAsking}
          onTried={onChanged}
        />
      )}
    </>
  );
}

interface PositionRowProps extends EditableRow {
  position: ListedPosition;
  instant: boolean;
  moved: MovedRows;
  /**
   * Opens the table's dialog for this ticket; nothing is closed yet.
   */
  onAsk(ticket: number): void;
}

/** Draws again only when something of its own has changed: of hundreds of positions few do at a time. */
const PositionRow = memo(function PositionRow({ position, instant, moved, onAsk, ...row }: PositionRowProps) {
  const { account, digits, managed, onChanged } = row;
  const { ticket, price_open, price_current, sl, tp, profit, countedSwap } = position;
  countRender("row");
  const level = levelCellProps(position, row);
  // Takes just the answer for this ticket out of the shared set, so a close in another row doesn't
  // have to draw this one again.
  const closing = closingNow.usePart((keys) => keys.has(closingKey(account, ticket)));
  // `columns` has to match the nine headings of the table. The six cells here follow the symbol,
  // side and lot, which EntryRow draws from the entry.
  return (
    <EntryRow entry={position} row={row} columns={9}>
      <td className="num">{formatPrice(price_open, digits)}</td>
      <td className="num">{formatPrice(price_current, digits)}</td>
      <LevelCell name="sl" value={sl} {...level}>
        <AutoStopMark position={position} digits={digits} />
      </LevelCell>
      <LevelCell name="tp" value={tp} {...level} />
      <td className="num" title={swapText(countedSwap)}>
        <SignedValue value={orNaN(profit)} />
      </td>
      <td className="num" {...SINGLE_PRESS}>
        {managed && instant && (
          <InstantClose {...{ account, position, digits, moved, onChanged, onAsk }} away={row.away} />
        )}
        {managed && !instant && (
          <Button small disabled={row.away || closing} onClick={() => onAsk(ticket)}>
            {t("Tutup")}
          </Button>
        )}
      </td>
    </EntryRow>
  );
});

/**
 * How long the button stays locked after a successful close: 5 seconds.
 */
const LEAVING_MS = 5000;

function InstantClose({
  away,
  account,
  position,
  digits,
  moved,
  onChanged,
  onAsk,
}: Pick<PositionRowProps, "away" | "account" | "position" | "digits" | "moved" | "onChanged" | "onAsk">) {
  const [closing, setClosing] = useState(false);
  const close = async () => {
    // Checked at the press, not while drawing, since a hold may begin or end without a new draw. A
    // hold on the account or the screen, a row that has just moved or an account not yet accepted
    // each turn the press into a question instead of an order.
    const isHeld = isPressHeld("account") || isPressHeld("screen") || moved.isHeld(position.ticket) || isUnaccepted();
    if (isHeld) return onAsk(position.ticket);
    // Set before the wait, so the button is already locked while the broker answers and a second
    // click can't send the same close again.
    setClosing(true);
    // The answer decides when the button opens again: after 5000 ms if the position was closed,
    // otherwise with a delay of 0, so the person can retry at once. `setTimeout` passes the final
    // `false` on to `setClosing`.
    const closed = await closeWithReceipt(position, ({ symbol }) => ({ name: symbol, digits }), account);
    // A closed position stays in the list until it is read again. What the broker filled only in part stays longer.
    setTimeout(setClosing, closed ? LEAVING_MS : 0, false);
    // Runs after a failed try too, because the list may have changed even so.
    onChanged();
  };
  return (
    <Button
      small
      disabled={closing}
      // Not `disabled`: the line may be back in a moment, and if not, the receipt of a press says so.
      aria-disabled={away || undefined}
      aria-label={t("Tutup langsung")}
      title={t("Tutup langsung")}
      onClick={() => void close()}
    >
      <BoltIcon />
      {t("Tutup")}
    </Button>
  );
}
