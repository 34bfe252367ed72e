/*
 * Shows a chart's symbol and timeframe as two buttons, each opening a popover with a list to
 * choose from. Both go through the same button and popover, which is told what list to draw
 * inside. A choice closes the popover and then goes up as a change that holds just the symbol or
 * just the timeframe. Nothing of the slot is stored here: the buttons show the new choice once the
 * parent passes in a changed slot.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { starredTimeframes } from "../../base/chart/timeframe-picker/lists.ts";
import { parseTimeframeList } from "../../base/chart/timeframes.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import { recentSymbols, SymbolOption, starredSymbols } from "../../symbols/picker.tsx";
import { matching, meantFirst, queryOf, quickRows } from "../../symbols/rows.ts";
import { useSymbolList } from "../../symbols/use-symbols.ts";
import { type Slot, slotTimeframe } from "./arrangement.ts";

const SLOT_TIMEFRAMES = ["M1", "M5", "M15", "M30", "H1", "H4", "D1", "W1", "MN1"];

/**
 * What a list needs to work in either popover: the current value to mark, and a way to report
 * another. For symbols the value is compared with a row's base name, for timeframes with a
 * timeframe's id.
 */
interface PickerProps {
  value: string;
  onPick(value: string): void;
}

/** The symbol and the timeframe in a frame's head. */
export function SlotPickers({ slot, onSlot }: { slot: Slot; onSlot(change: Partial<Slot>): void }) {
  const { symbol } = slot;
  const { id, label } = slotTimeframe(slot.tf);
  return (
    <>
      <HeadPicker
        text={<b>{symbol}</b>}
        name={t("Simbol chart ini: {symbol}", { symbol })}
        title={t("Ganti simbol chart ini")}
        popup={{ label: t("Pilih simbol"), className: "slot-symbols", List: ChartSymbolPicker }}
        value={symbol}
        onPick={(symbol) => onSlot({ symbol })}
      />
      <HeadPicker
        text={label}
        name={t("Timeframe chart ini: {tf}", { tf: label })}
        title={t("Ganti timeframe chart ini")}
        popup={{ label: t("Pilih timeframe"), className: "slot-timeframes", List: TimeframeChips }}
        value={id}
        onPick={(tf) => onSlot({ tf })}
      />
    </>
  );
}

interface HeadPickerProps extends PickerProps {
  text: ReactNode;
  name: string;
  title: string;
  /**
   * List is a component, not a finished element, so that it can be given a pick that also closes
   * the popover.
   */
  popup: { label: string; className: string; List(props: PickerProps): ReactNode };
}

/**
 * List is mounted only while the popover is open, so its own state, such as a typed search, starts
 * afresh at each opening.
 */
function HeadPicker({ text, name, title, popup: { List, ...popup }, value, onPick }: HeadPickerProps) {
  const [open, setOpen] = useState(false);
  const pick = (picked: string) => {
    setOpen(false);
    onPick(picked);
  };
  return (
    <div className="mk-frame-pick">
      <Button
        kind="quiet"
        small
        title={title}
        aria-label={name}
        aria-haspopup="dialog"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {text}
      </Button>
      {open && (
        <Popover {...popup} onClose={() => setOpen(false)}>
          <List value={value} onPick={pick} />
        </Popover>
      )}
    </div>
  );
}

function TimeframeChips({ value, onPick }: PickerProps) {
  // The current value is added so that a timeframe outside the starred and fixed ones can still be
  // shown as pressed and take the focus. It may repeat one of those, and the ids serve as React
  // keys, so this counts on parseTimeframeList to give each id once.
  return parseTimeframeList([...starredTimeframes.use(), ...SLOT_TIMEFRAMES, value]).map(({ id, label }) => (
    <Button
      key={id}
      kind="quiet"
      aria-pressed={id === value}
      data-autofocus={id === value || undefined}
      onClick={() => onPick(id)}
    >
      {label}
    </Button>
  ));
}

/** Market Watch, starred and recent symbols first. */
function ChartSymbolPicker({ value, onPick }: PickerProps) {
  const { rows, isAllowed } = useSymbolList();
  const [text, setText] = useState("");
  const query = queryOf(text);
  const quick = quickRows(rows, starredSymbols.use(), recentSymbols.use());
  // The order matters beyond looks, as Enter takes the first row. Without a query the quick rows
  // lead and the Set drops their second appearance: quick B with rows A, B, C gives B, A, C. It
  // compares objects, not names, so both lists must hold the same row objects.
  const listed = query ? meantFirst(matching(rows, query), query, quick, isAllowed) : [...new Set([...quick, ...rows])];
  return (
    <>
      <input
        data-autofocus
        type="search"
        aria-label={t("Cari simbol")}
        placeholder={t("Cari simbol")}
        spellCheck={false}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={(event) => {
          // With nothing listed there is no first row to read, so Enter is left alone.
          if (event.key !== "Enter" || listed.length === 0) return;
          event.preventDefault();
          onPick(listed[0].base);
        }}
      />
      <ul className="symbol-picker-list">
        {listed.map(({ base, description }, i) => (
          <li key={base} aria-current={base === value} data-by-enter={i === 0 || undefined}>
            <SymbolOption base={base} description={description} onChoose={() => onPick(base)} />
          </li>
        ))}
      </ul>
      {listed.length === 0 && (
        <p role="status" className="muted">
          {rows.length === 0 ? t("Memuat simbol…") : t("Tidak ada simbol yang cocok.")}
        </p>
      )}
    </>
  );
}
