/*
 * Builds the menu that moves a panel between its docked places and floating. Each choice becomes a
 * patch passed to set, and the ticks are read back from box, so the menu holds no state of its
 * own.
 */
import { t } from "../../shared/i18n/t.ts";
import { IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Menu, type MenuItem } from "../base/widgets/menu.tsx";
import { boxModeLabel, PANEL_PLACES, type PanelBox, type PanelPlace, placeLabel } from "./panel-box.ts";

interface PanelPlaceMenuProps {
  box: PanelBox;
  set(patch: Partial<PanelBox>): void;
  label: string;
  hide: { label: string; run(): void };
}

/**
 * The menu lists the places in the order of the keys in PANEL_PLACES.
 */
const PLACES = Object.keys(PANEL_PLACES) as PanelPlace[];
const MODES: PanelBox["mode"][] = ["dock", "float"];

/** Where a panel stands: docked at one of six places, or floating. */
export function PanelPlaceMenu({ box, set, label, hide }: PanelPlaceMenuProps) {
  const modes = MODES.map(
    (mode, i): MenuItem => ({
      heading: i === 0 ? t("Mode tampilan") : undefined,
      label: boxModeLabel(mode),
      radio: true,
      checked: box.mode === mode,
      // The place is left alone, so a panel that floats and is docked again returns to where it
      // was.
      run: () => set({ mode }),
    }),
  );
  const places = PLACES.map(
    (pos, i): MenuItem => ({
      heading: i === 0 ? t("Pindah ke") : undefined,
      label: placeLabel(pos),
      radio: true,
      checked: box.pos === pos,
      // Picking a place also docks a floating panel.
      run: () => set({ pos, mode: "dock" }),
    }),
  );
  return (
    <Menu
      label={label}
      items={[...modes, ...places, { ...hide, sep: true }]}
      button={(control) => (
        <IconButton small label={label} {...control}>
          <Icon name="more" size={16} />
        </IconButton>
      )}
    />
  );
}
