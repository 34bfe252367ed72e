/*
 * Lets the user choose how the lines of positions and orders are drawn for the chosen symbol: in
 * full, compact or not at all. The choice is stored per symbol, and the mode's id also picks the
 * button's icon, such as lines-compact.
 */
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Menu } from "../../base/widgets/menu.tsx";
import { chosenSymbol } from "../state.ts";
import { tradeModeOf } from "../symbol-prefs.ts";
import type { TradeLineMode } from "../trade-lines/group-lines.ts";

/**
 * Holds phrases that are translated only while rendering; calling t here would fix their language
 * when the module loads.
 */
const TRADE_LINE_MODES: readonly { id: TradeLineMode; label: Phrase; hint: Phrase }[] = [
  { id: "all", label: "Semua", hint: "Tiap garis selebar chart" },
  { id: "compact", label: "Ringkas", hint: "Garis pendek, order berdekatan digabung" },
  { id: "hidden", label: "Sembunyikan", hint: "Tanpa garis posisi dan order" },
];

export function TradeModeMenu() {
  const chosen = tradeModeOf(chosenSymbol.use());
  const mode = chosen.use();
  const items = TRADE_LINE_MODES.map(({ id, label, hint }) => ({
    label: t(label),
    note: t(hint),
    radio: true,
    checked: id === mode,
    run: () => chosen.set(id),
  }));
  // The store's modes are the ids of this list, so one item is checked. A mode that is added to
  // the store alone would make this throw.
  const name = t("Garis posisi dan order di chart: {mode}", { mode: items.find(({ checked }) => checked)!.label });
  return (
    <Menu
      label={t("Garis posisi dan order di chart")}
      items={items}
      button={(control) => (
        <IconButton label={name} {...control}>
          <Icon name={`lines-${mode}`} size={18} />
        </IconButton>
      )}
    />
  );
}
