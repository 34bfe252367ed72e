import { type FormEvent, type ReactNode, useId } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { AiMark } from "./ai-marks.ts";
import { IconButton } from "./button.tsx";
import { Icon } from "./icons.tsx";
import { Modal } from "./modal.tsx";
import "./dialog.css";

interface DialogProps {
  title: ReactNode;
  /** The id of what is read out with it. */
  textId?: string;
  /** Escape calls it; without it the dialog has to be answered. */
  onClose?: () => void;
  /** Only to be looked at: a press beside it closes it too, or does this. */
  light?: boolean | (() => void);
  /** It interrupts what the user was doing, to warn. */
  urgent?: boolean;
  /** A cross in its corner closes it too. */
  closeButton?: boolean;
  /** Makes it a form: the submit button and the Enter key call it. */
  onSubmit?: () => void;
  /** The row of buttons at its foot. */
  actions?: ReactNode;
  /** What an AI may do in it; without one, nothing. */
  ai?: AiMark;
  className?: string;
  children: ReactNode;
}

/** A question over the window: a title, a body, and the buttons that answer it. */
export function Dialog(props: DialogProps) {
  const { title, textId, onClose, light, urgent, closeButton, onSubmit, actions, ai, className = "", children } = props;
  const id = useId();
  const content = (
    <>
      <h2 id={id}>{title}</h2>
      {closeButton && (
        <IconButton className="dialog-close" label={t("Tutup")} onClick={onClose}>
          <Icon name="t-no" size={18} />
        </IconButton>
      )}
      <div className="dialog-body">{children}</div>
      {actions && <div className="dialog-actions">{actions}</div>}
    </>
  );
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit?.();
  };
  return (
    <Modal titleId={id} textId={textId} className={className} light={light} urgent={urgent} ai={ai} onClose={onClose}>
      {onSubmit ? <form onSubmit={submit}>{content}</form> : content}
    </Modal>
  );
}
