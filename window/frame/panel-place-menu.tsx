import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { IconButton } from "../widgets/button.tsx";
import { boxModeLabel, PANEL_PLACES, type PanelBox, type PanelPlace, placeLabel } from "./panel-box.ts";
import "./panel-place-menu.css";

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
  const [open, setOpen] = useState(false);
  const place = useRef<HTMLDivElement>(null);
  const menu = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const element = menu.current;
    const button = place.current?.querySelector("button")?.getBoundingClientRect();
    if (!open || !element || !button) return;
    element.style.top = `${Math.max(8, Math.min(button.bottom + 4, innerHeight - element.offsetHeight - 8))}px`;
    element.style.right = `${Math.max(8, innerWidth - button.right)}px`;
    element.querySelector<HTMLElement>("[aria-checked=true]")?.focus();
  }, [open]);

  useEffect(() => {
    if (!open) return;
    const press = (event: PointerEvent) => {
      if (!place.current?.contains(event.target as Node)) setOpen(false);
    };
    const onKey = (event: KeyboardEvent) => {
      const items = [...(menu.current?.querySelectorAll<HTMLElement>("button") ?? [])];
      const at = items.indexOf(document.activeElement as HTMLElement);
      if (event.key === "ArrowDown") items[(at + 1) % items.length]?.focus();
      else if (event.key === "ArrowUp") items.at(at <= 0 ? -1 : at - 1)?.focus();
      else if (event.key === "Escape" || event.key === "Tab") {
        setOpen(false);
        place.current?.querySelector("button")?.focus();
      } else return;
      event.preventDefault();
    };
    document.addEventListener("pointerdown", press);
    document.addEventListener("keydown", onKey);
    return () => {
      document.removeEventListener("pointerdown", press);
      document.removeEventListener("keydown", onKey);
    };
  }, [open]);

  const choice = (text: string, checked: boolean, patch: Partial<PanelBox>) => (
    <button
      key={text}
      type="button"
      role="menuitemradio"
      aria-checked={checked}
      onClick={() => {
        setOpen(false);
        set(patch);
      }}
    >
      {text}
    </button>
  );

  return (
    <div ref={place} className="panel-place-menu">
      <IconButton small label={label} aria-haspopup="menu" aria-expanded={open} onClick={() => setOpen(!open)}>
        <svg width="16" height="16" viewBox="0 0 16 16" fill="currentColor" aria-hidden="true">
          <path d="M8 2a1.3 1.3 0 1 1 0 2.6A1.3 1.3 0 0 1 8 2zm0 4.7a1.3 1.3 0 1 1 0 2.6 1.3 1.3 0 0 1 0-2.6zm0 4.7a1.3 1.3 0 1 1 0 2.6 1.3 1.3 0 0 1 0-2.6z" />
        </svg>
      </IconButton>
      {open && (
        <div ref={menu} role="menu" aria-label={label}>
          <fieldset>
            <legend>{t("Mode tampilan")}</legend>
            {MODES.map((mode) => choice(boxModeLabel(mode), box.mode === mode, { mode }))}
          </fieldset>
          <fieldset>
            <legend>{t("Pindah ke")}</legend>
            {PLACES.map((pos) => choice(placeLabel(pos), box.pos === pos, { pos, mode: "dock" }))}
          </fieldset>
          <button
            type="button"
            role="menuitem"
            onClick={() => {
              setOpen(false);
              hide.run();
            }}
          >
            {hide.label}
          </button>
        </div>
      )}
    </div>
  );
}
