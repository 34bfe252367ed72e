import { type ReactNode, useId } from "react";
import "./toggle.css";

interface ToggleProps {
  /** By which a link leads to it. */
  id?: string;
  checked: boolean;
  onChange(checked: boolean): void;
  label: ReactNode;
  hint?: ReactNode;
  disabled?: boolean;
}

/** A setting that is on or off and takes effect at once. */
export function Toggle({ id: named, checked, onChange, label, hint, disabled }: ToggleProps) {
  const own = useId();
  const id = named ?? own;
  return (
    <div className="toggle">
      <input
        id={id}
        type="checkbox"
        role="switch"
        checked={checked}
        aria-checked={checked}
        disabled={disabled}
        aria-describedby={hint ? `${id}-hint` : undefined}
        onChange={(event) => onChange(event.target.checked)}
      />
      <div>
        <label htmlFor={id}>{label}</label>
        {hint && (
          <p id={`${id}-hint`} className="toggle-hint">
            {hint}
          </p>
        )}
      </div>
    </div>
  );
}
