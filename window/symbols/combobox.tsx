import { type InputHTMLAttributes, type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { Floating } from "../base/widgets/floating.tsx";
import { ON_TOP } from "../base/widgets/on-top.tsx";
import { queryOf, suggestions } from "./rows.ts";
import { FAR_SEARCH_MIN, useBrokerSearch, useSymbolList } from "./use-symbols.ts";
import "./combobox.css";

interface SymbolComboboxProps {
  /** The typed text. */
  value: string;
  /** Gets the typed text in capitals and, without `onPick`, the chosen symbol. */
  onChange(text: string): void;
  /** Gets the chosen symbol; Enter then never submits the form around. */
  onPick?(symbol: string): void;
  /** Whether the broker has a symbol of this name; none for an empty name and while that isn't known. */
  onKnown?(known: boolean | undefined): void;
  onBlur?(): void;
  autoFocus?: boolean;
  placeholder?: string;
  disabled?: boolean;
  /** Further attributes of the input, such as its accessible name. */
  inputProps?: Omit<InputHTMLAttributes<HTMLInputElement>, "onFocus" | "onBlur" | "onKeyDown">;
}

/** A field for a symbol's name, with suggestions while it is typed. */
export function SymbolCombobox(props: SymbolComboboxProps) {
  const { value, onChange, onPick, onKnown, onBlur, autoFocus = false, disabled = false, inputProps } = props;
  const id = useId();
  const { rows, suffix } = useSymbolList();
  const [open, setOpen] = useState(false);
  const [at, setAt] = useState(0);

  const query = queryOf(value);
  const found = useBrokerSearch(value, suffix);
  const isNamed = ({ base }: { base: string }) => base.toLowerCase() === query;
  const watched = rows.some(isNamed);
  const pending = rows.length === 0 || (query.length >= FAR_SEARCH_MIN && !watched && !found);
  const known = query === "" || pending ? undefined : watched || (found ?? []).some(isNamed);
  const tellKnown = useRef(onKnown);
  tellKnown.current = onKnown;
  useEffect(() => tellKnown.current?.(known), [known]);

  const list = suggestions(rows, found ?? [], query);
  const marked = Math.min(at, list.length - 1);
  const complete = list.length === 1 && list[0].base === value;
  const shown = open && list.length > 0 && !complete;

  const close = () => setOpen(false);
  const choose = (symbol: string) => {
    (onPick ?? onChange)(symbol);
    close();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const marks = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (marks && shown) {
      event.preventDefault();
      setAt((marked + marks + list.length) % list.length);
    } else if (event.key === "Enter" && onPick) {
      event.preventDefault();
      if (open && list.length > 0) choose(list[marked].base);
    } else if (event.key === "Enter" && shown && list[marked].base !== value) {
      event.preventDefault();
      choose(list[marked].base);
    }
  };
  return (
    <div className="symbol-combobox">
      <input
        role="combobox"
        aria-expanded={shown}
        aria-controls={`${id}-list`}
        aria-autocomplete="list"
        aria-activedescendant={shown ? `${id}-${marked}` : undefined}
        placeholder={props.placeholder ?? t("Cari simbol, mis. XAUUSD")}
        autoComplete="off"
        spellCheck={false}
        // biome-ignore lint/a11y/noAutofocus: the caller opens the field to be typed into
        autoFocus={autoFocus}
        disabled={disabled}
        value={value}
        onChange={(event) => {
          onChange(event.target.value.toUpperCase());
          setOpen(true);
          setAt(0);
        }}
        {...inputProps}
        onFocus={() => setOpen(true)}
        onBlur={({ relatedTarget }) => {
          // A question about an AI's choice only borrows the focus, and the choice must still be there afterwards.
          if (relatedTarget?.closest(ON_TOP)) return;
          close();
          onBlur?.();
        }}
        onKeyDown={onKeyDown}
      />
      {shown && (
        <Floating
          id={`${id}-list`}
          role="listbox"
          aria-label={t("Pilih simbol")}
          className="symbol-combobox-list"
          onClose={close}
        >
          {list.map(({ base, description }, i) => (
            // biome-ignore lint/a11y/useFocusableInteractive: the input keeps the focus
            // biome-ignore lint/a11y/useKeyWithClickEvents: the input has the keys
            <div
              key={base}
              id={`${id}-${i}`}
              role="option"
              aria-selected={i === marked}
              onPointerMove={() => setAt(i)}
              onMouseDown={(event) => event.preventDefault()}
              onClick={(event) => {
                // Otherwise a label around the field would pass the click on to it.
                event.preventDefault();
                choose(base);
              }}
            >
              <b>{base}</b> <span>{description}</span>
            </div>
          ))}
        </Floating>
      )}
      {open && list.length === 0 && !pending && query.length >= FAR_SEARCH_MIN && (
        <Floating passive role="status" className="symbol-combobox-list" onClose={close}>
          {t("Tidak ada simbol yang cocok di broker akun ini.")}
        </Floating>
      )}
    </div>
  );
}
