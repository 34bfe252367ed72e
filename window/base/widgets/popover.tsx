import { type ReactNode, useRef } from "react";
import type { AiMark } from "./ai-marks.ts";
import { Floating, type Placement, type Point } from "./floating.tsx";
import { useBorrowedFocus } from "./focus.ts";
import "./popover.css";

interface PopoverProps {
  /** Read out as its name. */
  label: string;
  onClose(): void;
  /** Without one it hangs on the element that holds both it and the control that opens it. */
  anchor?: Element | Point;
  placement?: Placement;
  /** A selector: a press on these doesn't close it. */
  spares?: string;
  /** Without one an AI may do in it what it may where it stands. */
  ai?: AiMark;
  className?: string;
  children: ReactNode;
}

/** A panel beside the control that opens it. It takes the focus, or gives it to its control with `data-autofocus`. */
export function Popover({ label, ai, className = "", ...rest }: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  useBorrowedFocus(panel, "[data-autofocus]");
  return (
    <Floating
      ref={panel}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={`popover ${className}`}
      {...ai}
      {...rest}
    />
  );
}
