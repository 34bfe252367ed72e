/*
 * Draws a menu with a radio group for the mode, one for the place, and a last item that the caller
 * words and runs. It holds no state of the box: the marks are read from box, and a choice goes out
 * through set as a patch of just the fields it changes.
 */
import { t } from "../../shared/i18n/t.ts";
import { IconButton } from "../widgets/button.tsx";
import { Menu } from "../widgets/menu.tsx";
import { boxModeLabel, PANEL_PLACES, type PanelBox, type PanelPlace, placeLabel } from "./panel-box.ts";

interface PanelPlaceMenuProps {
  box: PanelBox;
  set(patch: Partial<PanelBox>): void;
  label: string;
  hide: { label: string; run(): void };
}

const PLACES = Object.keys(PANEL_PLACES) as PanelPlace[];
const MODES: PanelBox["mode"][] = ["dock", "float"];

/** Where a panel stands: docked at one of six places, or floating. */
export function PanelPlaceMenu({ box, set, label, hide }: PanelPlaceMenuProps) {
  // The text is also the React key, so the choices of one group need different texts.
  const choice = (text: string, checked: boolean, patch: Partial<PanelBox>) => (
    <button key={text} type="button" role="menuitemradio" aria-checked={checked} onClick={() => set(patch)}>
      {text}
    </button>
  );
  // Choosing a place docks the panel too: for a floating one, "lt" sends both the place and mode
  // "dock". The place stays marked while the panel floats, as only pos is compared.
  return (
    <Menu
      label={label}
      button={(control) => (
        <IconButton small label={label} {...control}>
          <svg width="16" height="16" viewBox="0 0 16 16" fill="currentColor" aria-hidden="true">
            <path d="M8 2a1.3 1.3 0 1 1 0 2.6A1.3 1.3 0 0 1 8 2zm0 4.7a1.3 1.3 0 1 1 0 2.6 1.3 1.3 0 0 1 0-2.6zm0 4.7a1.3 1.3 0 1 1 0 2.6 1.3 1.3 0 0 1 0-2.6z" />
          </svg>
        </IconButton>
      )}
    >
      <fieldset>
        <legend>{t("Mode tampilan")}</legend>
        {MODES.map((mode) => choice(boxModeLabel(mode), box.mode === mode, { mode }))}
      </fieldset>
      <fieldset>
        <legend>{t("Pindah ke")}</legend>
        {PLACES.map((pos) => choice(placeLabel(pos), box.pos === pos, { pos, mode: "dock" }))}
      </fieldset>
      <button type="button" role="menuitem" onClick={hide.run}>
        {hide.label}
      </button>
    </Menu>
  );
}
