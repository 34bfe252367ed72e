import { type HTMLAttributes, type RefObject, useLayoutEffect } from "react";
import "./on-top.css";

/** What lies on top is never "outside" of a menu or a dialog: using it closes nothing. */
export const ON_TOP = ".on-top";

interface OnTopProps extends HTMLAttributes<HTMLDivElement> {
  ref: RefObject<HTMLDivElement | null>;
  className: string;
}

/** A clear sheet above dialogs and menus, also above those that open later; only the lock hides it. */
export function OnTop({ ref, className, ...rest }: OnTopProps) {
  useLayoutEffect(() => {
    const sheet = ref.current;
    if (!sheet) return;
    // In the browser's top layer the last to come is the highest.
    const rise = ({ target }: Event) => {
      if (!(target instanceof Element) || target.closest(ON_TOP)) return;
      queueMicrotask(() => {
        if (!sheet.isConnected) return;
        sheet.togglePopover(false);
        sheet.togglePopover(true);
      });
    };
    sheet.togglePopover(true);
    document.addEventListener("beforetoggle", rise, true);
    return () => document.removeEventListener("beforetoggle", rise, true);
  }, [ref]);
  return <div ref={ref} popover="manual" className={`on-top ${className}`} {...rest} />;
}
