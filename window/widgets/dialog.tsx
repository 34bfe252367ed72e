import { type FormEvent, type ReactNode, useId, useRef } from "react";
import { useFocusTrap } from "./focus.ts";
import "./dialog.css";

interface DialogProps {
  title: ReactNode;
  /** Escape calls it; without it the dialog has to be answered. */
  onClose?: () => void;
  /** Only to be looked at: a press beside it closes it too. */
  light?: boolean;
  /** Makes it a form: the submit button and the Enter key call it. */
  onSubmit?: () => void;
  /** The row of buttons at its foot. */
  actions?: ReactNode;
  className?: string;
  children: ReactNode;
}

/**
 * A question over the window. The keyboard stays in it, and goes back to where it was at the end. A control with
 * `data-autofocus` gets the focus first.
 */
export function Dialog({ title, onClose, light, onSubmit, actions, className = "", children }: DialogProps) {
  const id = useId();
  const layer = useRef<HTMLDivElement>(null);
  useFocusTrap(layer, onClose);
  const content = (
    <>
      <h2 id={id}>{title}</h2>
      <div className="dialog-body">{children}</div>
      {actions && <div className="dialog-actions">{actions}</div>}
    </>
  );
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit?.();
  };
  return (
    <div
      className="dialog-back"
      onPointerDown={(event) => light && event.target === event.currentTarget && onClose?.()}
    >
      <div
        ref={layer}
        className={`dialog ${className}`.trim()}
        role="dialog"
        aria-modal="true"
        aria-labelledby={id}
        tabIndex={-1}
      >
        {onSubmit ? <form onSubmit={submit}>{content}</form> : content}
      </div>
    </div>
  );
}
