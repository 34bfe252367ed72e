/*
 * Offers symbols to add to a list while the user types. Each render works out the offers anew from
 * the text, the Market Watch rows and the broker's search result, so the text is the only state. A
 * symbol is added by its own button or, for the first one that can be added, by Enter; both go out
 * through `onAdd`. The parent then passes new `has` and `room`, which mark the symbol as held and
 * update the count.
 */
import { type FormEvent, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_WATCHLIST_SYMBOLS as max } from "../../shared/watchlists.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { useBorrowedFocus } from "../base/widgets/focus.ts";
import { Icon } from "../base/widgets/icons.tsx";
import { useLayer } from "../base/widgets/layers.ts";
import { additions, queryOf, type SymbolRow } from "../symbols/rows.ts";
import { FAR_SEARCH_MIN, useBrokerSearch } from "../symbols/use-symbols.ts";

interface WatchSymbolSearchProps {
  /** Market Watch. */
  rows: readonly SymbolRow[];
  suffix: string;
  /** The base names that the list holds. */
  has: ReadonlySet<string>;
  /**
   * How many symbols still fit. At 0 or less both ways of adding are shut. The hint counts back
   * from it: with a maximum of 30 and 4 left it says 26.
   */
  room: number;
  onAdd(base: string): void;
  onClose(): void;
}

/** Finds symbols for a list, in Market Watch and among all the broker's. */
export function WatchSymbolSearch({ rows, suffix, has, room, onAdd, onClose }: WatchSymbolSearchProps) {
  const box = useRef<HTMLFormElement>(null);
  const field = useRef<HTMLInputElement>(null);
  useLayer("beside", box, onClose);
  useBorrowedFocus(box, "input");
  const [text, setText] = useState("");
  const query = queryOf(text);
  const found = useBrokerSearch(text, suffix);
  // While the broker's search has no result yet, the Market Watch rows are offered alone. The list
  // further down tells "searching" from "nothing found" by `found` still being undefined.
  const offered = additions(rows, found ?? [], query, has);

  function addFirst(event: FormEvent): void {
    // Otherwise the browser would submit the form and load a page.
    event.preventDefault();
    // The offers can include symbols the list already holds, shown with a hint in place of a
    // button, so Enter skips them.
    const first = offered.find(({ base }) => !has.has(base));
    // Enter doesn't pass through the disabled buttons, so the room is checked here as well.
    if (!first || room <= 0) return;
    onAdd(first.base);
    // Enter empties the field for the next search. The button leaves the text, so that more finds
    // of the same search can be added.
    setText("");
  }

  function add(base: string): void {
    onAdd(base);
    // The pressed button disappears, so the field takes the focus.
    field.current?.focus();
  }

  return (
    <form ref={box} className="watchlist-box" onSubmit={addFirst} {...aiConfirm("watchlist")}>
      <div className="watchlist-line">
        <input
          ref={field}
          placeholder={t("Cari simbol, mis. EUR, gold, BTC")}
          aria-label={t("Cari simbol untuk ditambahkan")}
          spellCheck={false}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <Button onClick={onClose}>{t("Selesai")}</Button>
      </div>
      <ul className="watchlist-offers">
        {offered.map(({ base, description }) => (
          <li key={base}>
            <b>{base}</b> <span className="muted">{description}</span>{" "}
            {has.has(base) ? (
              <span className="watchlist-hint">{t("sudah ada")}</span>
            ) : (
              <Button
                kind="quiet"
                small
                aria-label={t("Tambah {symbol}", { symbol: base })}
                disabled={room <= 0}
                onClick={() => add(base)}
              >
                <Icon name="plus" size={13} />
                {t("Tambah")}
              </Button>
            )}
          </li>
        ))}
        {offered.length === 0 && (
          <li className="muted">
            {query.length >= FAR_SEARCH_MIN && !found ? t("Mencari…") : t("Tidak ada simbol yang cocok.")}
          </li>
        )}
      </ul>
      <p className="watchlist-hint">
        {room > 0
          ? t("{n} dari {max} simbol di watchlist ini. Enter menambahkan yang teratas.", { n: max - room, max })
          : t("Watchlist ini sudah penuh ({max} simbol).", { max })}
      </p>
    </form>
  );
}
