import type { ContentBlockParam } from "@anthropic-ai/sdk/resources/messages";
import type { UserWish } from "../../core/store/context/records.ts";
import { addColumns, closeDb, type Db, openDb, sql, tx } from "../../core/store/db.ts";
import type { ConversationSummary, ConversationView } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { ChatUsage } from "../providers/prices.ts";

const MAX_TITLE = 120;

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS conversations (
    id INTEGER PRIMARY KEY,
    title TEXT NOT NULL,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS messages (
    id INTEGER PRIMARY KEY,
    conv_id INTEGER NOT NULL REFERENCES conversations(id) ON DELETE CASCADE,
    role TEXT NOT NULL,
    content TEXT NOT NULL,
    created_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS messages_conv ON messages(conv_id, id);
  CREATE TABLE IF NOT EXISTS usage (
    id INTEGER PRIMARY KEY,
    conv_id INTEGER,
    at TEXT NOT NULL,
    day TEXT NOT NULL,
    input INTEGER NOT NULL,
    cache_write INTEGER NOT NULL,
    cache_read INTEGER NOT NULL,
    output INTEGER NOT NULL,
    cost_usd REAL NOT NULL
  );
  CREATE INDEX IF NOT EXISTS usage_day ON usage(day);
  CREATE TABLE IF NOT EXISTS last_conversation (id INTEGER NOT NULL);
  INSERT INTO last_conversation
    SELECT coalesce(max(id), 0) FROM (SELECT id FROM conversations UNION SELECT conv_id FROM usage)
    WHERE NOT EXISTS (SELECT 1 FROM last_conversation);
`;

/** One message in the form in which it goes to the model. */
export interface ChatMessage {
  role: "user" | "assistant";
  content: string | ContentBlockParam[];
  /** Why calls of tools were refused, by their ids: the model reads it in the results, and the user in their own words. */
  why?: Record<string, readonly Reason[]>;
  /** What its user has put back of the model's work while this was the last message. */
  putBack?: readonly string[];
  /** What its user reads behind it: why an answer ended there, or what their question holds. */
  told?: string;
  /** Of a question: the key of the account that it was asked on. Of a failed step: of the one where it was to order something. */
  account?: string;
}

export interface Conversation extends ConversationSummary {
  created_at: string;
}

/** Why the last question has no whole answer, in the words that its user has read. Neither: it was stopped. */
export type CutShort = Pick<ConversationView, "notice" | "error">;

/** The same in words. */
export const whyCut = ({ error, notice = t("Dihentikan.") }: CutShort): string => error ?? notice;

/** The day in the computer's own time zone, in which the spending limits count. */
const localDay = (time: Date): string =>
  [time.getFullYear(), time.getMonth() + 1, time.getDate()].map((part) => String(part).padStart(2, "0")).join("-");

export const isThinking = ({ type }: ContentBlockParam): boolean => type === "thinking" || type === "redacted_thinking";

/** The chat's conversations as they go to the model, and what each of its replies cost. */
export class ChatStore {
  readonly #db: Db;
  readonly #now: () => number;

  constructor(file: string, now: () => number = Date.now) {
    this.#db = openDb(file);
    this.#db.exec(SCHEMA);
    addColumns(this.#db, "messages", { why: "TEXT", put_back: "TEXT", account: "TEXT", told: "TEXT" });
    addColumns(this.#db, "conversations", { cut_short: "TEXT", put_back: "TEXT", wishes: "TEXT" });
    this.#db.pragma("foreign_keys = ON");
    this.#now = now;
  }

  list(): Conversation[] {
    return sql<Conversation>(this.#db, "SELECT * FROM conversations ORDER BY updated_at DESC, id DESC").all();
  }

  get(id: number): Conversation | undefined {
    return sql<Conversation>(this.#db, "SELECT * FROM conversations WHERE id = ?").get(id);
  }

  create(title: string = t("Percakapan baru")): Conversation {
    const at = this.#at();
    return tx(this.#db, () => {
      // An id is never given twice: the costs of a deleted conversation stay under its own.
      const { id } = sql<{ id: number }>(
        this.#db,
        `UPDATE last_conversation SET id = 1 + max(id, (SELECT coalesce(max(id), 0) FROM conversations)) RETURNING id`,
      ).get()!;
      const row = { id, title: title.slice(0, MAX_TITLE), created_at: at, updated_at: at };
      sql(
        this.#db,
        "INSERT INTO conversations (id, title, created_at, updated_at) VALUES (:id, :title, :created_at, :updated_at)",
      ).run(row);
      return row;
    });
  }

  rename(id: number, title: string): void {
    sql(this.#db, "UPDATE conversations SET title = ? WHERE id = ?").run(title.slice(0, MAX_TITLE), id);
  }

  /** None once the last question is answered. */
  cutShort(id: number): CutShort | undefined {
    const text = sql<{ cut_short: string | null }>(this.#db, "SELECT cut_short FROM conversations WHERE id = ?").get(
      id,
    );
    return text?.cut_short ? JSON.parse(text.cut_short) : undefined;
  }

  noteCutShort(id: number, why: CutShort | undefined): void {
    sql(this.#db, "UPDATE conversations SET cut_short = ? WHERE id = ?").run(why ? JSON.stringify(why) : null, id);
  }

  /** What its user has put back of the model's work since their last question. */
  putBack(id: number): string[] {
    const query = "SELECT put_back FROM conversations WHERE id = ?";
    return JSON.parse(sql<{ put_back: string | null }>(this.#db, query).get(id)?.put_back ?? "[]");
  }

  notePutBack(id: number, parts: readonly string[]): void {
    sql(this.#db, "UPDATE conversations SET put_back = ? WHERE id = ?").run(JSON.stringify(parts), id);
  }

  /** What its user wished when the model last heard of it; nothing before it has. */
  wishes(id: number): UserWish[] | undefined {
    const row = sql<{ wishes: string | null }>(this.#db, "SELECT wishes FROM conversations WHERE id = ?").get(id);
    return row?.wishes ? JSON.parse(row.wishes) : undefined;
  }

  noteWishes(id: number, wishes: readonly UserWish[]): void {
    sql(this.#db, "UPDATE conversations SET wishes = ? WHERE id = ?").run(JSON.stringify(wishes), id);
  }

  /** Keeps for the conversation's reader where that was. */
  markPutBack(id: number, parts: readonly string[]): void {
    const known = this.messages(id).at(-1)?.putBack ?? [];
    sql(this.#db, "UPDATE messages SET put_back = ? WHERE id = (SELECT max(id) FROM messages WHERE conv_id = ?)").run(
      JSON.stringify([...new Set([...known, ...parts])]),
      id,
    );
  }

  /** Behind the last message, for the conversation's reader. */
  markTold(id: number, told: string): void {
    sql(this.#db, "UPDATE messages SET told = ? WHERE id = (SELECT max(id) FROM messages WHERE conv_id = ?)").run(
      told,
      id,
    );
  }

  /** What was spent on it stays counted. */
  remove(id: number): void {
    tx(this.#db, () => {
      sql(this.#db, "DELETE FROM messages WHERE conv_id = ?").run(id);
      sql(this.#db, "DELETE FROM conversations WHERE id = ?").run(id);
    });
  }

  removeAll(): void {
    tx(this.#db, () => {
      sql(this.#db, "DELETE FROM messages").run();
      sql(this.#db, "DELETE FROM conversations").run();
    });
  }

  /** `since`: only those written since that time (ISO). */
  messages(conv: number, since = ""): ChatMessage[] {
    return this.#rows(conv, since).map(({ role, content, why, put_back, account, told }) => ({
      role,
      content: JSON.parse(content),
      ...(why && { why: JSON.parse(why) }),
      ...(put_back && { putBack: JSON.parse(put_back) }),
      ...(account && { account }),
      ...(told && { told }),
    }));
  }

  append(conv: number, { role, content, why, account }: ChatMessage): void {
    const at = this.#at();
    tx(this.#db, () => {
      sql(
        this.#db,
        "INSERT INTO messages (conv_id, role, content, created_at, why, account) VALUES (?, ?, ?, ?, ?, ?)",
      ).run(conv, role, JSON.stringify(content), at, why ? JSON.stringify(why) : null, account ?? null);
      sql(this.#db, "UPDATE conversations SET updated_at = ? WHERE id = ?").run(at, conv);
    });
  }

  /** For thinking that its provider no longer accepts. Answers how many blocks went. */
  dropThinking(conv: number): number {
    return tx(this.#db, () => {
      let dropped = 0;
      for (const { id, role, content } of this.#rows(conv)) {
        if (role !== "assistant") continue;
        const blocks: unknown = JSON.parse(content);
        if (!Array.isArray(blocks)) continue;
        const kept = blocks.filter((block) => !isThinking(block));
        if (kept.length === blocks.length) continue;
        dropped += blocks.length - kept.length;
        const left = kept.length > 0 ? kept : [{ type: "text", text: "…" }];
        sql(this.#db, "UPDATE messages SET content = ? WHERE id = ?").run(JSON.stringify(left), id);
      }
      return dropped;
    });
  }

  addUsage(conv: number, usage: ChatUsage): void {
    const time = new Date(this.#now());
    sql(
      this.#db,
      `INSERT INTO usage (conv_id, at, day, input, cache_write, cache_read, output, cost_usd)
       VALUES (:conv, :at, :day, :input, :cache_write, :cache_read, :output, :cost_usd)`,
    ).run({ ...usage, conv, at: time.toISOString(), day: localDay(time) });
  }

  costToday(): number {
    return this.#cost("day = ?", localDay(new Date(this.#now())));
  }

  costThisMonth(): number {
    const month = localDay(new Date(this.#now())).slice(0, -2);
    return this.#cost("day BETWEEN ? AND ?", `${month}01`, `${month}31`);
  }

  costOf(conv: number): number {
    return this.#cost("conv_id = ?", conv);
  }

  close(): void {
    closeDb(this.#db);
  }

  #at(): string {
    return new Date(this.#now()).toISOString();
  }

  #rows(conv: number, since = "") {
    type Row = Record<"why" | "put_back" | "account" | "told", string | null> & {
      id: number;
      role: ChatMessage["role"];
      content: string;
    };
    const query = `SELECT id, role, content, why, put_back, account, told FROM messages
      WHERE conv_id = ? AND created_at >= ? ORDER BY id`;
    return sql<Row>(this.#db, query).all(conv, since);
  }

  #cost(where: string, ...values: unknown[]): number {
    const query = `SELECT coalesce(sum(cost_usd), 0) AS cost FROM usage WHERE ${where}`;
    return sql<{ cost: number }>(this.#db, query).get(...values)!.cost;
  }
}
