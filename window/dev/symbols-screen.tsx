/*
 * Puts the symbol controls under each other with made-up starting values. Both pickers and the
 * note share one state, so a choice in either picker shows in all three.
 */
import { useState } from "react";
import { SymbolNotAllowedNote } from "../symbols/allow-symbol.tsx";
import { SymbolCombobox } from "../symbols/combobox.tsx";
import { SymbolPicker } from "../symbols/picker.tsx";

/** The controls that choose a symbol, each by itself: picture.mjs symbols. */
export function SymbolsScreen() {
  const [symbol, setSymbol] = useState("GBPJPY");
  // Kept apart from the picked symbol, so typing in the combobox leaves the pickers and the note
  // as they are.
  const [typed, setTyped] = useState("");
  return (
    <div style={{ display: "grid", gap: "var(--space-4)", maxWidth: 560 }}>
      <SymbolPicker value={symbol} onChange={setSymbol} watchlist />
      <SymbolNotAllowedNote symbol={symbol} />
      <SymbolCombobox value={typed} onChange={setTyped} inputProps={{ "aria-label": "Typed" }} />
      <SymbolPicker value={symbol} onChange={setSymbol} quickButtons={false} label="Second" />
    </div>
  );
}
