import { type FormEvent, type KeyboardEvent, useEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { Button } from "../widgets/button.tsx";
import { Field } from "../widgets/field.tsx";
import { useLayer } from "../widgets/layers.ts";
import { type LevelName, type Levels, levelChanges, priceText, type TypedLevels, typedPrice } from "./typed-levels.ts";

interface LevelsFormProps {
  /** As they are now; a field that wasn't touched follows them. */
  levels: Levels;
  digits: number;
  /** The field that the person came for. */
  focus: LevelName;
  onPreview(changes: Partial<Record<LevelName, number>>): void;
  /** Escape leaves it. */
  onClose(): void;
}

const names = { price: () => t("Harga order"), sl: () => "Stop loss", tp: () => "Take profit" };

/** Changes the levels of a position, and the price of an order. An empty stop loss or take profit removes it. */
export function LevelsForm({ levels, digits, focus, onPreview, onClose }: LevelsFormProps) {
  const [typed, setTyped] = useState<TypedLevels>({});
  const [refused, setRefused] = useState(false);
  const { changes, unreadable } = levelChanges(levels, typed, digits);
  const unchanged = refused && unreadable.length === 0 && Object.keys(changes).length === 0;
  const form = useRef<HTMLFormElement>(null);
  useEffect(() => {
    const opener = document.activeElement as HTMLElement | null;
    return () => {
      // The keyboard goes on where it was, unless the person has moved on.
      if (document.activeElement === document.body) opener?.focus();
    };
  }, []);
  useEffect(() => {
    const field = form.current?.elements.namedItem(focus) as HTMLInputElement | null;
    field?.focus();
    field?.select();
  }, [focus]);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    const ready = unreadable.length === 0 && Object.keys(changes).length > 0;
    setRefused(!ready);
    if (ready) onPreview(changes);
  };
  useLayer("beside", form, onClose);
  const fields: LevelName[] = levels.price === undefined ? ["sl", "tp"] : ["price", "sl", "tp"];
  return (
    <form ref={form} className="levels-form" onSubmit={submit}>
      {fields.map((name) => {
        const wrong = refused && unreadable.includes(name);
        const text = typed[name] ?? priceText(levels[name] ?? 0, digits);
        const type = (next: string) => setTyped((before) => ({ ...before, [name]: next }));
        const step = (event: KeyboardEvent) => {
          const steps = { ArrowUp: 1, ArrowDown: -1 }[event.key];
          const price = typedPrice(text, digits);
          if (!steps || !price) return;
          event.preventDefault();
          type(priceText(Math.max(0, price + steps * 10 ** -digits), digits));
        };
        return (
          <Field
            key={name}
            label={names[name]()}
            error={wrong && (name === "price" ? t("Isi harga order.") : t("Isi SL dan TP dengan harga."))}
          >
            {(control) => (
              <input
                {...control}
                name={name}
                inputMode="decimal"
                autoComplete="off"
                placeholder={name === "price" ? undefined : t("Kosong = hapus")}
                value={text}
                onChange={(event) => type(event.target.value)}
                onKeyDown={step}
              />
            )}
          </Field>
        );
      })}
      <Button type="submit" disabled={unreadable.includes("price")}>
        {t("Preview perubahan")}
      </Button>
      {unchanged && <p role="status">{t("Belum ada yang diubah.")}</p>}
    </form>
  );
}
