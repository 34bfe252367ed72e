import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import "./menu.css";

interface MenuProps {
  /** Read out as its name. */
  label: string;
  /** The button that opens it; spread these on it. */
  button(control: { "aria-haspopup": "menu"; "aria-expanded": boolean; onClick(): void }): ReactNode;
  /** Buttons with the role of a menu item; a press on one closes the menu. Groups are fieldsets. */
  children: ReactNode;
}

const GAP = 4;
const EDGE = 8;

/** Actions under a button, inside the window wherever the button stands. The arrow keys move in it. */
export function Menu({ label, button, children }: MenuProps) {
  const [open, setOpen] = useState(false);
  const place = useRef<HTMLDivElement>(null);
  const menu = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const element = menu.current;
    const control = place.current?.querySelector("button")?.getBoundingClientRect();
    if (!open || !element || !control) return;
    const below = control.bottom + GAP;
    const fits = below + element.offsetHeight <= innerHeight - EDGE;
    const right = Math.min(innerWidth - control.right, innerWidth - element.offsetWidth - EDGE);
    element.style.top = `${Math.max(EDGE, fits ? below : control.top - GAP - element.offsetHeight)}px`;
    element.style.right = `${Math.max(EDGE, right)}px`;
    const first = element.querySelector<HTMLElement>("[aria-checked=true]") ?? element.querySelector("button:enabled");
    (first as HTMLElement | null)?.focus();
  }, [open]);

  useEffect(() => {
    if (!open) return;
    const press = (event: PointerEvent) => {
      if (!place.current?.contains(event.target as Node)) setOpen(false);
    };
    const onKey = (event: KeyboardEvent) => {
      const items = [...(menu.current?.querySelectorAll<HTMLElement>("button:enabled") ?? [])];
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

  return (
    <div ref={place} className="menu-place">
      {button({ "aria-haspopup": "menu", "aria-expanded": open, onClick: () => setOpen(!open) })}
      {open && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: a key pressed on an item clicks it
        <div
          ref={menu}
          className="menu"
          role="menu"
          tabIndex={-1}
          aria-label={label}
          onClick={(event) => (event.target as Element).closest("button") && setOpen(false)}
        >
          {children}
        </div>
      )}
    </div>
  );
}
