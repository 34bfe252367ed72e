import { type ReactNode, useId } from "react";
import "./field.css";

/** Spread these on the control. */
interface ControlProps {
  id: string;
  "aria-describedby"?: string;
  "aria-invalid"?: true;
}

interface FieldProps {
  /** By which a link leads to the control. */
  id?: string;
  label: ReactNode;
  hint?: ReactNode;
  /** Why the value can't be taken. */
  error?: string | false;
  children(control: ControlProps): ReactNode;
}

/** A labelled control with its hint or, in its place, what is wrong with the value. */
export function Field({ id: named, label, hint, error, children }: FieldProps) {
  const own = useId();
  const id = named ?? own;
  const note = error || hint;
  return (
    <div className="field">
      <label htmlFor={id}>{label}</label>
      {children({
        id,
        "aria-describedby": note ? `${id}-note` : undefined,
        "aria-invalid": error ? true : undefined,
      })}
      {note && (
        <p id={`${id}-note`} className={error ? "field-note loss" : "field-note"}>
          {note}
        </p>
      )}
    </div>
  );
}
