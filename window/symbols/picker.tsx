/*
 * Lets the user choose a symbol, through a button that opens a search panel and, if wanted,
 * through chips beside it. The picker owns what outlives the panel: the stars, the recent symbols
 * and the timers that read Market Watch again. The panel owns the search text, joins the watched
 * symbols with those found at the broker, and reports a choice upwards. A choice goes to the
 * caller first, is then noted as recent, and closes the panel.
 */
import { type ReactNode, useEffect, useRef, useState } from "react";
import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import { listOf } from "../base/state/schemas.ts";
import { stored } from "../base/state/stored.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Popover } from "../base/widgets/popover.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { toggled } from "../base/widgets/toggled.ts";
import { addToActiveWatchlist, type WatchlistNote } from "./active-watchlist.ts";
import { grouped, matching, meantFirst, otherSymbols, queryOf, quickRows, type SymbolRow, withRecent } from "./rows.ts";
import { FAR_SEARCH_MIN, type SymbolList, useBrokerSearch, useSymbolList } from "./use-symbols.ts";
import "./picker.css";

export const recentSymbols = stored("zuv.sym.recent", listOf(z.string()));
export const starredSymbols = stored("zuv.sym.stars", listOf(z.string(), ["XAUUSD", "BTCUSD"]));
/** When Market Watch is read again: a symbol just chosen from the broker's list appears there within moments. */
const REREAD_MS = [1500, 5000];

/**
 * The picker doesn't hold the chosen symbol itself: `value` comes from the caller, who has to pass
 * the new one after `onChange`.
 */
interface SymbolPickerProps {
  /** The chosen symbol's base name. */
  value: string;
  /** The broker's name of it, once that is known. */
  brokerSymbol?: string;
  onChange(symbol: string): void;
  label?: string;
  /** Shows starred and recent symbols as chips beside the button. */
  quickButtons?: boolean;
  /** Offers to add each symbol to the watchlist. */
  watchlist?: boolean;
}

export function SymbolPicker(props: SymbolPickerProps) {
  const { value, brokerSymbol, onChange, label = t("Simbol"), quickButtons = true, watchlist = false } = props;
  const list = useSymbolList();
  const [open, setOpen] = useState(false);
  const stars = starredSymbols.use();
  const recent = recentSymbols.use();
  // These timers live here and not in the panel, because a choice closes the panel before they
  // fire. A ref is enough, as nothing drawn depends on them.
  const rereads = useRef<ReturnType<typeof setTimeout>[]>([]);
  // On unmount, clears the timers that are still waiting, so the list isn't read again for a
  // picker that is gone.
  useEffect(() => () => rereads.current.forEach(clearTimeout), []);

  // Shown in one of two places: as chips beside the button, or, with `quickButtons` off, as the
  // first section of the panel.
  const quick = quickRows(list.rows, stars, recent);
  // `isNew` marks a symbol taken from the broker's other symbols, which Market Watch may not list
  // yet. For such a choice the list is read again after 1.5 and after 5 seconds; for a watched
  // symbol or a chip no timer is set.
  const choose = (symbol: string, isNew = false) => {
    onChange(symbol);
    recentSymbols.set(withRecent(recent, symbol));
    setOpen(false);
    if (isNew) rereads.current = REREAD_MS.map((ms) => setTimeout(list.refreshList, ms));
  };
  // Undefined while the list doesn't have the symbol, for instance before its rows have arrived.
  const about = list.rows.find(({ base }) => base === value)?.description;
  // Either `false` or the text of the tag. The button's accessible name drops `false` and a
  // missing description through `filter(Boolean)`, so an allowed symbol without a description is
  // read as the label and the value alone.
  const tag = !list.isAllowed(value, brokerSymbol) && t("belum diizinkan");
  return (
    <div className="symbol-picker">
      <div className="symbol-picker-place">
        <Button
          aria-label={[`${label}: ${value}`, about, tag].filter(Boolean).join(", ")}
          aria-haspopup="dialog"
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        >
          <b>{value}</b> <span className="symbol-picker-about">{about}</span> {tag && <Tag>{tag}</Tag>}
          <Icon name="caret" size={14} />
        </Button>
        {open && (
          <Popover label={t("Pilih simbol")} className="sympick-pop" onClose={() => setOpen(false)}>
            <Panel
              list={list}
              quick={quick}
              quickFirst={!quickButtons}
              stars={stars}
              onStar={(symbol) => starredSymbols.set(toggled(stars, symbol))}
              watchlist={watchlist}
              onChoose={choose}
            />
          </Popover>
        )}
      </div>
      {quickButtons && quick.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form's fields
        <div role="group" aria-label={t("Simbol cepat")} className="symbol-picker-quick" {...SINGLE_PRESS}>
          {quick.map(({ base }) => (
            <Button key={base} kind="quiet" small aria-pressed={base === value} onClick={() => choose(base)}>
              {base}
            </Button>
          ))}
        </div>
      )}
    </div>
  );
}

interface PanelProps {
  list: SymbolList;
  quick: SymbolRow[];
  /** Shows these first while nothing is searched. */
  quickFirst: boolean;
  stars: string[];
  onStar(symbol: string): void;
  watchlist: boolean;
  /**
   * `isNew` is passed as true for a symbol from outside the watched rows, and makes the picker
   * read the list again.
   */
  onChoose(symbol: string, isNew?: boolean): void;
}

/**
 * Mounted while the popover is open, so the search text and the watchlist note start empty at each
 * opening.
 */
function Panel({ list, quick, quickFirst, stars, onStar, watchlist, onChoose }: PanelProps) {
  const [text, setText] = useState("");
  const [note, setNote] = useState<WatchlistNote>();

  const query = queryOf(text);
  const found = useBrokerSearch(text, list.suffix);
  // True from the moment the query is long enough for the broker search until there is a result.
  // An empty result is an array and so counts as found, which lets the ending tell "still
  // searching" from "nothing there".
  const searching = query.length >= FAR_SEARCH_MIN && !found;
  const watched = matching(list.rows, query);
  // Gets the watched rows as well, since a symbol that Market Watch has belongs in the upper
  // groups and not among the others.
  const others = otherSymbols(found ?? [], list.rows);
  // The symbol that Enter chooses, also marked in the list by `data-by-enter`. Watched matches go
  // before the broker's others, and an empty query gives undefined, so that Enter in an untouched
  // field chooses nothing.
  const byEnter = query ? (meantFirst(watched, query, quick, list.isAllowed)[0] ?? others.rows[0])?.base : undefined;

  // Draws a symbol in the quick section and in the groups. Star, option and watchlist are buttons
  // side by side, because HTML allows no button inside another. Symbols from the broker's others
  // have a simpler row of their own, without star or watchlist button.
  const row = ({ base, symbol, description }: SymbolRow) => (
    <li key={base} data-by-enter={base === byEnter || undefined}>
      <button
        type="button"
        className="symbol-picker-star"
        aria-label={t("Bintangi {symbol}", { symbol: base })}
        aria-pressed={stars.includes(base)}
        onClick={() => onStar(base)}
      >
        {stars.includes(base) ? "★" : "☆"}
      </button>
      <SymbolOption base={base} description={description} onChoose={() => onChoose(base)}>
        {!list.isAllowed(base, symbol) && <Tag>{t("belum diizinkan")}</Tag>}
      </SymbolOption>
      {watchlist && (
        <Button
          kind="quiet"
          small
          title={t("Tambah ke watchlist")}
          aria-label={t("Tambah {symbol} ke watchlist", { symbol: base })}
          onClick={async () => setNote(await addToActiveWatchlist(base, list.suffix))}
          {...aiConfirm("watchlist")}
        >
          + WL
        </Button>
      )}
    </li>
  );

  return (
    <>
      {note && (
        <p role="status" className={note.failed ? "loss" : "muted"}>
          {note.text}
        </p>
      )}
      <input
        data-autofocus
        type="search"
        placeholder={t("Cari simbol, mis. EUR, gold, BTC")}
        aria-label={t("Cari simbol")}
        autoComplete="off"
        spellCheck={false}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== "Enter") return;
          // Keeps Enter from submitting a form around the picker, also when there is nothing to
          // choose.
          event.preventDefault();
          // With no watched match, the hit is taken to come from the broker's others, so Enter
          // starts the same rereads as a click there.
          if (byEnter) onChoose(byEnter, watched.length === 0);
        }}
      />
      <div className="symbol-picker-list">
        {quickFirst && !query && quick.length > 0 && (
          <Section title={t("Berbintang dan terakhir")}>{quick.map(row)}</Section>
        )}
        {grouped(watched).map(([group, rows]) => (
          <Section key={group} title={group}>
            {rows.map(row)}
          </Section>
        ))}
        {others.rows.length > 0 && (
          <Section title={t("Simbol lain di broker")} hint={t("Dipilih = ditambahkan ke Market Watch MT5")}>
            {others.rows.map(({ base, symbol, description, tradable }) => (
              <li key={base} data-by-enter={base === byEnter || undefined}>
                <span className="symbol-picker-star" aria-hidden="true">
                  +
                </span>
                <SymbolOption base={base} description={description} onChoose={() => onChoose(base, true)}>
                  {!tradable && <Tag>{t("tidak bisa ditradingkan")}</Tag>}
                  {tradable && !list.isAllowed(base, symbol) && <Tag>{t("belum diizinkan")}</Tag>}
                </SymbolOption>
              </li>
            ))}
          </Section>
        )}
        <Ending query={query} searching={searching} watched={watched.length} others={others} />
      </div>
    </>
  );
}

interface EndingProps {
  query: string;
  searching: boolean;
  watched: number;
  others: ReturnType<typeof otherSymbols>;
}

/** What the list can't show, and what would help. */
function Ending({ query, searching, watched, others }: EndingProps) {
  // The order of the cases matters. Left-out results are mentioned even though rows are shown;
  // then any rows of the broker's speak for themselves; a running search is mentioned even below
  // watched matches. What remains is an empty list, where a query shorter than `FAR_SEARCH_MIN`
  // gets the advice to type more and a longer one is told that nothing matches.
  const text = () => {
    if (others.more) return t("Masih ada lagi. Ketik lebih spesifik untuk menyaring.");
    if (others.rows.length > 0) return undefined;
    if (searching) return t("Mencari di semua simbol broker…");
    if (watched > 0) return undefined;
    return query.length < FAR_SEARCH_MIN
      ? t("Tidak ada di Market Watch. Ketik minimal 2 huruf untuk mencari di semua simbol broker.")
      : t("Tidak ada simbol yang cocok di broker ini.");
  };
  // Stays in place without text too, since screen readers announce changes in a status region more
  // reliably when it was there before.
  return (
    <p role="status" className="symbol-picker-ending">
      {text()}
    </p>
  );
}

function Section({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  return (
    <section>
      <h4>{title}</h4>
      {hint && <p className="symbol-picker-hint">{hint}</p>}
      <ul>{children}</ul>
    </section>
  );
}

interface OptionProps {
  base: string;
  description: string;
  onChoose(): void;
  children?: ReactNode;
}

/**
 * With `type="button"`, a click doesn't submit a form around it. The children come after the
 * description and hold the tags in this panel.
 */
export function SymbolOption({ base, description, onChoose, children }: OptionProps) {
  return (
    <button type="button" className="symbol-picker-option" onClick={onChoose}>
      <b>{base}</b>
      <span className="symbol-picker-about">{description}</span>
      {children}
    </button>
  );
}

const Tag = ({ children }: { children: ReactNode }) => <span className="symbol-picker-tag">{children}</span>;
