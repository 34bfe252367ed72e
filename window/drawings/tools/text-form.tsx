/*
 * Shows a quiet button that gives way to a one-field form, and passes the edited text or Fibonacci
 * levels to the owner of the drawing. Input goes through `read`, which makes it readable or
 * rejects it, then `isNew`, which holds back what the drawing already has, and last `onText`.
 * Saving, closing and unmounting share the `answered` flag, so one edit is not reported twice.
 */
import { type FormEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import { type ChartDrawing, MAX_DRAWING_TEXT } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { Button } from "../../base/widgets/button.tsx";
import { useLayer } from "../../base/widgets/layers.ts";
import { LimitedInput } from "../../base/widgets/limited-text.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import { fibLevelsOf, hasFibLevels, parseFibLevels, typedFibLevels } from "../kinds/parts/fib-levels.ts";
import { leftText, typedText } from "../left-text.ts";

interface TextProps {
  drawing: ChartDrawing;
  onText(text: string | null): void;
}

function TextForm({ drawing, onText, onClose }: TextProps & { onClose(): void }) {
  const fib = hasFibLevels(drawing);
  const [first] = useState(fib ? typedFibLevels(fibLevelsOf(drawing)) : (drawing.text ?? ""));
  const [typed, setTyped] = useState(first);
  const [invalid, setInvalid] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const answered = useRef(false);
  const [left] = useState(() => typedText.left(currentAccountKey()));

  // Three outcomes are kept apart: a string is usable text, `null` means the field was emptied,
  // and `undefined` means the levels could not be read.
  const read = (trimmed: string) => (fib && trimmed ? parseFibLevels(trimmed)?.join(" ") : trimmed || null);
  // A note and an icon are nothing but their text.
  const isNew = (text: string | null) =>
    text !== drawing.text && (text !== null || (drawing.kind !== "note" && drawing.kind !== "icon"));

  function type(value: string) {
    setTyped(value);
    const text = read(value.trim());
    // Levels that can't be read yet, as halfway through typing, leave the last readable entry in
    // place. Going back to the drawing's own text clears it.
    if (text !== undefined && drawing.id > 0) left.set(isNew(text) ? { id: drawing.id, text } : undefined);
  }

  /** Answers whether it could be read. */
  function take(): boolean {
    answered.current = true;
    const text = read(leftText(typed));
    if (text === undefined) return false;
    if (isNew(text)) onText(text);
    return true;
  }

  function save(event: FormEvent) {
    event.preventDefault();
    const good = take();
    setInvalid(!good);
    // `take` sets the flag even when it fails. Setting it back to false lets the unmount try again
    // after the text has been corrected but not submitted.
    answered.current = good;
    if (good) onClose();
  }

  // Closing through the layer throws the typed text away: with the flag set, `onLeave` sends
  // nothing.
  useLayer("beside", field, () => {
    answered.current = true;
    onClose();
  });
  // A press on the chart ends the form with the selection, and what was typed is meant to stay.
  const onLeave = useEffectEvent(() => answered.current || (typed !== first && take()));
  // `left` keeps its identity, so the cleanup waits for the unmount; `onLeave` then still sees the
  // latest `typed`.
  useEffect(() => {
    field.current?.focus();
    field.current?.select();
    return () => {
      onLeave();
      left.clear();
    };
  }, [left]);

  const plain = drawing.kind === "note" ? t("Isi catatan") : t("Label (boleh kosong)");
  const rule = t("2 sampai 12 angka dipisah spasi, misalnya 0 0.382 0.5 0.618 1. Kosongkan untuk level bawaan.");
  return (
    <form onSubmit={save}>
      <LimitedInput
        ref={field}
        aria-label={fib ? t("Level Fibonacci, dipisah spasi") : t("Teks gambar")}
        aria-invalid={invalid}
        placeholder={fib ? "0 0.382 0.5 0.618 1" : plain}
        title={fib ? rule : undefined}
        most={MAX_DRAWING_TEXT}
        value={typed}
        onChange={(event) => type(event.target.value)}
      />
      <Button small kind="main" type="submit">
        {t("Simpan")}
      </Button>
      {invalid && (
        <p className="dw-bar-problem loss" role="alert">
          {rule}
        </p>
      )}
    </form>
  );
}

/** A button that gives way to a form for the drawing's text or its Fibonacci levels. */
export function TextControl(props: TextProps) {
  // `left` differs from `shut` only in giving the button focus, so focus returns after the form
  // but isn't taken on first display.
  const [state, setState] = useState<"shut" | "open" | "left">("shut");
  if (state === "open") return <TextForm {...props} onClose={() => setState("left")} />;
  const fib = hasFibLevels(props.drawing);
  return (
    <Tip text={fib ? t("Atur level Fibonacci gambar ini") : t("Ubah teks atau label gambar")}>
      <Button small kind="quiet" autoFocus={state === "left"} onClick={() => setState("open")}>
        {fib ? t("Level") : t("Teks")}
      </Button>
    </Tip>
  );
}
