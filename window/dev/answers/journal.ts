/*
 * Answers the journal with three made-up notes, or none in the scene "empty". Deleting only
 * records the id, and get_journal leaves out recorded ids, so a note can be put back unchanged.
 */
import { scene, type ToolAnswers } from "../fake-api.ts";
import { status } from "./frame.ts";

const WRITTEN = [
  { note: "Waited for the retest of yesterday's high.", symbol: "XAUUSD", ticket: 934_500_360, tags: ["pullback"] },
  { note: "The spread tripled at the release and took my stop.", symbol: "EURUSD", ticket: null, tags: ["news"] },
  { note: "At most three trades a day, and none without a stop.", symbol: null, ticket: null, tags: ["plan"] },
];

/**
 * Newest first: ids 3, 2, 1, written 0, 40 and 80 hours ago.
 */
const notes = (scene("empty") ? [] : WRITTEN).map((written, i) => ({
  ...written,
  id: WRITTEN.length - i,
  at: new Date(Date.now() - i * 40 * 3_600_000).toISOString(),
  account: null,
  created_by: i === 1 ? "chat" : "user",
  mode: i === 1 ? ("DRY_RUN" as const) : ("LIVE" as const),
}));

const deleted = new Set<number>();

export const api = {
  journalTags: async () => ({
    ok: true,
    data: [{ account: status.activeAccount, tags: notes.flatMap(({ tags }) => tags) }],
  }),
};

export const tools: ToolAnswers = {
  get_journal: ({ tag }) =>
    notes.filter(({ id, tags }) => !deleted.has(id) && (tag === undefined || tags.includes(tag))),
  // Putting back is true only if the note was deleted. Set.add returns the set, so removed is
  // always true.
  delete_journal_note: ({ id, put_back }) =>
    put_back ? { put_back: deleted.delete(id) } : { removed: deleted.add(id).has(id) },
};
