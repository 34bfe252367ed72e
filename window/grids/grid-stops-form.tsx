import { type FormEvent, useEffect, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { typedPrice, unreadableFigure } from "../base/typed-price.ts";
import { Button } from "../base/widgets/button.tsx";
import { Field } from "../base/widgets/field.tsx";
import { useLayer } from "../base/widgets/layers.ts";

/** 0 removes a level; one that is missing stays as each order has it. */
export interface GridStops {
  sl?: number;
  tp?: number;
}

const FIELDS = [
  ["sl", "Stop loss"],
  ["tp", "Take profit"],
] as const;

export type TypedGridStops = Record<keyof GridStops, string>;

interface GridStopsFormProps {
  digits: number;
  typed: TypedGridStops;
  /** By a press, rather than with what was left in it. */
  opened: boolean;
  onType(typed: TypedGridStops): void;
  onCancel(): void;
  onSubmit(stops: GridStops): void;
}

/** One stop loss or take profit for all of a grid. Its orders may each have their own, so the fields begin empty. */
export function GridStopsForm({ digits, typed, opened, onType, onCancel, onSubmit }: GridStopsFormProps) {
  const form = useRef<HTMLFormElement>(null);
  useLayer("beside", form, onCancel);
  useEffect(() => {
    if (opened) form.current?.querySelector("input")?.focus();
  }, [opened]);

  const given = FIELDS.filter(([name]) => typed[name].trim()).map(([name]) => [name, typedPrice(typed[name], digits)]);
  const ready = given.length > 0 && given.every(([, price]) => price !== undefined);
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (ready) onSubmit(Object.fromEntries(given));
  };
  return (
    <form ref={form} className="grid-stops-form" aria-label={t("Ubah SL / TP semua")} onSubmit={submit}>
      {FIELDS.map(([name, label]) => (
        <Field
          key={name}
          label={label}
          // A decimal sign at the end is a price being typed.
          error={typedPrice(typed[name].replace(/[.,]$/, ""), digits) === undefined && unreadableFigure()}
        >
          {(control) => (
            <input
              {...control}
              inputMode="decimal"
              autoComplete="off"
              placeholder={t("Tidak diubah")}
              value={typed[name]}
              onChange={({ target }) => onType({ ...typed, [name]: target.value })}
            />
          )}
        </Field>
      ))}
      <p className="field-note">{t("0 menghapus level itu. Kosong: tidak diubah.")}</p>
      <Button small onClick={onCancel}>
        {t("Batal")}
      </Button>
      <Button small kind="main" type="submit" disabled={!ready}>
        {t("Preview")}
      </Button>
    </form>
  );
}
