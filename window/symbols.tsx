export { allowSymbol, SymbolNotAllowedNote } from "./symbols/allow-symbol.tsx";
export { SymbolCombobox } from "./symbols/combobox.tsx";
export { SymbolPicker } from "./symbols/picker.tsx";
export { type SymbolRow, symbolGroupOf } from "./symbols/rows.ts";
export { type SymbolList, useSymbolList } from "./symbols/use-symbols.ts";
