import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import type { JournalTags } from "../../shared/journal.ts";
import type { AnswerForAll, ToolAnswer } from "../base/data/tools.ts";
import { tooLong } from "../base/widgets/limited-text.tsx";

type Notes = ToolAnswer<"get_journal">;

/** In the list of all accounts, `of` is the key of the one that a note came from. */
export type ShownNote = Notes[number] & { of?: string };

/** Newest first. An account that failed to answer adds nothing. */
export function shownNotes(answer: Notes | AnswerForAll<"get_journal">): ShownNote[] {
  if (Array.isArray(answer)) return answer;
  return answer.accounts
    .flatMap(({ account, result = [] }) => result.map((note) => ({ ...note, of: account })))
    .sort((a, b) => b.at.localeCompare(a.at));
}

/** Whether some account answered as many notes as it was asked for. */
export const hasOlder = (answer: Notes | AnswerForAll<"get_journal">, limit: number): boolean =>
  (Array.isArray(answer) ? [answer] : answer.accounts.map(({ result = [] }) => result)).some(
    (notes) => notes.length >= limit,
  );

/** Of the chosen account, or of all. */
export const tagsOf = (journal: readonly JournalTags[], choice: string | undefined): string[] =>
  [...new Set(journal.flatMap(({ account, tags }) => (choice === "all" || choice === account ? tags : [])))].sort();

export const MAX_NOTE = 4000;

export const noteDraft = z.object({ note: z.string(), symbol: z.string(), ticket: z.string(), tags: z.string() });
type Draft = z.infer<typeof noteDraft>;

export const EMPTY_DRAFT: Draft = { note: "", symbol: "", ticket: "", tags: "" };

/** What was typed, as the journal takes it. */
export const noteOf = ({ note, symbol, ticket, tags }: Draft) => ({
  note: note.trim(),
  symbol: symbol.trim() || undefined,
  // Lists show a ticket as #123.
  ticket: ticket.trim() ? Number(ticket.trim().replace(/^#/, "")) : undefined,
  tags: tags
    .split(",")
    .map((tag) => tag.trim())
    .filter(Boolean),
});

/** The tool refuses the same, but in words that are meant for a program. */
export function noteProblem({ note, ticket, tags }: ReturnType<typeof noteOf>): string | undefined {
  if (!note) return t("Tulis catatannya dulu.");
  const long = tooLong(note, MAX_NOTE);
  if (long) return long;
  if (ticket !== undefined && !(Number.isSafeInteger(ticket) && ticket > 0))
    return t("Ticket hanya boleh berisi angka.");
  if (tags.length > 10 || tags.some((tag) => tag.length > 30))
    return t("Paling banyak 10 tag, masing-masing sampai 30 karakter.");
  return undefined;
}
