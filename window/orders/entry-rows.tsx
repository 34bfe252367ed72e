import { type ReactNode, useCallback, useRef } from "react";
import { goesBy } from "../../core/analysis/positions.ts";
import { t } from "../../shared/i18n/t.ts";
import { SideLabel } from "../account/figures.tsx";
import { useApp } from "../base/app-context.ts";
import { lotText } from "../base/format.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { aiConfirm, aiManages } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import {
  canManage,
  entriesText,
  type ListedOrder,
  type ListedPosition,
  type OwnershipLimits,
} from "../closing/position-rules.ts";
import { type SlipOrder, useSlip } from "../slip/open-slip.ts";
import { AutoStopNote, useAutoStopRemoval } from "./auto-stop.tsx";
import { filledText, goneText } from "./level-fields.tsx";
import { LevelsForm } from "./levels-form.tsx";
import type { LevelChanges, LevelName, TypedLevels } from "./typed-levels.ts";
import "./entry-table.css";

// What the overview's tables of positions and of pending orders have in common.

type Entry = ListedPosition | ListedOrder;

export interface EntryTableProps {
  /** The key of the account whose entries they are. */
  account: string;
  limits: OwnershipLimits | undefined;
  /** Decimals of each symbol's prices. */
  digits: ReadonlyMap<string, number>;
  onChanged(): void;
}

/** The row whose form is open, and what is typed there. */
interface EditedRow<Row> {
  entry: Row;
  focus: LevelName;
  typed: TypedLevels;
  /** That was sent, or may have been. */
  isSent?: boolean;
}
/** A table's, for each account: the form is still open after a look at another screen. */
export type UnsentRow<Row> = Unsent<EditedRow<Row> | undefined>;

/** Where something is typed in rows whose form has made way for another row's: it comes back with theirs. */
const unsentAside = new Unsent<readonly EditedRow<Entry>[]>("levels-aside");

/** What a table tells a row whose levels can be changed in place. */
export interface EditableRow {
  account: string;
  digits: number;
  /** The program may change and close or cancel it. */
  managed: boolean;
  /** The account's terminal is away: nothing can be sent to it. */
  away: boolean;
  /** It isn't in the list any more, and only its form is left. */
  hasLeft: boolean;
  /** The level at which its form is open. */
  focus: LevelName | undefined;
  /** In that form. */
  typed: TypedLevels | undefined;
  /** What is typed was sent, or may have been. */
  isSent: boolean;
  onType(typed: TypedLevels): void;
  onSent(isSent: boolean): void;
  onEdit(entry: Entry, level: LevelName): void;
  onEndEdit(): void;
  onChanged(): void;
}

/**
 * Of a table's rows only one has its form open. Its entry may fill or close while somebody types there: the form stays where
 * it is and tells them.
 */
export function useEditableRows<Row extends Entry>(
  entries: readonly Row[],
  table: EntryTableProps,
  unsent: UnsentRow<Row>,
) {
  const { account, limits, digits, onChanged } = table;
  const away = !useApp().connected;
  const [edited, setEdited] = useUnsent(unsent, () => undefined, account);
  const onEdit = useCallback<EditableRow["onEdit"]>(
    (entry, focus) => {
      const before = unsent.left(account).get();
      if (before && goesBy(entry, before.entry.ticket)) {
        return setEdited(before.focus === focus ? undefined : { ...before, focus });
      }
      const aside = unsentAside.left(account);
      const typed = [...(aside.get() ?? []), ...(before && Object.keys(before.typed).length > 0 ? [before] : [])];
      const again = typed.find((one) => goesBy(entry, one.entry.ticket));
      aside.set(typed.filter((one) => one !== again));
      setEdited({ typed: {}, ...again, entry: entry as Row, focus });
    },
    [setEdited, unsent, account],
  );
  const onType = useCallback(
    (typed: TypedLevels) => setEdited((before) => before && { ...before, typed, isSent: false }),
    [setEdited],
  );
  const onSent = useCallback((isSent: boolean) => setEdited((before) => before && { ...before, isSent }), [setEdited]);
  const onEndEdit = useCallback(() => {
    setEdited(undefined);
    // Its order may have been sent while another screen was shown.
    unsent.forget(account);
  }, [setEdited, unsent, account]);
  const place = useRef(0);
  const isEdited = (entry: Row) => goesBy(entry, edited?.entry.ticket);
  const found = entries.findIndex(isEdited);
  if (found >= 0) place.current = found;
  const left = found < 0 ? edited?.entry : undefined;
  const rowOf = (entry: Row): EditableRow => ({
    ...{ account, onType, onSent, onEdit, onEndEdit, onChanged },
    digits: digits.get(entry.symbol) ?? 2,
    managed: canManage(entry, limits),
    away,
    hasLeft: entry === left,
    focus: isEdited(entry) ? edited?.focus : undefined,
    typed: isEdited(entry) ? edited?.typed : undefined,
    isSent: isEdited(entry) && edited?.isSent === true,
  });
  return { rows: left ? entries.toSpliced(place.current, 0, left) : entries, rowOf };
}

/** For each `LevelCell` of the row. */
export const levelCellProps = (entry: Entry, { digits, managed, focus, onEdit }: EditableRow) => ({
  digits,
  open: focus !== undefined,
  onEdit: managed ? (name: LevelName) => onEdit(entry, name) : undefined,
});

/** Opens the slip for something done to the row, whose form closes when that is through. */
export function useRowSlip({ digits, isSent, onSent, onEndEdit, onChanged }: EditableRow) {
  const openSlip = useSlip();
  const onDone = (executed: boolean) => {
    if (executed) onEndEdit();
    onChanged();
  };
  return (title: string, asked: SlipOrder, before?: LevelChanges) => {
    let mayBeSent = isSent;
    const ofTyped = {
      onSends: () => onSent(true),
      onSpent(unsure: boolean) {
        mayBeSent ||= unsure;
      },
      onClose: () => onSent(mayBeSent),
    };
    // A cancel sends nothing of what is typed.
    openSlip({ title, ...asked, before, digits, onDone, ...(before && ofTyped) });
  };
}

interface EntryRowProps {
  entry: Entry;
  /** What a pending order has become, which has left its list. */
  filled?: ListedPosition;
  row: EditableRow;
  /** Of the whole table. */
  columns: number;
  /** The cells after symbol, side and lot. */
  children: ReactNode;
}

/** A position's or an order's row, and under it the form for its levels while that is open. */
export function EntryRow({ entry, filled, row, columns, children }: EntryRowProps) {
  const { symbol, ticket, type, volume } = entry;
  const about = { ...aiConfirm("position", entriesText([filled ?? entry])), ...aiManages([entry]) };
  return (
    <>
      {!row.hasLeft && (
        // Takes the focus from its close button, which is off while the broker answers.
        <tr tabIndex={-1} data-ticket={ticket} data-open={row.focus !== undefined || undefined} {...about}>
          <th scope="row">
            <b>{symbol}</b>
            <small className="copyable">#{ticket}</small>
          </th>
          <td>
            <SideLabel side={type} />
          </td>
          <td className="num">{lotText(volume)}</td>
          {children}
        </tr>
      )}
      {row.focus && (
        <tr className="entry-table-form" {...about}>
          <td colSpan={columns}>
            <EntryLevels entry={filled ?? entry} hasFilled={filled !== undefined} row={row} focus={row.focus} />
          </td>
        </tr>
      )}
    </>
  );
}

interface EntryLevelsProps extends Pick<EntryRowProps, "entry" | "row"> {
  hasFilled: boolean;
  focus: LevelName;
}

function EntryLevels({ entry, hasFilled, row, focus }: EntryLevelsProps) {
  const preview = useRowSlip(row);
  const removeAutoStop = useAutoStopRemoval();
  const { ticket, price_open, sl, tp } = entry;
  const pending = "time_setup" in entry;
  const onPreview = (changes: LevelChanges, before: LevelChanges) => {
    const args = { account: row.account, ticket, ...changes };
    if (pending) preview(t("Ubah order #{ticket}", { ticket }), { tool: "preview_modify_order", args }, before);
    else preview(t("Ubah SL/TP #{ticket}", { ticket }), { tool: "preview_modify_position", args }, before);
  };
  const levels = { price: pending ? price_open : undefined, sl, tp };
  const limitPrice = pending ? entry.limit_price : undefined;
  const { digits, hasLeft, isSent, onType, onEndEdit } = row;
  const isGone = hasLeft && !hasFilled;
  const away = row.away || isGone;
  // The price of an order that has filled can't be moved any more.
  const { price, ...stops } = row.typed ?? {};
  const typed = pending && price ? { price, ...stops } : stops;
  const isTyped = Object.keys(typed).length > 0;
  const fate = isSent
    ? t("Yang Anda ketik di atas mungkin sudah terkirim.")
    : t("Yang Anda ketik di atas tidak dikirim.");
  return (
    <>
      {hasLeft && <b>{entriesText([entry])}</b>}
      <LevelsForm {...{ levels, digits, limitPrice, focus, away, typed, onType, onPreview }} onClose={onEndEdit} />
      {hasLeft && (
        <p className="warn" role="status">
          {isGone ? goneText(pending) : filledText(isTyped, isSent)} {isGone && isTyped && fate}{" "}
          <Button small onClick={onEndEdit}>
            {t("Batal")}
          </Button>
        </p>
      )}
      {"auto_stop" in entry && (
        <AutoStopNote position={entry} digits={digits} disabled={away} onRemove={() => removeAutoStop(ticket)} />
      )}
    </>
  );
}
