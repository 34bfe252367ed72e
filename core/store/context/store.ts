/*
 * Keeps notes, preferences and strategies in SQLite, each item's main content as JSON or text
 * beside columns for its state. Input is cleaned first, then checked against what the account in
 * scope owns, and written in a transaction, after which the listener is told. Deletes and updates
 * by id carry no account condition of their own, so the lookup before them has to stay. Strategies
 * keep a row for the version in use and a history of saved versions; a draft beside an approved
 * version is only a number in that row until its approval copies its text over.
 */
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import { type AccountScope, addColumns, type Db, openDb, sql, tx } from "../db.ts";
import { overlaid } from "../overlaid.ts";
import { cleanAttachment, cleanKey, cleanNote, cleanPreference, cleanStrategy } from "./clean.ts";
import {
  type AttachmentInput,
  type ContextNote,
  latelySince,
  MAX_ATTACHMENTS,
  MAX_NOTES,
  MAX_PREFERENCES,
  type NoteBody,
  type NoteKind,
  type Preference,
  STRATEGY_STATUSES,
  type Strategy,
  type StrategyAttachment,
  type StrategyBody,
  type StrategyInput,
  type StrategyStatus,
  type StrategyVersion,
  type UserWish,
} from "./records.ts";
import { FILE_COLUMNS, FILE_LIST, TABLES } from "./tables.ts";

const MAX_LISTED = 100;
/**
 * The statuses listed by default. Paused is among them, as such a strategy is still approved;
 * draft and retired are not.
 */
const ACTIVE: readonly StrategyStatus[] = ["approved", "running", "paused"];

const NOTE_COLUMNS = "id, kind, data, created_by, created_at, updated_at, edited";
const PREFERENCE_COLUMNS =
  "id, key, text, iif(account IS NULL, 'all', 'account') AS applies_to, created_by, created_at, updated_at";
/**
 * While the approval in force is the user's, approved_version is the current version. Otherwise it
 * is the stored number, which setStrategyStatus notes when a draft replaces a version that the
 * user had approved.
 */
const STRATEGY_COLUMNS = `id, data, version, draft_version, status, approved_at, approval_note, approved_by,
  iif(approved_by = 'user', version, approved_version) AS approved_version, withdrawn_at, created_by, created_at, updated_at`;

/**
 * Rows carry the body as JSON text in `data`; noteOf and #strategyOf spread it into the records
 * that callers get.
 */
type NoteRow = Omit<ContextNote, keyof NoteBody | "edited_by_user"> & { data: string; edited: number };
type StrategyRow = Omit<Strategy, keyof StrategyBody | "attachments"> & { data: string };
type VersionRow = Omit<StrategyVersion, keyof StrategyBody> & { data: string };

interface StrategyQuery {
  status?: StrategyStatus | "active" | "all";
  symbols?: readonly string[];
}

/** All that the user may have written into a note. */
const NOTE_TEXT = `(SELECT group_concat(atom, ' / ')
  FROM json_tree(json_extract(data, '$.goal', '$.decisions', '$.status', '$.open')) WHERE atom <> '')`;

/** What a note says, sentence by sentence. */
const sentencesOf = ({ goal, decisions, status, open }: NoteBody): string[] =>
  [goal, ...decisions, status, ...open].flatMap((text) => text.split(/(?<=[.!?])\s+|\n/)).filter(Boolean);

/**
 * What the user and AI callers leave for later work: notes, standing preferences, and strategies with their versions
 * and files. All is of the account in scope; another account's items are as good as missing. `by` is who writes.
 */
export class ContextStore {
  readonly #db: Db;
  /**
   * Called anew for each operation, so one store follows a change of account.
   */
  readonly #scope: AccountScope;
  readonly #onChanged: () => void;
  readonly #elsewhere: () => UserWish[];

  /** `elsewhere` gives the wishes that another store keeps. */
  constructor(file: string, scope: AccountScope, onChanged = () => {}, elsewhere: () => UserWish[] = () => []) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#onChanged = onChanged;
    this.#elsewhere = elsewhere;
    this.#db.exec(TABLES);
    // The default is an empty JSON array, so json_each in #ownWords yields nothing for notes in
    // which no words of the user were recorded.
    addColumns(this.#db, "context_notes", { own_words: "TEXT NOT NULL DEFAULT '[]'" });
    addColumns(this.#db, "strategies", {
      approved_by: "TEXT",
      approved_version: "INTEGER",
      withdrawn_at: "TEXT",
      draft_version: "INTEGER",
    });
  }

  addNote(kind: NoteKind, input: Partial<NoteBody>, by: string, at = new Date()): ContextNote {
    const account = this.#owner("a note");
    const note = { account, kind, data: JSON.stringify(cleanNote(input)), by, at: at.toISOString() };
    return this.#write(() => {
      const row = sql<NoteRow>(
        this.#db,
        `INSERT INTO context_notes (account, kind, data, created_by, created_at, updated_at)
         VALUES (@account, @kind, @data, @by, @at, @at) RETURNING ${NOTE_COLUMNS}`,
      ).get(note)!;
      // LIMIT -1 means no limit in SQLite, so this skips the 200 highest ids and deletes the rest.
      // It runs in the insert's transaction: with 200 notes present, the 201st pushes out the one
      // with the lowest id.
      sql(
        this.#db,
        `DELETE FROM context_notes WHERE id IN
         (SELECT id FROM context_notes WHERE account = ? AND kind = ? ORDER BY id DESC LIMIT -1 OFFSET ?)`,
      ).run(account, kind, MAX_NOTES);
      return noteOf(row);
    });
  }

  getNote(id: number): ContextNote | undefined {
    const query = `SELECT ${NOTE_COLUMNS} FROM context_notes WHERE id = ? AND account = ?`;
    const row = sql<NoteRow>(this.#db, query).get(id, this.#account);
    return row && noteOf(row);
  }

  /** Newest first. */
  notes(kind: NoteKind, limit = 5): ContextNote[] {
    // A limit of zero or below becomes 1, because SQLite would take a negative one as no limit at
    // all.
    const query = `SELECT ${NOTE_COLUMNS} FROM context_notes WHERE account = ? AND kind = ? ORDER BY id DESC LIMIT ?`;
    return sql<NoteRow>(this.#db, query).all(this.#account, kind, Math.max(1, limit)).map(noteOf);
  }

  /** A note that the user has corrected once stays marked so. */
  updateNote(id: number, change: Partial<Omit<NoteBody, "prices">>, byUser: boolean, at = new Date()): ContextNote {
    const stored = this.getNote(id);
    if (!stored) throw refuse("not_on_account", { what: "note", number: id });
    // The whole result is cleaned again, not just the change: a change that empties both goal and
    // status is refused, and id, kind and times of the stored note stay out of the JSON.
    const note = cleanNote(overlaid(stored, change));
    const before = sentencesOf(stored);
    // The table has to be named, since json_each has an id column as well.
    const own = this.#ownWords("context_notes.id = ?", id);
    // A sentence that is already the user's keeps its first time, whoever saves now. Another
    // becomes theirs only if they are the writer and it wasn't in the note before. Sentences that
    // are gone from the note drop out of the list. If "No trades yet." becomes "No trades yet. Ask
    // me first.", only the second is recorded.
    const words = sentencesOf(note).flatMap((text) => {
      const known = own.find((one) => one.text === text);
      return known ?? (byUser && !before.includes(text) ? { text, at: at.toISOString() } : []);
    });
    // max() lets the mark go from 0 to 1 but never back, so a later change by an AI doesn't clear
    // it.
    const query = `UPDATE context_notes SET data = ?, own_words = ?, updated_at = ?, edited = max(edited, ?) WHERE id = ?
      RETURNING ${NOTE_COLUMNS}`;
    const row = [JSON.stringify(note), JSON.stringify(words), at.toISOString(), Number(byUser), id];
    return this.#write(() => noteOf(sql<NoteRow>(this.#db, query).get(...row)!));
  }

  /**
   * `which` becomes part of the SQL, so it has to be fixed text with its values passed separately.
   * An entry that is a plain string gets the note's updated_at as its time.
   */
  #ownWords(which: string, ...values: unknown[]): { text: string; at: string }[] {
    // An earlier version kept no times.
    const query = `SELECT iif(type = 'object', value ->> 'text', value) AS text,
      iif(type = 'object', value ->> 'at', updated_at) AS at FROM context_notes, json_each(own_words) WHERE ${which}`;
    return sql<{ text: string; at: string }>(this.#db, query).all(...values);
  }

  /** What the user has written of late into the account's notes, without what an AI had written there. */
  wordsInNotes(account: string, since = latelySince()): { text: string; at: string }[] {
    // Times are compared as text, which works because toISOString writes them all in UTC and in
    // one format.
    return this.#ownWords("account = ?", account).filter(({ at }) => at > since);
  }

  removeNote(id: number): boolean {
    // getNote looks within the account and #remove goes by id alone, so the order of the two keeps
    // other accounts' notes from being deleted.
    return this.getNote(id) !== undefined && this.#remove(id, "context_notes WHERE id");
  }

  /** Those for every account and the account's own, in the order in which they were first given. */
  preferences(account = this.#account): Preference[] {
    // With a null account the second condition matches no row, and just the shared preferences are
    // left.
    const query = `SELECT ${PREFERENCE_COLUMNS} FROM preferences WHERE account IS NULL OR account = ? ORDER BY id`;
    return sql<Preference>(this.#db, query).all(account);
  }

  /** Of every account, the latest last. No AI's word is among them. */
  wishes(): UserWish[] {
    // The tests on withdrawn_at put each strategy in exactly one of the last two branches. A
    // strategy without the user's approval has an empty time, which sorts before every date. ORDER
    // BY applies to the whole union.
    const own = sql<UserWish>(
      this.#db,
      `SELECT 'preference' AS what, id, account, text, updated_at AS at FROM preferences WHERE created_by = 'user'
       UNION ALL
       SELECT 'note', id, account, ${NOTE_TEXT}, updated_at FROM context_notes WHERE edited
       UNION ALL
       SELECT 'withdrawn strategy', id, account, concat('#', id, ' ', data ->> 'name'), withdrawn_at FROM strategies
       WHERE withdrawn_at IS NOT NULL
       UNION ALL
       SELECT iif(approved_by = 'user', 'approved strategy', 'strategy'), id, account,
         concat('#', id, ' ', data ->> 'name', iif(approved_by = 'user', ', version ' || version, '')),
         iif(approved_by = 'user', approved_at, '')
       FROM strategies WHERE withdrawn_at IS NULL
       ORDER BY at`,
    ).all();
    return [...own, ...this.#elsewhere()];
  }

  /** Whether this key stands for single accounts alone: a new text that names none is for one of them, too. */
  isOfOneAccount(key: string): boolean {
    // The minimum is 0 as soon as one row is shared, 1 if all rows belong to single accounts, and
    // null if the key is new. Only 1 counts, so a new key goes to all accounts.
    const query = "SELECT min(account IS NOT NULL) AS own FROM preferences WHERE key = ?";
    return sql<{ own: number | null }>(this.#db, query).get(cleanKey(key))?.own === 1;
  }

  /** The one whose text a new one of this name would replace. */
  preferenceNamed({ key, applies_to }: { key: string; applies_to?: string }): Preference | undefined {
    // The same default as in setPreference; if they differed, this would name another preference
    // than the one a save replaces.
    const place = applies_to ?? (this.isOfOneAccount(key) ? "account" : "all");
    return this.preferences().find((one) => one.key === cleanKey(key) && one.applies_to === place);
  }

  /** The same key replaces the text, but an AI's word never the user's own. */
  setPreference(input: { key: string; text: string; applies_to?: string }, by: string, at = new Date()): Preference {
    const { key, applies_to = this.isOfOneAccount(key) ? "account" : "all" } = input;
    // Cleaning and the account check come before the transaction, so a refusal here touches no
    // data.
    const preference = {
      ...cleanPreference(input),
      account: applies_to === "account" ? this.#owner("a preference for one account") : null,
      by,
      at: at.toISOString(),
    };
    return this.#write(() => {
      // IS also matches null with null, which finds the shared row; with = a shared key would
      // never be found and would be inserted again.
      const present = sql<{ text: string; created_by: string }>(
        this.#db,
        "SELECT text, created_by FROM preferences WHERE key = @key AND account IS @account",
      ).get(preference);
      // Once the user has replaced an AI's text, created_by is "user" and this guards the new text
      // from then on.
      if (present?.created_by === "user" && by !== "user") throw refuse("kept_by_user", { what: "preference" });
      if (present) {
        const changed = sql<Preference>(
          this.#db,
          `UPDATE preferences SET text = @text, created_by = @by, updated_at = @at WHERE key = @key AND account IS @account
           RETURNING ${PREFERENCE_COLUMNS}`,
        ).get(preference)!;
        // A save of the same text updates writer and time but reports nothing as replaced.
        return { ...changed, ...(present.text !== changed.text && { replaced: present }) };
      }
      // Reached only for a key that is new in its place, so a full list still takes new texts for
      // the keys it has. Shared ones count along with the account's own.
      if (this.preferences().length >= MAX_PREFERENCES) {
        throw refuse("preferences_full", { most: MAX_PREFERENCES });
      }
      return sql<Preference>(
        this.#db,
        `INSERT INTO preferences (account, key, text, created_by, created_at, updated_at)
         VALUES (@account, @key, @text, @by, @at, @at) RETURNING ${PREFERENCE_COLUMNS}`,
      ).get(preference)!;
    });
  }

  removePreference(which: number | string): boolean {
    // A key is only trimmed and lowercased here, not cleaned as on saving: "default sl tp" doesn't
    // find "default-sl-tp". If the key stands both for all and for this account, the one first
    // given is taken.
    const found = this.preferences().find(({ id, key }) =>
      typeof which === "number" ? id === which : key === which.trim().toLowerCase(),
    );
    return found !== undefined && this.#remove(found.id, "preferences WHERE id");
  }

  getStrategy(id: number): Strategy | undefined {
    const query = `SELECT ${STRATEGY_COLUMNS} FROM strategies WHERE id = ? AND account = ?`;
    const row = sql<StrategyRow>(this.#db, query).get(id, this.#account);
    return row && this.#strategyOf(row);
  }

  /** Throws when the account has none of this id. */
  needStrategy(id: number): Strategy {
    const strategy = this.getStrategy(id);
    if (!strategy) throw refuse("not_on_account", { what: "strategy", number: id });
    return strategy;
  }

  /** Newest first; a symbol is looked for among the newest hundred. Drafts are also those beside an approved version. */
  strategies({ status = "active", symbols }: StrategyQuery = {}): Strategy[] {
    // Without symbols every row passes the filter at the end; an empty list lets none pass.
    const wanted = symbols?.map((symbol) => symbol.toUpperCase());
    const statuses = status === "active" ? ACTIVE : status === "all" ? STRATEGY_STATUSES : [status];
    // The statuses are bound as one JSON array, whatever their number. The second condition holds
    // only when drafts are asked for: it adds strategies with a draft beside them, which are still
    // returned with the version in use.
    return sql<StrategyRow>(
      this.#db,
      `SELECT ${STRATEGY_COLUMNS} FROM strategies
       WHERE account = ? AND (status IN (SELECT value FROM json_each(?)) OR (? AND draft_version IS NOT NULL))
       ORDER BY id DESC LIMIT ?`,
    )
      .all(this.#account, JSON.stringify(statuses), Number(status === "draft"), MAX_LISTED)
      .map((row) => this.#strategyOf(row))
      .filter(({ symbol }) => wanted?.includes(symbol.toUpperCase()) ?? true);
  }

  /** Names of those that the user has paused or retired, but none that a strategy in use bears as well. */
  withdrawnStrategies(account: string | null): string[] {
    // EXCEPT compares names, not ids: if a retired "Grid" and a running "Grid" exist, "Grid" is
    // left out. It also removes duplicates. A strategy that is merely paused doesn't keep its name
    // off the list.
    return sql<{ name: string }>(
      this.#db,
      `SELECT data ->> 'name' AS name FROM strategies WHERE account = @account AND withdrawn_at IS NOT NULL
       EXCEPT
       SELECT data ->> 'name' FROM strategies
       WHERE account = @account AND withdrawn_at IS NULL AND status IN ('approved', 'running')`,
    )
      .all({ account })
      .map(({ name }) => name);
  }

  /** The id of one that says the same, and isn't retired. */
  strategyLike(input: StrategyInput): number | undefined {
    // Compares JSON text with JSON text, so it depends on cleanStrategy giving its fields in a
    // fixed order. Only the version in use is compared, not a draft beside it.
    const query = "SELECT id FROM strategies WHERE account = ? AND status <> 'retired' AND data = ?";
    return sql<{ id: number }>(this.#db, query).get(this.#account, JSON.stringify(cleanStrategy(input)))?.id;
  }

  /** Answers the new version, always a draft. One that was approved stays as it is until the next is approved. */
  saveStrategy(input: StrategyInput, by: string, at = new Date()): Strategy {
    const account = this.#owner("a strategy");
    const body = cleanStrategy(input);
    const before = input.id === undefined ? undefined : this.needStrategy(input.id);
    // Counts on from the history and not from the row, so the number of a dropped draft isn't
    // given out again: after 1 and a dropped 2 comes 3.
    const version = before ? this.strategyVersions(before.id).at(-1)!.version + 1 : 1;
    const saved = { id: before?.id, account, version, data: JSON.stringify(body), by, at: at.toISOString() };
    return this.#write(() => {
      // A new strategy gets a row. One with an approval keeps its text and status, and only the
      // draft's number is noted. One without is overwritten in place, which also clears a
      // withdrawal mark, as the new text starts as a plain draft.
      const write = !before
        ? `INSERT INTO strategies (account, status, version, data, created_by, created_at, updated_at)
           VALUES (@account, 'draft', @version, @data, @by, @at, @at)`
        : before.approved_at
          ? "UPDATE strategies SET draft_version = @version, updated_at = @at WHERE id = @id"
          : `UPDATE strategies SET data = @data, version = @version, status = 'draft', withdrawn_at = NULL,
             updated_at = @at WHERE id = @id`;
      const row = sql<StrategyRow>(this.#db, `${write} RETURNING ${STRATEGY_COLUMNS}`).get(saved)!;
      // For a draft beside an approved version this is the only copy of its text; its later
      // approval reads it from here.
      sql(
        this.#db,
        "INSERT INTO strategy_versions (strategy_id, version, data, saved_by, saved_at) VALUES (?, ?, ?, ?, ?)",
      ).run(row.id, version, saved.data, by, saved.at);
      const draft = { version, status: "draft", approved_at: null, approval_note: null, approved_by: null } as const;
      // The order matters: the row may still hold the approved version, so the new body and the
      // draft's state are laid over it.
      return {
        ...this.#strategyOf(row),
        ...body,
        ...draft,
        ...(before && ACTIVE.includes(before.status) && { was_approved: true }),
      };
    });
  }

  /**
   * Of the version in use, or of the draft beside it: that one is meant where `which` names it, or where an approval
   * names none. An AI's word neither replaces the user's own approval nor undoes their pause or their end of it.
   */
  setStrategyStatus(
    id: number,
    status: StrategyStatus,
    by: string,
    approvalNote = "",
    which?: number,
    at = new Date(),
  ): Strategy {
    const { approved_at, approval_note, approved_by, withdrawn_at, version, draft_version } = this.needStrategy(id);
    const newest = draft_version ?? version;
    // With version 1 in use and draft 2 beside it, an approval without a number means 2, while
    // pausing means 1.
    const meant = which ?? (status === "approved" ? newest : version);
    // A number that is neither of the two is out of date. Refusing it keeps an approval from
    // falling on a text that its sender hasn't seen.
    if (meant !== version && meant !== draft_version) {
      throw refuse("strategy_changed", { number: id, version: newest, seen: meant });
    }
    const said = approvalNote.trim().slice(0, 500);
    if (status === "approved" && !said) {
      throw unfit("approving a strategy needs approval_note: what the user said or did to approve this version");
    }
    const isDraft = meant === draft_version;
    // The approval decides here, not the current status: a retired strategy that still has its
    // approval can run again, subject to the check for withdrawal below.
    if ((status === "running" || status === "paused") && (isDraft || !approved_at)) {
      throw refuse("strategy_not_approved", { number: id, version: meant, status });
    }
    const now = at.toISOString();
    // A draft can only be approved, dropped or left alone. Retiring it clears its number, while
    // its text stays in the history; setting it to "draft" changes nothing. The answer is the
    // strategy in use.
    if (isDraft && status !== "approved") {
      const drop = "UPDATE strategies SET draft_version = NULL, updated_at = ? WHERE id = ?";
      if (status === "retired") this.#write(() => sql(this.#db, drop).run(now, id));
      return this.needStrategy(id);
    }
    const takesUp = status === "approved" || status === "running";
    if (by !== "user" && takesUp && withdrawn_at) throw refuse("strategy_withdrawn", { number: id });
    // Stops an AI from approving a draft over a version that the user approved. Without it, the
    // user's approval would be carried over to a text they never approved.
    if (by !== "user" && isDraft && approved_by === "user") throw refuse("kept_by_user", { what: "strategy" });
    // Only the user moves this mark: approving or running clears it, any other status sets it to
    // now. An AI's call writes back what was there.
    const withdrawn = by !== "user" ? withdrawn_at : takesUp ? null : now;
    // If the user has approved this version, an AI's approval still sets the status, but time,
    // note and name stay the user's.
    const approves = status === "approved" && (by === "user" || approved_by !== "user");
    const approval = approves ? [now, said, by] : [approved_at, approval_note, approved_by];
    const query = `UPDATE strategies SET status = ?, approved_at = ?, approval_note = ?, approved_by = ?, withdrawn_at = ?,
      updated_at = ? WHERE id = ?`;
    // The draft takes the place of the version that was in use.
    const replace = `UPDATE strategies SET version = draft_version, draft_version = NULL,
      approved_version = iif(approved_by = 'user', version, approved_version),
      data = (SELECT data FROM strategy_versions WHERE strategy_id = id AND version = draft_version) WHERE id = ?`;
    // The draft is moved in first, because that statement reads the old approved_by, which the
    // second one overwrites. Within one UPDATE, SQLite takes all values from the row as it was, so
    // the old version number and the draft's number can both be read while they are replaced.
    this.#write(() => {
      if (isDraft) sql(this.#db, replace).run(id);
      sql(this.#db, query).run(status, ...approval, withdrawn, now, id);
    });
    return this.needStrategy(id);
  }

  /** Oldest first, the newest one last. */
  strategyVersions(id: number): StrategyVersion[] {
    // The history is queried by strategy id alone, so this lookup is what keeps another account's
    // versions hidden.
    if (!this.getStrategy(id)) return [];
    const query = "SELECT version, data, saved_by, saved_at FROM strategy_versions WHERE strategy_id = ? ORDER BY 1";
    return sql<VersionRow>(this.#db, query)
      .all(id)
      .map(({ version, data, ...saved }) => ({ version, ...JSON.parse(data), ...saved }));
  }

  /** The draft beside the version in use, if there is one: a change goes on from there. */
  newestVersion(id: number): StrategyVersion {
    const { version, draft_version } = this.needStrategy(id);
    // Every save writes its version into the history, so the number in the row is found there.
    return this.strategyVersions(id).find((one) => one.version === (draft_version ?? version))!;
  }

  removeStrategy(id: number): boolean {
    // Files and versions go before the strategy they point to, all in one transaction.
    const rows = ["strategy_files WHERE strategy_id", "strategy_versions WHERE strategy_id", "strategies WHERE id"];
    return this.getStrategy(id) !== undefined && this.#remove(id, ...rows);
  }

  attach(strategyId: number, input: AttachmentInput, by: string, at = new Date()): StrategyAttachment {
    const { version, draft_version, attachments } = this.needStrategy(strategyId);
    // A file belongs to the draft if there is one, otherwise to the version in use. Cleaning comes
    // before the count, so an unfit file is reported as such even when the list is full.
    const file = { ...cleanAttachment(input), strategyId, version: draft_version ?? version, by, at: at.toISOString() };
    if (attachments.length >= MAX_ATTACHMENTS) {
      throw refuse("attachments_full", { number: strategyId, most: MAX_ATTACHMENTS });
    }
    const query = `INSERT INTO strategy_files (strategy_id, version, name, kind, bytes, note, content, created_by, created_at)
      VALUES (@strategyId, @version, @name, @kind, @bytes, @note, @content, @by, @at) RETURNING ${FILE_COLUMNS}`;
    return this.#write(() => sql<StrategyAttachment>(this.#db, query).get(file)!);
  }

  attachment(id: number): (StrategyAttachment & { content: string }) | undefined {
    // The account is checked through the strategy that the file belongs to.
    return sql<StrategyAttachment & { content: string }>(
      this.#db,
      `SELECT ${FILE_COLUMNS}, content FROM strategy_files
       WHERE id = ? AND strategy_id IN (SELECT id FROM strategies WHERE account = ?)`,
    ).get(id, this.#account);
  }

  removeAttachment(id: number): boolean {
    return this.attachment(id) !== undefined && this.#remove(id, "strategy_files WHERE id");
  }

  /** Null without an account: in SQL it equals no row's. */
  get #account(): string | null {
    return this.#scope() ?? null;
  }

  #owner(what: string): string {
    // An empty account name is refused like a missing one, so nothing is stored under it.
    const account = this.#account;
    if (!account) throw refuse("no_account", { what });
    return account;
  }

  /** All of it or nothing; the listener hears only of what was written. */
  #write<T>(work: () => T): T {
    const answer = tx(this.#db, work);
    this.#onChanged();
    return answer;
  }

  /**
   * Each entry is a table and its id column, put into the SQL as they are, so they have to be
   * fixed text. The answer is true even if no row matched; callers check first that the item
   * exists.
   */
  #remove(id: number, ...rows: string[]): true {
    return this.#write(() => {
      for (const from of rows) sql(this.#db, `DELETE FROM ${from} = ?`).run(id);
      return true;
    });
  }

  #strategyOf({ id, data, ...state }: StrategyRow): Strategy {
    const { files } = sql<{ files: string }>(this.#db, FILE_LIST).get(id)!;
    // The row's columns come after the JSON and win over a field of the same name.
    return { id, ...JSON.parse(data), ...state, attachments: JSON.parse(files) };
  }
}

function noteOf({ id, kind, data, edited, ...written }: NoteRow): ContextNote {
  // SQLite keeps the mark as 0 or 1; callers get a boolean.
  return { id, kind, ...JSON.parse(data), ...written, edited_by_user: edited === 1 };
}
