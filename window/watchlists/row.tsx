/*
 * Draws one symbol's table row: a name cell with star and position mark, the value cells, and at
 * the edges a grip and a remove button where those are offered. It keeps no state of its own; what
 * it shows comes in as props, and what the user does goes out through `actions`, `reorder` or
 * `onMenu`. Clicks on the buttons bubble up to the row, whose handler decides whether they open
 * the symbol. The edge cells hang on `reorder` and `actions.onRemove`, and the table head has to
 * use matching conditions or the columns shift.
 */
import type { MouseEvent } from "react";
import { t } from "../../shared/i18n/t.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import type { Point } from "../base/widgets/floating.tsx";
import { Icon, LineIcon } from "../base/widgets/icons.tsx";
import type { WatchRow } from "./order.ts";
import type { Reorder } from "./use-reorder.ts";
import { Values } from "./values.tsx";

const GRIP = "M6 9.5h12M6 14.5h12";

/**
 * Most of these take the base name; `onRemove` takes the symbol as the list holds it, so the two
 * must not be swapped.
 */
export interface RowActions {
  onOpen(base: string): void;
  onSecond?(base: string): void;
  onAlert?(base: string): void;
  onFavourite(base: string): void;
  /** Market Watch has none. */
  onRemove?(symbol: string): void;
}

interface RowProps {
  row: WatchRow;
  description: string | undefined;
  current: boolean;
  hasPosition: boolean;
  scanOver: boolean;
  /** The list's last symbol. */
  alone: boolean;
  /** None while a sort or a filter decides the order. */
  reorder: Reorder | undefined;
  actions: RowActions;
  onMenu(at: Point): void;
}

/**
 * Takes the base name under the name `symbol`, so the labels show the same text as the row. The
 * `watchlist-mini` class keeps a press on the star from opening the symbol as well.
 */
function Star({ row: { base: symbol, favourite }, onClick }: { row: WatchRow; onClick(): void }) {
  return (
    <button
      type="button"
      className="watchlist-mini watchlist-star"
      aria-pressed={favourite}
      aria-label={
        favourite
          ? t("Lepas {symbol} dari favorit", { symbol })
          : t("Jadikan {symbol} favorit (selalu di atas)", { symbol })
      }
      title={favourite ? t("Favorit: selalu di atas. Klik untuk melepas.") : t("Jadikan favorit: selalu di atas")}
      onClick={onClick}
    >
      <Icon name="star" size={13} />
    </button>
  );
}

export function Row({ row, description, current, hasPosition, scanOver, alone, reorder, actions, onMenu }: RowProps) {
  const { symbol, base } = row;

  // The symbol button has no handler of its own: its click, by mouse or keyboard, bubbles to here
  // and opens the row. `closest` is needed because the target may be the drawing inside a button
  // and not the button itself.
  function onClick({ target }: MouseEvent): void {
    if (!(target instanceof Element && target.closest(".watchlist-mini"))) actions.onOpen(base);
  }

  function onContextMenu(event: MouseEvent): void {
    // Without this the browser's own context menu would open too.
    event.preventDefault();
    onMenu({ x: event.clientX, y: event.clientY });
  }

  // The spread comes last, so a handler from `rowProps` would replace one of the same name set
  // before it. With no `reorder` it adds nothing.
  return (
    <tr data-symbol={symbol} onClick={onClick} onContextMenu={onContextMenu} {...reorder?.rowProps(row)}>
      {reorder && (
        <td className="watchlist-edge">
          <button
            type="button"
            className="watchlist-mini watchlist-grip"
            aria-label={t("Pindahkan {symbol}: Alt + panah atas atau bawah", { symbol: base })}
            title={t("Seret untuk mengurutkan (atau Alt + panah)")}
            onKeyDown={(event) => reorder.onGripKey(event, row)}
          >
            <LineIcon path={GRIP} size={12} />
          </button>
        </td>
      )}
      <td className="watchlist-name">
        <div>
          <Star row={row} onClick={() => actions.onFavourite(base)} />
          <button type="button" className="watchlist-symbol" title={description} aria-current={current || undefined}>
            {base}
          </button>
          {hasPosition && (
            <i
              className="watchlist-held"
              role="img"
              aria-label={t("Ada posisi terbuka")}
              title={t("Ada posisi terbuka")}
            />
          )}
        </div>
      </td>
      <Values row={row} scanOver={scanOver} />
      {actions.onRemove && (
        <td className="watchlist-edge">
          <button
            type="button"
            className="watchlist-mini watchlist-remove"
            aria-label={t("Hapus {symbol} dari watchlist", { symbol: base })}
            title={
              alone
                ? t("Watchlist perlu minimal satu simbol; hapus watchlist-nya lewat menu.")
                : t("Hapus dari watchlist")
            }
            disabled={alone}
            onClick={() => actions.onRemove?.(symbol)}
            {...aiConfirm("watchlist")}
          >
            <Icon name="t-no" size={13} />
          </button>
        </td>
      )}
    </tr>
  );
}
