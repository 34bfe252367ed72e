/*
 * Draws the two boxes that open beside the list: the form for a name and the question before a
 * deletion. Both are drawn while a field of session.state asks for them, so closing means clearing
 * that field, form or deleting. Each hands the same close to its layer and to its cancel button,
 * and leaves the actual work to the session.
 */
import { type FormEvent, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_WATCHLIST_NAME } from "../../shared/watchlists.ts";
import { selectText } from "../base/state/stray-keys.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { useBorrowedFocus } from "../base/widgets/focus.ts";
import { useLayer } from "../base/widgets/layers.ts";
import { LimitedInput } from "../base/widgets/limited-text.tsx";
import type { ListNameForm, WatchlistSession } from "./session.ts";

interface NameFormProps {
  session: WatchlistSession;
  form: ListNameForm;
  /** The chart's symbol. */
  current: string;
  /**
   * The shown list in its own order, untouched by filters or column sorting.
   */
  symbols: readonly string[];
}

/**
 * One form for four modes: new, rename, copy and from-mw. The typed name lives in session.state,
 * not here, and each keystroke writes a whole form, so mode has to be carried along. The panel
 * keys this component by mode, so a change of mode mounts it afresh.
 */
export function NameForm({ session, form: { mode, name }, current, symbols }: NameFormProps) {
  const box = useRef<HTMLFormElement>(null);
  const close = () => session.state.patch({ form: undefined });
  useLayer("beside", box, close);
  // The selector picks the name field within the box, so typing can begin at once.
  useBorrowedFocus(box, "input");

  // Keeps the browser from loading the page anew. The form doesn't close itself here; it stays
  // until state.form is cleared.
  function submit(event: FormEvent): void {
    event.preventDefault();
    // A new list starts with the chart's symbol alone, while the other modes pass on the shown
    // symbols. The name isn't passed, as the session has it in its state.
    void session.submitForm(mode === "new" ? [current] : symbols);
  }

  return (
    <form ref={box} className="watchlist-box" onSubmit={submit} {...aiConfirm("watchlist")}>
      <div className="watchlist-line">
        <LimitedInput
          placeholder={t("Nama watchlist")}
          aria-label={t("Nama watchlist")}
          most={MAX_WATCHLIST_NAME}
          value={name}
          onFocus={selectText}
          onChange={({ target }) => session.state.patch({ form: { mode, name: target.value } })}
        />
        <Button kind="main" type="submit" disabled={!name.trim()}>
          {mode === "rename" ? t("Simpan") : t("Buat")}
        </Button>
        <Button onClick={close}>{t("Batal")}</Button>
      </div>
      {mode === "new" && (
        <p className="watchlist-hint">
          {t("Dimulai dengan {symbol}; simbol lain bisa ditambahkan setelahnya.", { symbol: current })}
        </p>
      )}
      {mode === "from-mw" && (
        <p className="watchlist-hint">
          {t("Berisi {n} simbol Market Watch yang tampil sekarang.", { n: symbols.length })}
        </p>
      )}
    </form>
  );
}

/**
 * The name serves the question only. deleteShown takes none and works on the list that the session
 * shows, so the caller must pass that list's name.
 */
export function DeleteQuestion({ session, name }: { session: WatchlistSession; name: string }) {
  const box = useRef<HTMLFieldSetElement>(null);
  const close = () => session.state.patch({ deleting: false });
  useLayer("beside", box, close);
  useBorrowedFocus(box, "button");
  // Used twice, as the visible text and as the group's label, so both always say the same.
  const question = t('Hapus watchlist "{name}"? Simbolnya tetap ada di MT5.', { name });
  return (
    <fieldset ref={box} className="watchlist-box" aria-label={question} {...aiConfirm("watchlist")}>
      <p>{question}</p>
      <div className="watchlist-line">
        <Button kind="danger" onClick={() => void session.deleteShown()}>
          {t("Hapus")}
        </Button>
        <Button onClick={close}>{t("Batal")}</Button>
      </div>
    </fieldset>
  );
}
