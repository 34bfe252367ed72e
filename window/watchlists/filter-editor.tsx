/*
 * Builds a list's filters by hand and shows those already set. FilterForm keeps the raw choices as
 * text and works out a filter from them on each drawing through the watchFilter schema, so a
 * half-filled form simply has none. WatchFilterEditor holds no filters itself: adding and removing
 * both hand a new list to onChange, and what is drawn next comes back through its props. The
 * tables in filters.ts supply the choices, the limit and the wording of the chips.
 */
import { type FormEvent, useState } from "react";
import { t, tText } from "../../shared/i18n/t.ts";
import { typedNumber } from "../base/numbers.ts";
import { Button } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import {
  isWordField,
  MAX_WATCH_FILTERS,
  WATCH_NUMBER_FIELDS,
  WATCH_OP_SIGNS,
  WATCH_WORD_FIELDS,
  type WatchFilter,
  watchFilter,
  watchFilterText,
} from "./filters.ts";

/**
 * Number fields and word fields in one table, so that a single select offers both. The keys are
 * what a filter stores; the labels are only for show and are translated in Choice.
 */
const FIELD_LABELS = {
  ...WATCH_NUMBER_FIELDS,
  ...Object.fromEntries(Object.entries(WATCH_WORD_FIELDS).map(([field, { label }]) => [field, label])),
};

/**
 * A select over a table: onChange gets the key, while the user sees the translated word.
 */
function Choice(props: { label: string; of: Record<string, string>; value: string; onChange(value: string): void }) {
  return (
    <select aria-label={props.label} value={props.value} onChange={({ target }) => props.onChange(target.value)}>
      {Object.entries(props.of).map(([value, word]) => (
        <option key={value} value={value}>
          {tText(word)}
        </option>
      ))}
    </select>
  );
}

/**
 * With full set, the form stays usable but adds nothing, and the button's title tells the limit.
 */
function FilterForm({ full, onAdd }: { full: boolean; onAdd(filter: WatchFilter): void }) {
  const [field, setField] = useState("rsi");
  const [op, setOp] = useState("lt");
  const [typed, setTyped] = useState("");
  const [chosen, setChosen] = useState("");
  // This decides which of the two kinds of filter the form makes: with words there is a second
  // select, without them a comparison and a typed number.
  const words = isWordField(field) ? WATCH_WORD_FIELDS[field].words : undefined;
  // The chosen word outlives a change of field, so it may not belong to the new one; then the
  // first word counts. After "bullish" for ema_alignment, a switch to regime gives "trending", but
  // "mixed" stays when the switch is to direction, which has it too.
  const word = !words || chosen in words ? chosen : Object.keys(words)[0];
  // A word field is compared by "eq" only, whatever op still holds from a number field. When the
  // schema refuses the input, as it does NaN for a number, data is undefined and the button is
  // disabled.
  const { data: filter } = watchFilter.safeParse(
    words ? { field, op: "eq", value: word } : { field, op, value: typedNumber(typed) },
  );

  function submit(event: FormEvent): void {
    event.preventDefault();
    // The same condition as on the button, repeated so that no submit passes the limit or hands on
    // a missing filter.
    if (!filter || full) return;
    onAdd(filter);
    // Only the number is cleared. Field, comparison and word stay for the next filter.
    setTyped("");
  }

  return (
    <form className="watchlist-line" onSubmit={submit}>
      <Choice label={t("Yang disaring")} of={FIELD_LABELS} value={field} onChange={setField} />
      {words ? (
        <Choice label={t("Nilai")} of={words} value={word} onChange={setChosen} />
      ) : (
        <>
          <Choice label={t("Perbandingan")} of={WATCH_OP_SIGNS} value={op} onChange={setOp} />
          <input
            inputMode="decimal"
            placeholder="50"
            aria-label={t("Nilai")}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
        </>
      )}
      <Button
        type="submit"
        disabled={!filter || full}
        title={full ? t("Paling banyak {n} saringan.", { n: MAX_WATCH_FILTERS }) : undefined}
      >
        {t("Tambah")}
      </Button>
    </form>
  );
}

interface WatchFilterEditorProps {
  filters: WatchFilter[];
  /** With the form for another one. */
  open: boolean;
  /**
   * Gets the whole new list, not the change. The list in the props is left as it was.
   */
  onChange(filters: WatchFilter[]): void;
  /** How many symbols they leave. */
  result: string;
}

/**
 * Chips are drawn even when the form is closed. A chip removes its filter by position, so of two
 * equal filters just the clicked one goes; the names must therefore keep the order of the filters.
 */
export function WatchFilterEditor({ filters, open, onChange, result }: WatchFilterEditorProps) {
  return (
    <div className="watchlist-filters">
      {filters.length > 0 && (
        <div className="watchlist-chips">
          {filters.map(watchFilterText).map((name, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same filter may stand twice
            <span key={i} className="watchlist-chip">
              {name}
              <button
                type="button"
                className="watchlist-mini"
                aria-label={t("Hapus saringan {name}", { name })}
                onClick={() => onChange(filters.toSpliced(i, 1))}
              >
                <Icon name="t-no" size={13} />
              </button>
            </span>
          ))}
          <span className="watchlist-hint" role="status">
            {result}
          </span>
        </div>
      )}
      {open && <FilterForm full={filters.length >= MAX_WATCH_FILTERS} onAdd={(one) => onChange([...filters, one])} />}
      {filters.length === 0 && (
        <p className="watchlist-hint">{t("Hanya simbol yang memenuhi semua saringan yang tampil.")}</p>
      )}
    </div>
  );
}
