import { memo, useCallback, useState } from "react";
import { orNaN } from "../../core/analysis/round.ts";
import { t } from "../../shared/i18n/t.ts";
import { SignedValue } from "../account/figures.tsx";
import { BoltIcon } from "../closing/bolt-icon.tsx";
import { CloseOneDialog } from "../closing/close-dialog.tsx";
import { closeWithReceipt } from "../closing/close-one.ts";
import { countRender } from "../count-render.ts";
import { formatPrice } from "../format.ts";
import { useSlip } from "../slip/open-slip.ts";
import { aiConfirm } from "../widgets/ai-marks.ts";
import { Button } from "../widgets/button.tsx";
import { EntryCells } from "./entry-cells.tsx";
import { LevelCell } from "./level-cell.tsx";
import { LevelsForm } from "./levels-form.tsx";
import { canManage, type ListedPosition, type OwnershipLimits } from "./position-rules.ts";
import { useInstantClose } from "./quick-settings.ts";
import type { LevelName } from "./typed-levels.ts";
import { type EditableRow, useEditedRow } from "./use-edited-row.ts";
import "./entry-table.css";

interface PositionsTableProps {
  /** The key of the account whose positions they are. */
  account: string;
  positions: readonly ListedPosition[];
  limits: OwnershipLimits | undefined;
  /** Decimals of each symbol's prices. */
  digits: ReadonlyMap<string, number>;
  onChanged(): void;
}

export function PositionsTable({ account, positions, limits, digits, onChanged }: PositionsTableProps) {
  const instant = useInstantClose();
  const { edited, edit, endEdit } = useEditedRow();
  const [asked, setAsked] = useState<number>();
  const digitsOf = (symbol = "") => digits.get(symbol) ?? 2;
  const endAsking = useCallback(() => {
    setAsked(undefined);
    onChanged();
  }, [onChanged]);
  return (
    <>
      <table className="entry-table" {...aiConfirm("position")}>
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
          {positions.map((position) => (
            <PositionRow
              key={position.ticket}
              account={account}
              position={position}
              digits={digitsOf(position.symbol)}
              managed={canManage(position, limits)}
              instant={instant}
              focus={edited?.ticket === position.ticket ? edited.focus : undefined}
              onEdit={edit}
              onEndEdit={endEdit}
              onAsk={setAsked}
              onChanged={onChanged}
            />
          ))}
        </tbody>
      </table>
      {asked !== undefined && (
        <CloseOneDialog
          ticket={asked}
          list={positions}
          digits={digitsOf(positions.find(({ ticket }) => ticket === asked)?.symbol)}
          onClose={endAsking}
        />
      )}
    </>
  );
}

interface PositionRowProps extends EditableRow {
  position: ListedPosition;
  instant: boolean;
  onAsk(ticket: number): void;
}

/** Draws again only when something of its own has changed: of hundreds of positions few do at a time. */
const PositionRow = memo(function PositionRow(props: PositionRowProps) {
  const { account, position, digits, managed, instant, focus, onEdit, onEndEdit, onAsk, onChanged } = props;
  const { ticket, price_open, price_current, sl, tp, profit, swap } = position;
  countRender("row");
  const open = focus !== undefined;
  const level = { digits, open, onEdit: managed ? (name: LevelName) => onEdit(ticket, name) : undefined };
  return (
    <>
      <tr data-ticket={ticket} data-open={open || undefined}>
        <EntryCells entry={position} />
        <td className="num">{formatPrice(price_open, digits)}</td>
        <td className="num">{formatPrice(price_current, digits)}</td>
        <LevelCell name="sl" value={sl} {...level} />
        <LevelCell name="tp" value={tp} {...level} />
        <td className="num">
          <SignedValue value={orNaN(profit) + orNaN(swap)} />
        </td>
        <td className="num">
          {managed && instant && (
            <InstantClose account={account} position={position} digits={digits} onChanged={onChanged} />
          )}
          {managed && !instant && (
            <Button small onClick={() => onAsk(ticket)}>
              {t("Tutup")}
            </Button>
          )}
        </td>
      </tr>
      {open && (
        <tr className="entry-table-form">
          <td colSpan={9}>
            <PositionLevels
              account={account}
              position={position}
              digits={digits}
              focus={focus}
              onEndEdit={onEndEdit}
              onChanged={onChanged}
            />
          </td>
        </tr>
      )}
    </>
  );
});

function InstantClose({
  account,
  position,
  digits,
  onChanged,
}: Pick<PositionRowProps, "account" | "position" | "digits" | "onChanged">) {
  const [closing, setClosing] = useState(false);
  const close = async () => {
    setClosing(true);
    // A closed position stays in the list until it is read again, and must not be closed a second time.
    const closed = await closeWithReceipt(position, ({ symbol }) => ({ name: symbol, digits }), account);
    if (!closed) setClosing(false);
    onChanged();
  };
  return (
    <Button
      small
      disabled={closing}
      aria-label={t("Tutup langsung")}
      title={t("Tutup langsung")}
      onClick={() => void close()}
    >
      <BoltIcon />
      {t("Tutup")}
    </Button>
  );
}

type PositionLevelsProps = Pick<PositionRowProps, "account" | "position" | "digits" | "onEndEdit" | "onChanged"> & {
  focus: LevelName;
};

function PositionLevels({ account, position, digits, focus, onEndEdit, onChanged }: PositionLevelsProps) {
  const openSlip = useSlip();
  const { ticket, sl, tp } = position;
  return (
    <LevelsForm
      levels={{ sl, tp }}
      digits={digits}
      focus={focus}
      onClose={onEndEdit}
      onPreview={(changes) =>
        openSlip({
          title: t("Ubah SL/TP #{ticket}", { ticket }),
          tool: "preview_modify_position",
          args: { account, ticket, ...changes },
          digits,
          onDone: () => {
            onEndEdit();
            onChanged();
          },
        })
      }
    />
  );
}
