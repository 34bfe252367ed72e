/*
 * Renders the symbols that a watch covers, as removable chips with a search box, beside its
 * timeframe. The typed text and whether it is a known symbol both live in the form. A pick adds a
 * chip at once, while a comma or leaving the box adds one only if the text is known. The box goes
 * away when MAX_WATCH_SYMBOLS is reached.
 */
import { useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { MAX_WATCH_SYMBOLS, WATCH_TIMEFRAMES } from "../../../shared/watch.ts";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { SymbolCombobox } from "../../symbols/combobox.tsx";
import { type FormProps, withSymbol } from "./form.ts";
import { Group, RemovableChip } from "./group.tsx";

/** A new chip moves what lies below it, so it waits until the click that left the field has landed. */
const AFTER_CLICK_MS = 160;

export function SymbolFields({ form, change }: FormProps) {
  const { symbols } = form;
  // The blur timer runs after later renders, so it must read the form through this ref. With the
  // form it closed over, a symbol picked within those 160 ms would be lost when the older list was
  // written back.
  const latest = useRef(form);
  latest.current = form;
  const add = (symbol: string) => change({ symbols: withSymbol(latest.current.symbols, symbol), typedSymbol: "" });
  // Unknown text stays in the box. On a comma this checks the text before it, since the new text
  // is never stored.
  const addTyped = () => latest.current.symbolKnown && add(latest.current.typedSymbol);
  return (
    <div className="watch-pair">
      <Group label={t("Simbol (paling banyak 10)")}>
        <div className="watch-chips watch-symbols">
          {symbols.map((symbol) => (
            <RemovableChip
              key={symbol}
              text={symbol}
              label={t("Hapus {symbol}", { symbol })}
              onRemove={() => change({ symbols: symbols.filter((other) => other !== symbol) })}
            />
          ))}
          {symbols.length < MAX_WATCH_SYMBOLS && (
            <SymbolCombobox
              value={form.typedSymbol}
              placeholder={t(symbols.length > 0 ? "+ Tambah" : "Cari simbol")}
              inputProps={{ "aria-label": t("Tambah simbol") }}
              onChange={(text) => (text.includes(",") ? addTyped() : change({ typedSymbol: text }))}
              onPick={add}
              onKnown={(symbolKnown) => change({ symbolKnown })}
              onBlur={() => setTimeout(addTyped, AFTER_CLICK_MS)}
            />
          )}
        </div>
      </Group>
      <Group label={t("Timeframe")}>
        <SegmentedChoice
          label={t("Timeframe")}
          value={form.timeframe}
          options={WATCH_TIMEFRAMES.map((value) => ({ value, label: value }))}
          onChange={(timeframe) => change({ timeframe })}
        />
      </Group>
    </div>
  );
}
