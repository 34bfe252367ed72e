import { useMergeRefs } from "@floating-ui/react";
import { type ComponentProps, type Ref, useEffect, useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../format.ts";
import "./limited-text.css";

/** Why a text can't be saved as it is. Blanks around it don't count: they are never stored. */
export function tooLong(text: string, most: number): string | undefined {
  const { length } = text.trim();
  if (length <= most) return undefined;
  return t("Terlalu panjang: {n} karakter, paling banyak {most}.", {
    n: formatNumber(length, 0),
    most: formatNumber(most, 0),
  });
}

/** A form with a text that is too long isn't submitted: the browser leads to the field and says why. */
function useLimit<Control extends HTMLInputElement | HTMLTextAreaElement>(
  text: string,
  most: number,
  ref: Ref<Control> | undefined,
) {
  const control = useRef<Control>(null);
  const problem = tooLong(text, most);
  useEffect(() => control.current?.setCustomValidity(problem ?? ""), [problem]);
  return {
    control: { ref: useMergeRefs([control, ref ?? null]), value: text, ...(problem && { "aria-invalid": true }) },
    note: problem && (
      <small className="too-long" role="alert">
        {problem}
      </small>
    ),
  };
}

interface Limit {
  value: string;
  /** How many characters can be saved. The field itself cuts nothing: the end of a pasted text would be gone unnoticed. */
  most: number;
}

export function LimitedInput({ value, most, ref, ...props }: Omit<ComponentProps<"input">, "maxLength"> & Limit) {
  const { control, note } = useLimit(value, most, ref);
  return (
    <>
      <input {...props} {...control} />
      {note}
    </>
  );
}

export function LimitedArea({ value, most, ref, ...props }: Omit<ComponentProps<"textarea">, "maxLength"> & Limit) {
  const { control, note } = useLimit(value, most, ref);
  return (
    <>
      <textarea {...props} {...control} />
      {note}
    </>
  );
}
