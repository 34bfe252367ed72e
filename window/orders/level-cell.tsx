import type { ReactNode } from "react";
import { t } from "../../shared/i18n/t.ts";
import { formatPrice } from "../base/format.ts";
import type { LevelName } from "./typed-levels.ts";
import "./entry-table.css";

interface LevelCellProps {
  name: LevelName;
  value: number;
  digits: number;
  /** Opens the row's form at this level; none for an entry that may only be looked at. */
  onEdit?: (name: LevelName) => void;
  /** The row's form is open. */
  open?: boolean;
  /** In place of what the level is called. */
  title?: string;
  /** Follows the figure. */
  children?: ReactNode;
}

const NAMES = { price: () => t("Harga"), sl: () => "SL", tp: () => "TP" };

export function LevelCell({ name, value, digits, onEdit, open, title, children }: LevelCellProps) {
  const what = NAMES[name]();
  return (
    <td className="num">
      {onEdit ? (
        <button
          type="button"
          className={value ? "level-cell" : "level-cell muted"}
          title={title ?? (value ? t("Ubah {what}", { what }) : t("Pasang {what}", { what }))}
          aria-expanded={open}
          onClick={() => onEdit(name)}
        >
          {value ? formatPrice(value, digits) : `+ ${what}`}
        </button>
      ) : (
        formatPrice(value, digits)
      )}
      {children}
    </td>
  );
}
