/*
 * Shows a handoff note or session summary and lets the user correct it. Both kinds share one
 * record and one form and differ only in their labels and in the tool that would save them anew.
 * The form works on text, with lists as one entry per line, and turns it back into lists when
 * sending. Saving first checks whether the note changed since the user last saw it; only an
 * unchanged one is sent.
 */
import { useState } from "react";
import { z } from "zod";
import { type Phrase, t } from "../../../../shared/i18n/t.ts";
import { isFor } from "../../../../shared/refusals/refusals.ts";
import { failed } from "../../../../shared/result.ts";
import { useAsShown } from "../../../account/hidden-numbers.ts";
import { callTool } from "../../../base/data/call-tool.ts";
import { givenPriceText } from "../../../base/format.ts";
import { digitsOf } from "../../../base/price-digits.ts";
import { useAccountKey } from "../../../base/state/account-key.ts";
import { isOvertaken, UnsentEdits, useEdits } from "../../../base/state/edits.ts";
import { Field } from "../../../base/widgets/field.tsx";
import { useAttempt } from "./attempt.ts";
import { authorText, factsLine, momentText } from "./facts.ts";
import { EditableItem, EditForm, type Editing, Passage } from "./parts.tsx";
import type { ContextNote } from "./records.ts";

/**
 * Keyed by the note's kind; `satisfies` checks that each kind is present while the exact phrases
 * keep their types.
 */
const WORDS = {
  handoff: {
    decisions: "Keputusan",
    open: "Belum diputuskan",
    goalField: "Tujuan",
    decisionsField: "Keputusan yang sudah diambil (satu per baris)",
    openField: "Belum diputuskan (satu per baris)",
  },
  summary: {
    decisions: "Yang dikerjakan",
    open: "Langkah berikutnya",
    goalField: "Tentang sesi ini",
    decisionsField: "Yang dikerjakan (satu per baris)",
    openField: "Langkah berikutnya (satu per baris)",
  },
} as const satisfies Record<ContextNote["kind"], Record<string, Phrase>>;

/** A handoff note, or the summary of a session. */
export function ContextNoteCard({ note, ...editing }: { note: ContextNote } & Editing) {
  const words = WORDS[note.kind];
  const asShown = useAsShown();
  const facts = factsLine(
    momentText(note.created_at),
    authorText(note.created_by),
    note.edited_by_user && t("sudah Anda sunting"),
    note.prices.map(({ symbol, bid }) => `${symbol} ${givenPriceText(bid, digitsOf(symbol))}`).join(", "),
  );
  const factsAbove = <p className="context-facts">{facts}</p>;
  // The facts line is repeated above the form, so date and author can also be read while editing.
  const form = (
    <div className="settings-block">
      {factsAbove}
      <NoteForm note={note} hasLeft={editing.hasLeft} onClose={() => editing.onOpen(false)} />
    </div>
  );
  return (
    <EditableItem what="note" id={note.id} form={form} {...editing}>
      <div>
        {factsAbove}
        {note.goal && <p className="context-goal">{asShown(note.goal)}</p>}
      </div>
      <Passage name={t(words.decisions)} content={note.decisions} />
      <Passage name={t("Status terakhir")} content={note.status} />
      <Passage name={t(words.open)} content={note.open} />
    </EditableItem>
  );
}

/**
 * Blank lines are dropped and the rest trimmed: " a ", an empty line and "b" become two entries,
 * "a" and "b".
 */
const linesOf = (text: string): string[] =>
  text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);

const noteFields = z.object({ goal: z.string(), decisions: z.string(), status: z.string(), open: z.string() });
type NoteFields = z.infer<typeof noteFields>;
/**
 * The schema is partial, so what is kept may hold just some of the fields.
 */
const unsentNote = new UnsentEdits("context-note", noteFields.partial());

/**
 * Counterpart of `linesOf`. The fixed key order matters too, because `save` compares two of these
 * as JSON text.
 */
const fieldsOf = ({ goal, decisions, status, open }: ContextNote): NoteFields => ({
  goal,
  decisions: decisions.join("\n"),
  status,
  open: open.join("\n"),
});

interface NoteFormProps extends Pick<Editing, "hasLeft"> {
  note: ContextNote;
  onClose(): void;
}

function NoteForm({ note, hasLeft, onClose }: NoteFormProps) {
  const attempt = useAttempt();
  const account = useAccountKey();
  const words = WORDS[note.kind];
  // Follows the note on every render, while `seen` stays at the version the user has been shown. A
  // difference between them reveals a change made meanwhile.
  const stored = fieldsOf(note);
  const [seen, setSeen] = useState(stored);
  const [overtaken, setOvertaken] = useState(0);
  const edits = useEdits(unsentNote, seen, String(note.id));
  const field = (name: keyof NoteFields, label: Phrase, rows: number) => (
    <Field label={t(label)}>
      {(control) => (
        <textarea
          {...control}
          rows={rows}
          value={edits.form[name]}
          onChange={({ target }) => edits.change({ [name]: target.value })}
        />
      )}
    </Field>
  );
  // Tries to correct the existing note first. Only when it is no longer on the account, and the
  // user was told so through `hasLeft`, is the text saved as a new note; every other answer is
  // returned as it is.
  async function send() {
    const { goal, status } = edits.form;
    const [decisions, open] = [linesOf(edits.form.decisions), linesOf(edits.form.open)];
    const correction = { id: note.id, goal, status, decisions, open_questions: open };
    const corrected = await callTool("update_context_note", { account, ...correction });
    // Its user has read that it may have been deleted.
    if (corrected.ok || !hasLeft || !isFor(corrected.why, "not_on_account")) return corrected;
    const anew = { account, status, symbols: note.symbols };
    // The summary tool uses other names for the same fields: goal becomes `about`, decisions
    // `done` and open `next`.
    return note.kind === "handoff"
      ? callTool("save_handoff", { ...anew, goal, decisions, open_questions: open })
      : callTool("save_session_summary", { ...anew, about: goal, done: decisions, next: open });
  }
  const save = async () => {
    // All that is saved here counts as the user's words, so they first read what an AI has written in it meanwhile.
    if (JSON.stringify(stored) !== JSON.stringify(seen) || isOvertaken(stored, edits.edits)) {
      // Takes the new version as seen, so the next save passes the comparison unless the note
      // changes again. If the goal went from A to B meanwhile, the first save stops here and the
      // second is sent.
      setSeen(stored);
      edits.know(stored);
      setOvertaken(overtaken + 1);
      const why = t("Catatan ini diubah saat Anda menyuntingnya, mungkin oleh AI. Periksa isinya, lalu simpan lagi.");
      // Goes through `attempt` as a ready-made failure, so the section shows this text like a
      // tool's refusal, and nothing is sent.
      return attempt<never>(Promise.resolve(failed(why)));
    }
    return attempt(send());
  };
  return (
    <EditForm save={save} onClose={onClose} edits={edits} overtaken={overtaken}>
      {field("goal", words.goalField, 2)}
      {field("decisions", words.decisionsField, 3)}
      {field("status", "Status terakhir", 3)}
      {field("open", words.openField, 2)}
    </EditForm>
  );
}
