/*
 * Shows a script's code in a textarea beside a gutter of line numbers. The parent owns the text:
 * an edit goes out through onChange and comes back as the code prop, from which the numbers are
 * counted anew. The textarea's scroll position is copied to the gutter through a ref, and wrapping
 * is off, so that each number stays beside its line.
 */
import { type KeyboardEvent, useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";

interface CodeAreaProps {
  code: string;
  /** Marked in the margin; from 1. */
  faultyLine: number | undefined;
  onChange(code: string): void;
}

/** Indents all lines of a selection that has several. Shift+Tab still leaves the field. */
function indent(event: KeyboardEvent<HTMLTextAreaElement>): void {
  if (event.key !== "Tab" || event.shiftKey) return;
  event.preventDefault();
  const { value, selectionStart, selectionEnd } = event.currentTarget;
  const several = value.slice(selectionStart, selectionEnd).includes("\n");
  // Several lines are taken from the start of the first: with 4 to 7 selected in "ab\ncd\nef",
  // from is 3, and "cd\ne" becomes "  cd\n  e".
  const from = several ? value.lastIndexOf("\n", selectionStart - 1) + 1 : selectionStart;
  // The lookahead passes over empty lines, which would else get trailing spaces. Within one line,
  // the two spaces replace what is selected.
  const text = several ? value.slice(from, selectionEnd).replace(/^(?=.)/gm, "  ") : "  ";
  event.currentTarget.setSelectionRange(from, selectionEnd);
  // Text that is inserted in another way can't be undone by the user.
  document.execCommand("insertText", false, text);
  if (several) event.currentTarget.setSelectionRange(from, from + text.length);
}

export function CodeArea({ code, faultyLine, onChange }: CodeAreaProps) {
  const gutter = useRef<HTMLDivElement>(null);
  const numbers = code.split("\n").map((_, i) => i + 1);
  return (
    <div className="script-code">
      <div ref={gutter} aria-hidden>
        {numbers.map((line) => (
          <div key={line} data-faulty={line === faultyLine || undefined}>
            {line}
          </div>
        ))}
      </div>
      <textarea
        aria-label={t("Kode script")}
        wrap="off"
        spellCheck={false}
        value={code}
        onChange={({ target }) => onChange(target.value)}
        onKeyDown={indent}
        onScroll={({ currentTarget }) => gutter.current?.scrollTo({ top: currentTarget.scrollTop })}
      />
    </div>
  );
}
