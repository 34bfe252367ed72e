import { type ReactNode, useEffect, useRef } from "react";
import { AI_DENY, type AiMark } from "./ai-marks.ts";
import { useFocusTrap } from "./focus.ts";
import { isSecondPress } from "./single-press.ts";
import "./modal.css";

interface ModalProps {
  /** The id of the heading that names it. */
  titleId: string;
  /** The id of what is read out with it. */
  textId?: string;
  /** Escape calls it; without it the sheet has to be answered. */
  onClose?: () => void;
  /** A press beside it closes it too, or does this. */
  light?: boolean | (() => void);
  /** It interrupts what the user was doing, to warn. */
  urgent?: boolean;
  /** It has come by itself and only tells something: what else is to be told doesn't wait for its end. */
  tells?: boolean;
  /** Where it stands in its course; when that changes, the control that had the focus may be gone. */
  step?: string;
  /** What an AI may do in it; without one nothing, whatever it may in the place where the sheet was opened. */
  ai?: AiMark;
  className?: string;
  children: ReactNode;
}

/**
 * A sheet over the window. The keyboard stays in it, and goes back to where it was at the end. A control with
 * `data-autofocus` gets the focus first.
 */
export function Modal({
  titleId,
  textId,
  onClose,
  light,
  urgent,
  tells,
  step,
  ai = AI_DENY,
  className = "",
  children,
}: ModalProps) {
  const onBeside = light === true ? onClose : light;
  const sheet = useRef<HTMLDivElement>(null);
  useFocusTrap(sheet, onClose);
  useEffect(() => {
    if (step !== undefined && !sheet.current?.contains(document.activeElement)) sheet.current?.focus();
  }, [step]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys have Escape
    <div
      className="dialog-back"
      // A second press must not close the sheet that the first has opened, or has made smaller.
      onMouseDown={(event) => onBeside && !isSecondPress(event) && event.target === event.currentTarget && onBeside()}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: either role can be modal */}
      <div
        ref={sheet}
        className={`dialog ${className}`.trim()}
        role={urgent ? "alertdialog" : "dialog"}
        aria-modal="true"
        data-tells={tells || undefined}
        aria-labelledby={titleId}
        aria-describedby={textId}
        tabIndex={-1}
        {...ai}
      >
        {children}
      </div>
    </div>
  );
}
