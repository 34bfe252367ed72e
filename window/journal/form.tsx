/*
 * Lets the user write one journal note and saves it through the add_journal_note tool. Typing goes
 * into a draft kept per account; submitting turns the draft into a note, checks it, and sends it
 * only if no problem is found. A failure leaves the draft in place with a message, while a success
 * hands the saved tags to the parent and clears the form.
 */
import { type ChangeEvent, type FormEvent, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { Unsent, useUnsent } from "../base/state/unsent.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Field } from "../base/widgets/field.tsx";
import { LimitedArea } from "../base/widgets/limited-text.tsx";
import { EMPTY_DRAFT, MAX_NOTE, noteDraft, noteOf, noteProblem } from "./notes.ts";

/**
 * Shared by the hook that reads the draft and by the forget call after saving, so both act on the
 * same store.
 */
const unsentNote = new Unsent("note", noteDraft);

interface NoteFormProps {
  /**
   * When undefined, the form names the active account as its target, but the tool still receives
   * undefined.
   */
  account: string | undefined;
  onSaved(tags: readonly string[]): void;
}

export function NoteForm({ account, onSaved }: NoteFormProps) {
  const { accounts, active, connected } = useApp();
  const [draft, setDraft] = useUnsent(unsentNote, () => EMPTY_DRAFT, account);
  const [message, setMessage] = useState<string>();
  const [saving, setSaving] = useState(false);
  /** Nothing has been typed since. */
  const [saved, setSaved] = useState<ToolAnswer<"add_journal_note">>();
  const target = accounts.find(({ key }) => key === (account ?? active?.key));
  /** Its ticket was another account's. */
  const elsewhere = saved && accounts.find(({ key }) => key === saved.account && key !== target?.key);

  async function save(event: FormEvent): Promise<void> {
    event.preventDefault();
    // The button stays enabled during the call, so without this a second submit would save the
    // note twice.
    if (saving) return;
    const note = noteOf(draft);
    const problem = noteProblem(note);
    // A second Enter is for the note that has just been saved.
    if (problem) return saved ? undefined : setMessage(problem);
    setSaving(true);
    // A rejected call becomes an ordinary failed answer here; otherwise the lines below would be
    // skipped and the fields would stay read-only.
    const answer = await callTool("add_journal_note", { ...note, account }).catch(failed);
    setSaving(false);
    setMessage(answer.ok ? undefined : answer.error);
    if (!answer.ok) return;
    onSaved(answer.data.tags);
    unsentNote.forget(account);
    // The symbol is carried over, for a further note on the same one.
    setDraft({ ...EMPTY_DRAFT, symbol: draft.symbol });
    setSaved(answer.data);
  }

  // Fields are read-only during the call, because the reset after a success would wipe anything
  // typed meanwhile.
  const typed = (name: keyof typeof draft) => ({
    value: draft[name],
    readOnly: saving,
    onChange(event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) {
      setMessage(undefined);
      setSaved(undefined);
      setDraft((before) => ({ ...before, [name]: event.target.value }));
    },
  });
  return (
    <form className="journal-form" aria-labelledby="journal-form" noValidate onSubmit={save} {...aiConfirm("journal")}>
      <h2 id="journal-form">{t("Catatan baru")}</h2>
      <Field label={t("Catatan")}>
        {(control) => (
          <LimitedArea
            {...control}
            {...typed("note")}
            rows={4}
            most={MAX_NOTE}
            placeholder={t("Kenapa masuk, apa rencananya, apa yang dipelajari.")}
          />
        )}
      </Field>
      <div className="journal-form-row">
        <Field label={t("Simbol")}>
          {(control) => <input {...control} {...typed("symbol")} placeholder={t("Opsional")} />}
        </Field>
        <Field label="Ticket">
          {(control) => <input {...control} {...typed("ticket")} inputMode="numeric" placeholder={t("Opsional")} />}
        </Field>
        <Field label="Tag">{(control) => <input {...control} {...typed("tags")} placeholder="breakout, fomc" />}</Field>
      </div>
      <div className="journal-form-foot">
        <Button kind="main" type="submit">
          {t("Simpan catatan")}
        </Button>
        {accounts.length > 1 && target && <p>{t("Disimpan untuk akun {label}.", { label: target.label })}</p>}
        {!connected && <p>{t("Jurnal tersimpan di laptop ini, tidak butuh EA.")}</p>}
      </div>
      {elsewhere && (
        <p role="status">{t("Tersimpan di akun {label}, karena ticketnya dari sana.", { label: elsewhere.label })}</p>
      )}
      {message && <ErrorText>{message}</ErrorText>}
    </form>
  );
}
