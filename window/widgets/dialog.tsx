import { type FormEvent, type ReactNode, useId } from "react";
import { Modal } from "./modal.tsx";
import "./dialog.css";

interface DialogProps {
  title: ReactNode;
  /** Escape calls it; without it the dialog has to be answered. */
  onClose?: () => void;
  /** Only to be looked at: a press beside it closes it too. */
  light?: boolean;
  /** It interrupts what the user was doing, to warn. */
  urgent?: boolean;
  /** Makes it a form: the submit button and the Enter key call it. */
  onSubmit?: () => void;
  /** The row of buttons at its foot. */
  actions?: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A question over the window: a title, a body, and the buttons that answer it. */
export function Dialog({ title, onClose, light, urgent, onSubmit, actions, className = "", children }: DialogProps) {
  const id = useId();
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
    <Modal titleId={id} className={className} light={light} urgent={urgent} onClose={onClose}>
      {onSubmit ? <form onSubmit={submit}>{content}</form> : content}
    </Modal>
  );
}
