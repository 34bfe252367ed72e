/*
 * Renders the journal page: a form for a new note above a list that is filtered by account and tag
 * and grows on demand. The list comes from the get_journal tool, whose answer is for one account
 * or for all; the helpers in notes.ts bring both shapes into one before they are drawn. The
 * account on the screen and the one that the form writes to are kept apart, because the form may
 * lag behind while somebody types. A delete goes from the note's button up to the screen, which
 * calls the tool, shows a refusal or offers to put the note back.
 */
import { useEffect, useId, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { JournalTags } from "../../shared/journal.ts";
import { oneLine } from "../../shared/one-line.ts";
import { outsideAiOf } from "../../shared/outside-ai.ts";
import { failed } from "../../shared/result.ts";
import { maskLogin } from "../account/account.ts";
import { useAsShown, useHideAccountNumbers } from "../account/hidden-numbers.ts";
import { AccountSelect, AccountTag, useAccountChoice } from "../account/widgets.tsx";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { useTool } from "../base/data/use-tool.ts";
import { localMoment } from "../base/format.ts";
import { AI_ALLOW, aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Page, PageHead } from "../base/widgets/page.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { offerTakeBack } from "../base/widgets/take-back.tsx";
import { NoteForm } from "./form.tsx";
import { hasOlder, type ShownNote, shownNotes, tagsOf } from "./notes.ts";
import "./screen.css";

/** An AI writes here too. */
const REREAD_MS = 4000;
/**
 * The limit starts here and doubles with each press of the button below the list: 100, 200, 400.
 */
const FIRST_NOTES = 100;

/** The trader's notes. They lie on this computer, so no terminal is needed. */
export function JournalScreen() {
  const { accounts, active, status } = useApp();
  const [journal, setJournal] = useState<readonly JournalTags[]>([]);
  // One journal account that is missing from the app's list is enough to have the choice offer
  // removed accounts too. Until the tags have been read the journal is empty, so this begins as
  // true.
  const others = journal.some(({ account }) => !accounts.some(({ key }) => key === account)) ? "and removed" : true;
  const [choice, choose] = useAccountChoice(others);
  const [tag, setTag] = useState("");
  const [refusal, setRefusal] = useState<string>();
  // Takes the focus when the element that had it goes away; its tabIndex of -1 allows that without
  // making it a tab stop.
  const list = useRef<HTMLElement>(null);
  const [limit, setLimit] = useState(FIRST_NOTES);
  // An empty tag or choice is sent as undefined, not as an empty filter. A larger limit asks for
  // the whole longer list again, not for a next page.
  const { data, error, stale } = useTool(
    "get_journal",
    { tag: tag || undefined, limit, account: choice || undefined },
    REREAD_MS,
  );
  // Undefined until the first answer, so that the line about having no notes doesn't show while
  // nothing is known yet.
  const notes = data && shownNotes(data);
  // "all" names no account to write to, so the form then falls back to the active one, which may
  // be undefined.
  const account = choice && choice !== "all" ? choice : active?.key;
  // An account that becomes active by itself doesn't take the form away from whoever writes in it.
  const [written, setWritten] = useState(account);
  // With written A and chosenAccount A, an active B makes this true: A was replaced without being
  // given up. Once chosenAccount is B as well it is false, and the form follows at once.
  const isReplaced = written === undefined || (written === status?.chosenAccount && written !== active?.key);
  // The focus is read during the render, so a form that was held back follows with the first
  // render after the focus has left it.
  const stays = isReplaced && document.activeElement?.closest(".journal-form");
  // Set during the render, React starts over before it draws the old form. The two are equal then,
  // so this can't loop. The form has `written` as its key: a change mounts a new one, and what the
  // old one held in its state is gone.
  if (written !== account && !stays) setWritten(account);

  // Read with each answer: a note that came or went may have brought or taken a tag.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer tells when
  useEffect(() => {
    // A failed read keeps the tags from before.
    void windowApi.journalTags().then((answer) => answer.ok && answer.data && setJournal(answer.data));
  }, [data]);

  function showSaved(tags: readonly string[]): void {
    // The filter lets go of a new note that it would hide: it would seem lost.
    setTag((before) => (tags.includes(before) ? before : ""));
    // The form wasn't held back, so the focus may stay where it is.
    if (written === account) return;
    // The next note belongs to the account on the screen, whose form is another one.
    list.current?.focus({ preventScroll: true });
    // Moving the focus renders nothing by itself, so the form is switched here.
    setWritten(account);
  }

  async function remove({ id, of }: ShownNote): Promise<void> {
    // The pressed button disappears with its note, so the list takes the focus.
    list.current?.focus({ preventScroll: true });
    // `of` is set only in the list of all accounts; otherwise the note belongs to the account on
    // the screen. A call that throws is turned into a refusal too.
    const answer = await callTool("delete_journal_note", { id, account: of ?? account }).catch(failed);
    // A delete that works also clears the refusal of an earlier one.
    setRefusal(answer.ok ? undefined : answer.error);
    if (!answer.ok) return;
    // Keeps the id and account of this delete, so the note goes back to the right journal even if
    // another account was chosen since. An answer that is ok isn't enough: without `put_back` in
    // it, the note did not return, and that is thrown as an error as well.
    const back = async () => {
      const answer = await callTool("delete_journal_note", { id, account: of ?? account, put_back: true });
      if (!answer.ok) throw new Error(answer.error);
      if (!("put_back" in answer.data && answer.data.put_back)) throw new Error(t("Catatan tidak bisa dikembalikan."));
    };
    offerTakeBack({ text: t("Catatan dihapus."), back, ai: aiConfirm("journal") });
  }

  return (
    <Page className="journal">
      <PageHead title={t("Jurnal")}>
        <AccountSelect value={choice} onChange={choose} away={others} />
        <TagFilter tags={tagsOf(journal, choice === "all" ? choice : account)} tag={tag} onChange={setTag} />
      </PageHead>
      <NoteForm key={written} account={written} onSaved={showSaved} />
      <section ref={list} className="journal-list" aria-label={t("Jurnal")} tabIndex={-1}>
        {error && <ErrorText>{error}</ErrorText>}
        {refusal && <ErrorText>{refusal}</ErrorText>}
        {notes?.length === 0 && (
          <EmptyLine>
            {tag
              ? t("Tidak ada catatan dengan tag {tag}.", { tag })
              : t("Belum ada catatan. Jurnal yang rutin diisi adalah bahan review mingguan.")}
          </EmptyLine>
        )}
        <ul data-stale={stale || undefined}>
          {notes?.map((note) => (
            <Note key={`${note.of} ${note.id}`} note={note} stale={stale} onRemove={remove} />
          ))}
        </ul>
        {data && hasOlder(data, limit) && (
          <Button disabled={stale} onClick={() => setLimit(2 * limit)} {...AI_ALLOW}>
            {t("Tampilkan catatan lebih lama")}
          </Button>
        )}
      </section>
    </Page>
  );
}

/**
 * The empty value stands for no filter.
 */
function TagFilter({ tags, tag, onChange }: { tags: string[]; tag: string; onChange(tag: string): void }) {
  const asShown = useAsShown();
  // An active filter must be shown to be removed, also once its last note is gone: else the journal would seem empty.
  const offered = tag === "" || tags.includes(tag) ? tags : [tag, ...tags];
  // Without tags and without an active filter there is nothing to choose.
  if (offered.length === 0) return null;
  return (
    <label className="account-select">
      Tag
      <select value={tag} onChange={(event) => onChange(event.target.value)}>
        <option value="">{t("Semua")}</option>
        {offered.map((one) => (
          <option key={one} value={one}>
            {asShown(one)}
          </option>
        ))}
      </select>
    </label>
  );
}

/**
 * `note.of` decides how the account is shown: undefined in the list of a single account, where no
 * tag is needed, and a key in the list of all.
 */
function Note({ note, stale, onRemove }: { note: ShownNote; stale: boolean; onRemove(note: ShownNote): void }) {
  const { accounts } = useApp();
  const id = useId();
  const hidden = useHideAccountNumbers();
  const asShown = useAsShown();
  // Finds nothing for a removed account, whose bare key is then shown instead of its tag, and
  // masked if account numbers are hidden.
  const account = accounts.find(({ key }) => key === note.of);
  /** Its account left the list: it can only be read. */
  const isRemoved = note.of !== undefined && !account;
  // The delete buttons all read the same, so aria-describedby ties each one to the text of its
  // note.
  return (
    <li>
      <div className="journal-note-head">
        <time dateTime={note.at}>{localMoment(note.at)}</time>
        <AccountTag a={account} />
        {isRemoved && <span className="journal-tag">{hidden ? maskLogin(note.of!) : note.of}</span>}
        {note.symbol && <b className="journal-symbol">{note.symbol}</b>}
        {note.ticket !== null && <span className="copyable">#{note.ticket}</span>}
        {note.created_by && note.created_by !== "user" && (
          <span className="journal-tag">{t("dibuat {ai}", { ai: outsideAiOf(note.created_by) ?? "AI" })}</span>
        )}
        {note.mode === "DRY_RUN" && <span className="journal-tag">{t("Simulasi")}</span>}
        {note.tags.map((tag) => (
          <span key={tag} className="journal-tag">
            {asShown(tag)}
          </span>
        ))}
        <Button
          kind="quiet"
          small
          {...aiConfirm("journal", oneLine(note.note, 200))}
          aria-describedby={id}
          disabled={stale || isRemoved}
          onClick={() => onRemove(note)}
          {...SINGLE_PRESS}
        >
          {t("Hapus")}
        </Button>
      </div>
      <p id={id} className="copyable">
        {asShown(note.note)}
      </p>
    </li>
  );
}
