import { type HTMLAttributes, type RefObject, useLayoutEffect } from "react";
import "./on-top.css";

/** What lies on top is never "outside" of a menu or a dialog: using it closes nothing. */
export const ON_TOP = ".on-top";

/** In the browser's top layer the last to come is the highest. */
export function raise(sheet: HTMLElement | null): void {
  if (!sheet?.isConnected) return;
  sheet.togglePopover(false);
  sheet.togglePopover(true);
}

interface OnTopProps extends HTMLAttributes<HTMLDivElement> {
  ref: RefObject<HTMLDivElement | null>;
  className: string;
  /** Also above the menus that open later. */
  always?: boolean;
}

/** A clear sheet above the screen and its dialogs; only the lock hides it. */
export function OnTop({ ref, className, always = false, ...rest }: OnTopProps) {
  useLayoutEffect(() => {
    raise(ref.current);
    if (!always) return;
    const rise = ({ target }: Event) => {
      if (target instanceof Element && !target.closest(ON_TOP)) queueMicrotask(() => raise(ref.current));
    };
    document.addEventListener("beforetoggle", rise, true);
    return () => document.removeEventListener("beforetoggle", rise, true);
  }, [ref, always]);
  return <div ref={ref} popover="manual" className={`on-top ${className}`} {...rest} />;
}
