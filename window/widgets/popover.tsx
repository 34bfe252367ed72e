import { type ReactNode, useEffect, useRef } from "react";
import "./popover.css";

interface PopoverProps {
  /** Read out as its name. */
  label: string;
  onClose(): void;
  /** Which edge of its place it keeps to. */
  align?: "left" | "right";
  className?: string;
  children: ReactNode;
}

/**
 * A panel below the control that opens it. Both stand in one element with `position: relative`. A press outside that
 * element, or Escape, closes it.
 */
export function Popover({ label, onClose, align = "left", className = "", children }: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    const place = panel.current?.parentElement;
    const before = document.activeElement as HTMLElement | null;
    panel.current?.focus({ preventScroll: true });
    const press = (event: PointerEvent) => {
      if (!place?.contains(event.target as Node)) close.current();
    };
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented) return;
      event.preventDefault();
      close.current();
    };
    document.addEventListener("pointerdown", press);
    document.addEventListener("keydown", onKey);
    return () => {
      document.removeEventListener("pointerdown", press);
      document.removeEventListener("keydown", onKey);
      // The focus that was in here would otherwise be lost.
      if (document.activeElement === document.body) before?.focus();
    };
  }, []);
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={`popover popover-${align} ${className}`.trim()}
    >
      {children}
    </div>
  );
}
