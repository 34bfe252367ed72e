/*
 * Wraps a secret input in a labelled field and cleans each change before the caller, who keeps the
 * value, gets it. Non-digits go first and the rest is cut to six, so a pasted "12-34-567" arrives
 * as "123456".
 */
import type { ReactNode } from "react";
import { Field } from "../base/widgets/field.tsx";
import { SecretInput } from "../base/widgets/secret-input.tsx";
import { PIN_LENGTH } from "./pad.ts";

interface PinFieldProps {
  label: string;
  value: string;
  onChange(value: string): void;
  hint?: ReactNode;
  /** Gets the focus when its dialog opens. */
  first?: boolean;
}

/** Takes only digits, whatever is typed or pasted. */
export function PinField({ label, value, onChange, hint, first }: PinFieldProps) {
  return (
    <Field label={label} hint={hint}>
      {(control) => (
        <SecretInput
          {...control}
          inputMode="numeric"
          data-autofocus={first || undefined}
          value={value}
          onChange={(typed) => onChange(typed.replace(/\D/g, "").slice(0, PIN_LENGTH))}
        />
      )}
    </Field>
  );
}
