import { t } from "../../shared/i18n/t.ts";
import { formatPrice } from "../format.ts";
import type { LevelName } from "./typed-levels.ts";

interface LevelCellProps {
  name: LevelName;
  value: number;
  digits: number;
  /** Opens the row's form at this level; none for an entry that may only be looked at. */
  onEdit?: (name: LevelName) => void;
  /** The row's form is open. */
  open: boolean;
}

const NAMES = { price: () => t("Harga"), sl: () => "SL", tp: () => "TP" };

export function LevelCell({ name, value, digits, onEdit, open }: LevelCellProps) {
  const what = NAMES[name]();
  return (
    <td className="num">
      {onEdit ? (
        <button
          type="button"
          className={value ? "level-cell" : "level-cell muted"}
          title={value ? t("Ubah {what}", { what }) : t("Pasang {what}", { what })}
          aria-expanded={open}
          onClick={() => onEdit(name)}
        >
          {value ? formatPrice(value, digits) : `+ ${what}`}
        </button>
      ) : (
        formatPrice(value, digits)
      )}
    </td>
  );
}
