import { type KeyboardEvent, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { fixedPriceNote, limitPriceNote } from "../base/limit-price.ts";
import { selectText } from "../base/state/stray-keys.ts";
import { priceText, typedPrice, unreadableFigure } from "../base/typed-price.ts";
import { Field } from "../base/widgets/field.tsx";
import { type LevelChanges, type LevelName, type Levels, levelChanges, type TypedLevels } from "./typed-levels.ts";

/** Kept by who shows the form, so that it outlasts a look at another screen. */
export interface LevelTyping {
  typed: TypedLevels;
  onType(typed: TypedLevels): void;
}

/** What is typed over the levels as they are now; a field that wasn't touched follows them. */
export function useLevelTyping(levels: Levels, digits: number, { typed, onType }: LevelTyping) {
  const [refused, setRefused] = useState(false);
  const { changes, before, unreadable } = levelChanges(levels, typed, digits);
  const anyChange = Object.keys(changes).length > 0;
  const names: LevelName[] = levels.price === undefined ? ["sl", "tp"] : ["price", "sl", "tp"];
  return {
    names,
    digits,
    changes,
    unreadable,
    /** The last try to go on was refused, and there is nothing to go on with. */
    unchanged: refused && unreadable.length === 0 && !anyChange,
    isWrong: (name: LevelName) => refused && unreadable.includes(name),
    textOf: (name: LevelName) => typed[name]?.text ?? priceText(levels[name] ?? 0, digits),
    type: (name: LevelName, text: string) =>
      onType({ ...typed, [name]: { text, before: typed[name]?.before ?? levels[name] ?? 0 } }),
    submit(goOn: (changes: LevelChanges, before: LevelChanges) => void): void {
      const ready = unreadable.length === 0 && anyChange;
      setRefused(!ready);
      if (ready) goOn(changes, before);
    },
  };
}

/** Under the levels of an order that has filled while they were shown: they are its position's now. */
export function filledText(isTyped: boolean, isSent = false): string {
  if (!isTyped) return t("Order ini sudah terisi. SL dan TP di atas milik posisinya.");
  return isSent
    ? t("Order ini sudah terisi. Yang Anda ketik di atas mungkin sudah terkirim.")
    : t("Order ini sudah terisi. Yang Anda ketik di atas belum dikirim.");
}

/** For levels that are being typed, whose order or position isn't there any more. */
export const goneText = (pending: boolean): string =>
  pending ? t("Order ini tidak menunggu lagi.") : t("Posisi ini sudah ditutup.");

const LABELS = { price: () => t("Harga order"), sl: () => "Stop loss", tp: () => "Take profit" };

interface LevelFieldsProps {
  typing: ReturnType<typeof useLevelTyping>;
  /** The field that the person came for. */
  focus: LevelName;
  /** Of a stop-limit order. */
  limitPrice?: number | null;
  /** What an empty stop loss or take profit shows. */
  placeholder: string;
}

/** A field for each level. The arrow keys move a price by one point. */
export function LevelFields({ typing, focus, limitPrice, placeholder }: LevelFieldsProps) {
  const { digits } = typing;
  const first = focus === "price" && limitPrice !== undefined ? "sl" : focus;
  return typing.names.map((name) => {
    const text = typing.textOf(name);
    const step = (event: KeyboardEvent) => {
      const steps = { ArrowUp: 1, ArrowDown: -1 }[event.key];
      const price = typedPrice(text, digits);
      if (!steps || !price) return;
      event.preventDefault();
      typing.type(name, priceText(Math.max(0, price + steps * 10 ** -digits), digits));
    };
    const isRead = typedPrice(text, digits) !== undefined;
    const problem = name === "price" && isRead ? t("Isi harga order.") : unreadableFigure();
    const isTrigger = name === "price" && limitPrice !== undefined;
    const hint = isTrigger && `${limitPriceNote(limitPrice, digits)}. ${fixedPriceNote()}`;
    return (
      <Field
        key={name}
        label={isTrigger ? t("Harga trigger") : LABELS[name]()}
        hint={hint}
        error={typing.isWrong(name) && problem}
      >
        {(control) => (
          <input
            {...control}
            name={name}
            disabled={isTrigger}
            data-autofocus={name === first || undefined}
            inputMode="decimal"
            autoComplete="off"
            placeholder={name === "price" ? undefined : placeholder}
            value={text}
            onFocus={selectText}
            onChange={(event) => typing.type(name, event.target.value)}
            onKeyDown={step}
          />
        )}
      </Field>
    );
  });
}
