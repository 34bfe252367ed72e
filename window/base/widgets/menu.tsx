import { Fragment, type KeyboardEvent, type MouseEvent, type ReactNode, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { AiMark } from "./ai-marks.ts";
import { type Command, canRun, keysOf } from "./commands.ts";
import { Floating, type Placement, type Point } from "./floating.tsx";
import { useBorrowedFocus } from "./focus.ts";
import { Icon, type IconName } from "./icons.tsx";
import { keysText } from "./keys.ts";
import "./menu.css";

/** A digit as its key chooses it while the menu is open. */
export interface MenuItem extends Command {
  /** Where its label may not be unique within its menu: a name that the user gave. */
  id?: string;
  icon?: IconName;
  /** In place of an icon; it stays when the entry is checked. */
  picture?: ReactNode;
  tip?: string;
  /** True or false makes it a switch. */
  checked?: boolean;
  /** With `checked`: one choice among its neighbours. */
  radio?: boolean;
  danger?: boolean;
  /** A line before it. */
  sep?: boolean;
  /** It begins a group of this name. */
  heading?: string;
  /** Quiet words at its right, such as a count. */
  note?: string;
  /** Where it does more than its menu allows an AI. */
  ai?: AiMark;
}

interface MenuListProps {
  /** Read out as its name. */
  label?: string;
  items: readonly MenuItem[];
  /** Fields below the entries; Tab leads into them. */
  foot?: ReactNode;
  anchor: Element | Point;
  placement?: Placement;
  /** Without one an AI may do in it what it may where it stands. */
  ai?: AiMark;
  onClose(): void;
}

const STEPS: Record<string, (at: number, count: number) => number> = {
  ArrowDown: (at, count) => (at + 1) % count,
  ArrowUp: (at, count) => (at <= 0 ? count : at) - 1,
  Home: () => 0,
  End: (_at, count) => count - 1,
};

const roleOf = ({ checked, radio }: MenuItem) =>
  checked === undefined ? "menuitem" : radio ? "menuitemradio" : "menuitemcheckbox";

/** A menu that is open; for a control that decides by itself when that is. */
export function MenuList({ label, items, foot, ai, onClose, ...place }: MenuListProps) {
  const menu = useRef<HTMLDivElement>(null);
  const chosen = items.some(({ radio, checked }) => radio && checked);
  useBorrowedFocus(menu, chosen ? "[role=menuitemradio][aria-checked=true]" : "button:enabled");
  const marked = items.some(({ icon, checked }) => icon || checked !== undefined);

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.target instanceof HTMLInputElement) return;
    const field = event.currentTarget.querySelector("input");
    const entries = [...event.currentTarget.querySelectorAll<HTMLElement>("button:enabled")];
    const step = STEPS[event.key];
    const numbered = /^\d$/.test(event.key) && items.find((item) => keysOf(item).includes(event.key) && canRun(item));
    if (numbered) choose(numbered);
    else if (step) entries[step(entries.indexOf(event.target as HTMLElement), entries.length)]?.focus();
    else if (event.key === "Tab" && field && !event.shiftKey) field.focus();
    else if (event.key === "Tab") onClose();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  const choose = (item: MenuItem) => {
    // Gone before the entry runs, so that a dialog which it opens hands the focus back to where the user was.
    flushSync(onClose);
    item.run();
  };
  return (
    <Floating
      ref={menu}
      className="menu"
      role="menu"
      tabIndex={-1}
      aria-label={label}
      onClose={onClose}
      onKeyDown={onKeyDown}
      onContextMenu={(event) => event.preventDefault()}
      {...ai}
      {...place}
    >
      {items.map((item, i) => (
        <Fragment key={item.id ?? item.label}>
          {i > 0 && (item.sep || item.heading) && <hr />}
          {item.heading && <p className="menu-heading">{item.heading}</p>}
          {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: an entry that is checked has a role that can be */}
          <button
            type="button"
            role={roleOf(item)}
            aria-checked={item.checked}
            className={item.danger ? "loss" : undefined}
            title={item.tip}
            disabled={!canRun(item)}
            onPointerMove={(event) => event.currentTarget.focus({ preventScroll: true })}
            onClick={() => choose(item)}
            {...item.ai}
          >
            {marked && <span className="menu-mark">{markOf(item)}</span>}
            {item.label} <span className="menu-note">{noteOf(item)}</span>
          </button>
        </Fragment>
      ))}
      {foot && <hr />}
      {foot}
    </Floating>
  );
}

function noteOf(item: MenuItem): ReactNode {
  if (item.picture && item.checked) return <Icon name="t-ok" size={15} />;
  return item.note ?? keysText(keysOf(item)[0] ?? "");
}

function markOf({ checked, icon, picture }: MenuItem): ReactNode {
  if (picture) return picture;
  const name = checked ? "t-ok" : icon;
  return name && <Icon name={name} size={15} />;
}

/** The menu of what was clicked with the right button, at the pointer. */
export function ContextMenu({ x, y, ...rest }: Point & Omit<MenuListProps, "anchor" | "placement">) {
  return <MenuList anchor={{ x, y }} {...rest} />;
}

interface MenuProps extends Omit<MenuListProps, "anchor" | "onClose"> {
  /** The button that opens it; spread these on it. */
  button(control: { "aria-haspopup": "menu"; "aria-expanded": boolean; onClick(event: MouseEvent): void }): ReactNode;
}

/** Commands under a button. */
export function Menu({ button, placement = "bottom-end", ...rest }: MenuProps) {
  const [anchor, setAnchor] = useState<Element>();
  const toggle = (event: MouseEvent) => setAnchor(anchor ? undefined : event.currentTarget);
  return (
    <>
      {button({ "aria-haspopup": "menu", "aria-expanded": anchor !== undefined, onClick: toggle })}
      {anchor && <MenuList anchor={anchor} placement={placement} onClose={() => setAnchor(undefined)} {...rest} />}
    </>
  );
}
