/*
 * Exercises the context store against an in-memory database, through its public methods alone. The
 * store asks for the account on each call, so a test switches accounts by assigning `account` and
 * goes on with the same store. The `changed` mock counts the writes that were announced, which
 * shows that refused calls write nothing. The tests cover limits, the user's word against an AI's,
 * the approval of single versions, and the separation of accounts.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { latelySince, MAX_ATTACHMENT, MAX_ATTACHMENTS, MAX_NOTES, MAX_PREFERENCES } from "./records.ts";
import { ContextStore } from "./store.ts";

let account: string | undefined;
let store: ContextStore;
const changed = vi.fn();
const GRID = { name: " Grid ", symbol: "XAUUSD", side: "BUY" } as const;
const FILE = { name: "a.txt", content: "x" };

// A new database for each test also restarts the ids, and the messages with "strategy 1" and "note
// 1" below rely on that.
beforeEach(() => {
  account = "A";
  changed.mockReset();
  store = new ContextStore(":memory:", () => account, changed);
});

test("the oldest note of an account and kind gives way, and no other", () => {
  const summary = store.addNote("summary", { goal: "kept" }, "mcp");
  account = "B";
  const foreign = store.addNote("handoff", { goal: "kept" }, "mcp");
  account = "A";
  // Runs 201 times, from n0 to n200, so exactly one note is too many and n0 has to go. The summary
  // and the note of account B are older still, but don't count towards this list.
  for (let i = 0; i <= MAX_NOTES; i++) store.addNote("handoff", { goal: `n${i}` }, "mcp");
  const notes = store.notes("handoff", 999);
  expect([notes.length, notes[0].goal, notes.at(-1)?.goal]).toEqual([MAX_NOTES, "n200", "n1"]);
  expect(store.notes("summary")).toEqual([summary]);
  account = "B";
  expect(store.notes("handoff")).toEqual([foreign]);
});

test("a correction keeps what it leaves out, and the user's mark stays", () => {
  const prices = [{ symbol: "XAUUSD", bid: 1, ask: 2 }];
  const note = store.addNote("handoff", { goal: " g ", decisions: [" a ", " "], prices, strategy_id: 3 }, "chat");
  expect(note).toMatchObject({ goal: "g", decisions: ["a"], edited_by_user: false });
  // An undefined field counts as left out, so the goal stays "g". An empty string, as in the
  // refused call further down, does replace what was there.
  store.updateNote(note.id, { status: "mine", goal: undefined }, true);
  const at = new Date("2030-01-01");
  expect(store.updateNote(note.id, { open: ["q"] }, false, at)).toEqual({
    ...note,
    status: "mine",
    open: ["q"],
    updated_at: at.toISOString(),
    edited_by_user: true,
  });
  // The refusal comes before any write, so the listener has heard of three calls: one addNote and
  // two updateNote.
  expect(() => store.updateNote(note.id, { goal: "", status: " " }, true)).toThrow("at least its goal or its status");
  expect(changed).toHaveBeenCalledTimes(3);
});

test("of a corrected note only what its user has written there counts as their words, for two weeks", () => {
  account = "words";
  const { id } = store.addNote("handoff", { goal: "Gold", status: "No trades yet.", decisions: ["Buy"] }, "mcp");
  const at = new Date(Date.now() - 60_000);
  // "No trades yet." stood there before and stays the AI's. "Ask me first." and "Only 0.01 lot"
  // are new and become the user's; the point in 0.01 ends no sentence, as no space follows it.
  store.updateNote(id, { status: "No trades yet. Ask me first.", decisions: ["Only 0.01 lot"] }, true, at);
  // The AI's change removes one of the user's two sentences and adds a goal of its own. Only "Ask
  // me first." is left as theirs, still with the time at which they wrote it.
  store.updateNote(id, { goal: "No gold", decisions: [] }, false);
  expect(store.wordsInNotes("words")).toEqual([{ text: "Ask me first.", at: at.toISOString() }]);
  // Fifteen days ahead, the two weeks begin one day from now, which is after the sentence was
  // written.
  expect([store.wordsInNotes("words", latelySince(Date.now() + 15 * 86_400_000)), store.wordsInNotes("other")]).toEqual(
    [[], []],
  );
});

test("a key stands once for all accounts and once for one; a full list still takes a new text", () => {
  const all = store.setPreference({ key: " Default SL/TP! ", text: "none" }, "mcp");
  const own = store.setPreference({ key: "default-sl-tp", text: "always", applies_to: "account" }, "mcp");
  expect(store.preferences()).toMatchObject([{ key: "default-sl-tp", applies_to: "all" }, { applies_to: "account" }]);
  // With the two above, these 48 make 50, the most that one account may see.
  for (let i = 2; i < MAX_PREFERENCES; i++)
    store.setPreference({ key: `k${i}`, text: "t", applies_to: "account" }, "mcp");
  expect(() => store.setPreference({ key: "more", text: "t" }, "mcp")).toThrow("already 50 preferences");
  expect(() => store.setPreference({ key: "!!", text: "t" }, "mcp")).toThrow("needs a key and its text");
  // The key exists both for all accounts and for this one. Without applies_to the shared one is
  // meant, and replacing its text is allowed although the list is full.
  const { replaced, ...now } = store.setPreference({ key: all.key, text: "new" }, "user");
  expect(replaced).toEqual({ text: "none", created_by: "mcp" });
  expect(now).toMatchObject({ id: all.id, text: "new", created_by: "user", created_at: all.created_at });
  account = "B";
  expect(store.preferences()).toEqual([now]);
  // From account B the id of A's own preference finds nothing, while the shared one is found by
  // its key in any case and with spaces around it.
  expect([store.removePreference(own.id), store.removePreference(" Default-SL-TP")]).toEqual([false, true]);
});

test("an approval belongs to one version", () => {
  const { id } = store.saveStrategy(GRID, "chat");
  expect(() => store.setStrategyStatus(id, "running", "mcp")).toThrow(
    "not approved yet (version 1): it cannot be running",
  );
  expect(() => store.setStrategyStatus(id, "approved", "mcp", " ")).toThrow("needs approval_note");
  store.setStrategyStatus(id, "approved", "mcp", "said yes");
  // Retired by an AI, the strategy gets no withdrawal mark. Only a mark set by the user would stop
  // an AI from approving it later.
  store.setStrategyStatus(id, "retired", "mcp");
  expect(store.strategies()).toEqual([]);
  store.setStrategyStatus(id, "approved", "user", "pressed");
  // An AI may set the status again, but the note and name of the user's approval stay, as the next
  // check shows.
  store.setStrategyStatus(id, "approved", "mcp", "said yes again");
  store.setStrategyStatus(id, "running", "mcp");
  expect(store.strategies({ symbols: ["xauusd"] })).toMatchObject([
    { name: "Grid", approval_note: "pressed", approved_by: "user" },
  ]);

  const approved = store.needStrategy(id);
  const second = store.saveStrategy({ ...GRID, id, params: { step: 25 } }, "mcp");
  expect(second).toMatchObject({
    version: 2,
    status: "draft",
    approved_at: null,
    approval_note: null,
    approved_by: null,
    was_approved: true,
  });
  expect(store.strategies()).toEqual([{ ...approved, draft_version: 2, updated_at: expect.any(String) }]);
  expect(store.strategies({ status: "draft" })).toHaveLength(1);
  expect(() => store.setStrategyStatus(id, "running", "mcp", "", 2)).toThrow("(version 2)");
  // No version is named, so the approval is meant for draft 2. An AI can't put that in the place
  // of version 1, which the user approved.
  expect(() => store.setStrategyStatus(id, "approved", "mcp", "said yes")).toThrow("approved this strategy themselves");
  // Retiring the draft only drops it: version 1 goes on running.
  store.setStrategyStatus(id, "retired", "user", "", 2);
  expect(store.strategies()).toMatchObject([{ version: 1, draft_version: null, status: "running" }]);

  store.saveStrategy({ ...GRID, id, params: { step: 50 } }, "mcp");
  // The dropped draft keeps its number, so this save became version 3. An approval that still
  // names 2 is refused, since its sender hasn't seen the newest text.
  expect(() => store.setStrategyStatus(id, "approved", "user", "pressed", 2)).toThrow("is at version 3 now, not 2");
  store.setStrategyStatus(id, "approved", "user", "pressed", 3);
  expect(store.strategies()).toMatchObject([
    { version: 3, draft_version: null, status: "approved", params: { step: 50 }, approved_version: 3 },
  ]);
  expect(store.strategyVersions(id)).toMatchObject([{ saved_by: "chat" }, { params: { step: 25 } }, { version: 3 }]);
});

test("what the user paused or retired, only they take up again", () => {
  const { id } = store.saveStrategy(GRID, "chat");
  store.setStrategyStatus(id, "approved", "user", "pressed");
  store.setStrategyStatus(id, "paused", "mcp");
  store.setStrategyStatus(id, "running", "mcp");
  for (const status of ["paused", "retired"] as const) {
    store.setStrategyStatus(id, status, "user");
    // Setting it back to draft is allowed to an AI but doesn't lift the user's mark, so this is no
    // way round to approving or running it.
    store.setStrategyStatus(id, "draft", "mcp");
    for (const again of ["approved", "running"] as const) {
      expect(() => store.setStrategyStatus(id, again, "mcp", "said yes")).toThrow(
        "the user paused or retired strategy",
      );
    }
    // Once the user takes it up the mark is gone, and an AI may set the status again.
    store.setStrategyStatus(id, "running", "user");
    expect(store.setStrategyStatus(id, "running", "mcp")).toMatchObject({ status: "running", withdrawn_at: null });
  }
});

test("attachments keep their bounds, are listed without content, and go with their strategy", () => {
  const { id } = store.saveStrategy(GRID, "chat");
  const content = "x".repeat(MAX_ATTACHMENT);
  const file = store.attach(id, { name: "../a\\b", kind: " CSV", content }, "chat");
  expect(file).toMatchObject({ name: ".._a_b", kind: "csv", bytes: MAX_ATTACHMENT, note: null, version: 1 });
  expect(store.needStrategy(id).attachments).toEqual([file]);
  expect(file).not.toHaveProperty("content");
  expect(store.attachment(file.id)).toEqual({ ...file, content });
  expect(() => store.attach(id, { ...FILE, content: `${content}x` }, "chat")).toThrow("this one has 400001");
  // Adds 39 to the one that was stored; the file that was too long took no place.
  for (let i = 1; i < MAX_ATTACHMENTS; i++) store.attach(id, FILE, "chat");
  expect(() => store.attach(id, FILE, "chat")).toThrow("already has 40 attachments");
  expect(store.removeStrategy(id)).toBe(true);
  expect([store.attachment(file.id), store.strategyVersions(id)]).toEqual([undefined, []]);
});

test.each(["B", undefined])("for account %s nothing of another's is there", (other) => {
  const { id } = store.saveStrategy(GRID, "chat");
  const file = store.attach(id, FILE, "chat");
  const note = store.addNote("handoff", { goal: "g" }, "chat");
  // Forgets the calls made while setting up, so that the last check sees only what the other
  // account caused.
  changed.mockReset();
  account = other;
  expect([store.getStrategy(id), store.attachment(file.id), store.getNote(note.id)].filter(Boolean)).toEqual([]);
  expect([...store.strategies({ status: "all" }), ...store.strategyVersions(id), ...store.notes("handoff")]).toEqual(
    [],
  );
  expect([store.removeStrategy(id), store.removeAttachment(file.id), store.removeNote(note.id)]).not.toContain(true);
  // Without an account the save stops before it looks for the id, hence the two messages.
  expect(() => store.saveStrategy({ ...GRID, id }, "chat")).toThrow(
    other ? "no strategy 1" : "no account is connected",
  );
  expect(() => store.updateNote(note.id, {}, true)).toThrow("no note 1 on this account");
  expect(changed).not.toHaveBeenCalled();
});
