import { z } from "zod";
import { refuse } from "../../shared/refusals/refusals.ts";
import type { AccountKind, AccountSnapshot } from "../../shared/status.ts";
import { addColumns, type Db, openDb, sql, tx } from "../store/db.ts";
import { readJson } from "../store/json.ts";

const ACCOUNT_COLORS = 10;
const ALIAS = /^[\p{L}\p{N}][\p{L}\p{N} ._-]{0,23}$/u;

/** Words that name every account at once wherever an account can be named. */
const RESERVED = ["all", "semua"];

/** How a text speaks of accounts without their names: of several, and of one that is or isn't a demo. */
const ALL_ACCOUNTS =
  /\b(accounts|akun-akun)\b|\b(both|every|each|other|another|semua|kedua|setiap|tiap|seluruh)\s(\w+\s)?(account|akun)\b|\bakun\s(\w+\s)?(lain|lainnya)\b/i;
const DEMO = /\bdemo\b/i;
const REAL = /\b(real|live|riil)\s(\w+\s)?(account|akun)\b|\bakun\s(\w+\s)?(real|live|riil)\b/i;

export interface KnownAccount {
  key: string;
  login: string;
  server: string;
  alias: string | null;
  color: number;
  /** Null until the terminal has told it. */
  kind: AccountKind | null;
  demo: boolean;
  first_seen: string;
  last_seen: string;
  last: AccountSnapshot | null;
}

type AccountRow = Omit<KnownAccount, "kind" | "demo" | "last"> & { snapshot: string | null; netting: number | null };

const snapshotSchema: z.ZodType<AccountSnapshot> = z.object({
  name: z.string(),
  company: z.string(),
  currency: z.string(),
  leverage: z.number(),
  balance: z.number(),
  equity: z.number(),
  floating: z.number(),
  margin_level: z.number().nullable().default(null),
  positions: z.number(),
  orders: z.number().nullable().default(null),
  margin_call_level: z.number().nullable().default(null),
  stop_out_mode: z.string().nullable().default(null),
  trade_mode: z.string().nullable().default(null),
  usd_per_unit: z.number().nullable().default(null),
  at: z.string(),
});

function isDemoServer(server: string): boolean {
  return /demo|trial|contest|practice/i.test(server);
}

export function accountLabel({ alias, login, server }: Pick<KnownAccount, "alias" | "login" | "server">): string {
  return alias ?? `${login} @ ${server}`;
}

/**
 * What its user calls the account among those that are known. Two brokers may give the same number, and an account that
 * comes later may have the one by which its user calls another.
 */
export function spokenName(account: KnownAccount, known: readonly KnownAccount[]): string {
  const isShared = known.some(
    ({ key, login, alias }) => key !== account.key && (login === account.login || alias === account.login),
  );
  return isShared ? accountLabel(account) : (account.alias ?? account.login);
}

/** Every account whose terminal ever connected. */
export class AccountBook {
  readonly #db: Db;
  /** How often an account's figures were kept: who holds a list of accounts sees by it whether that is old. */
  snapshots = 0;
  /** What was read of each account since its figures were last kept. */
  readonly #read = new Map<string, { figures: Omit<AccountSnapshot, "at">; at: Date }>();

  constructor(file: string) {
    this.#db = openDb(file);
    this.#db.exec(`CREATE TABLE IF NOT EXISTS accounts (
      key TEXT PRIMARY KEY,
      login TEXT NOT NULL,
      server TEXT NOT NULL,
      alias TEXT,
      color INTEGER NOT NULL,
      first_seen TEXT NOT NULL,
      last_seen TEXT NOT NULL,
      snapshot TEXT
    )`);
    addColumns(this.#db, "accounts", { netting: "INTEGER" });
    // What each account was ever called, in small letters: whoever has read a name may go on with it much later.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS account_names (
      id INTEGER PRIMARY KEY,
      name TEXT NOT NULL,
      account TEXT NOT NULL,
      since TEXT NOT NULL,
      until TEXT
    )`);
  }

  list(): KnownAccount[] {
    return sql<AccountRow>(this.#db, "SELECT * FROM accounts ORDER BY first_seen, key").all().map(toAccount);
  }

  get(key: string): KnownAccount | undefined {
    const row = sql<AccountRow>(this.#db, "SELECT * FROM accounts WHERE key = ?").get(key);
    return row && toAccount(row);
  }

  /** Nothing while that isn't known: not every expert tells it. */
  isNetting(key: string): boolean | undefined {
    const row = sql<AccountRow>(this.#db, "SELECT netting FROM accounts WHERE key = ?").get(key);
    return typeof row?.netting === "number" ? row.netting === 1 : undefined;
  }

  noteNetting(key: string, netting: boolean): void {
    sql(this.#db, "UPDATE accounts SET netting = ? WHERE key = ?").run(netting ? 1 : 0, key);
  }

  /** The account's name as tools take it for their input "account": not by one that an AI may know as another's. */
  nameOf(key: string): string {
    const alias = this.get(key)?.alias;
    return alias && this.othersNamed(alias, key).length === 0 ? alias : key;
  }

  /** The other accounts that had this name since then, and until when; the latest last. */
  othersNamed(name: string, key: string, since = ""): { account: string; until: string }[] {
    const text =
      "SELECT account, until FROM account_names WHERE name = ? AND account != ? AND until >= ? ORDER BY until, id";
    return sql<{ account: string; until: string }>(this.#db, text).all(name.toLowerCase(), key, since);
  }

  /**
   * The names in a text that was written then by which tools would now find another account, or ask which one is meant: each
   * with its account's name as they take it.
   */
  namesMeant(text: string, time: string): { name: string; account: string }[] {
    const query = "SELECT name, account FROM account_names WHERE since <= ? AND coalesce(until > ?, 1)";
    const had = sql<{ name: string; account: string }>(this.#db, query).all(time, time);
    return had.flatMap(({ name, account: key }) => {
      const account = this.nameOf(key);
      const written = account.toLowerCase() === name ? undefined : nameIn(text, name);
      return written ? [{ name: written, account }] : [];
    });
  }

  /**
   * Whether a text that was written for the account `own` also means this one: by any name that it has or had, by what kind
   * of account it is, or with all others. Accounts have many names in a user's words, and nobody is to be kept from what they
   * have asked for.
   */
  alsoMeans(text: string, key: string, own: string): boolean {
    const known = this.get(key);
    if (!known || ALL_ACCOUNTS.test(text)) return true;
    const had = sql<{ name: string }>(this.#db, "SELECT name FROM account_names WHERE account = ?").all(key);
    const names = [key, known.login, ...had.map(({ name }) => name)];
    if (names.some((name) => nameIn(text, name))) return true;
    return known.demo !== this.get(own)?.demo && (known.demo ? DEMO : REAL).test(text);
  }

  /**
   * Whether what was written with the account `inView` on the screen is for what is set to happen on this one. With all accounts
   * there it is for each of them, and what has no account is everybody's.
   */
  isFor(text: string, key: string | null, inView: string | undefined): boolean {
    return !key || !inView || key === inView || this.alsoMeans(text, key, inView);
  }

  /** The account's name for notes on the desktop; nothing while only one account is known. */
  noteName(key: string | null | undefined): string | undefined {
    const known = this.list();
    const account = known.length > 1 ? known.find((one) => one.key === key) : undefined;
    return account && spokenName(account, known);
  }

  /** Notes that the account's terminal has connected; adds the account the first time. */
  seen(key: string, login: string, server: string, now = new Date()): KnownAccount {
    sql(
      this.#db,
      `INSERT INTO accounts (key, login, server, color, first_seen, last_seen) VALUES (@key, @login, @server, @color, @at, @at)
       ON CONFLICT (key) DO UPDATE SET last_seen = excluded.last_seen`,
    ).run({ key, login, server, color: this.#freeColor(), at: now.toISOString() });
    return this.get(key)!;
  }

  /** Notes that the account's terminal has just gone away. */
  left(key: string, now = new Date()): void {
    this.keepRead(key);
    sql(this.#db, "UPDATE accounts SET last_seen = ? WHERE key = ?").run(now.toISOString(), key);
  }

  /** Notes what was just read of the account. That changes with every price, so it is kept only once its line has broken. */
  read(key: string, figures: Omit<AccountSnapshot, "at">, now = new Date()): void {
    this.#read.set(key, { figures, at: now });
  }

  /** Keeps the newest figures that anybody has read of the account. */
  keepRead(key: string): void {
    const read = this.#read.get(key);
    if (read) this.snapshot(key, read.figures, read.at);
  }

  /** Keeps the account's figures for the time while its terminal is away. */
  snapshot(key: string, figures: Omit<AccountSnapshot, "at">, now = new Date()): void {
    const at = now.toISOString();
    this.snapshots += 1;
    sql(this.#db, "UPDATE accounts SET snapshot = ?, last_seen = ? WHERE key = ?").run(
      JSON.stringify({ ...figures, at }),
      at,
      key,
    );
    this.#read.delete(key);
  }

  setAlias(key: string, alias: string | null | undefined, now = new Date()): KnownAccount {
    this.#known(key);
    // The window shows several spaces as one.
    const wanted = alias?.trim().replace(/\s+/g, " ") || null;
    if (wanted) this.#checkAlias(key, wanted);
    tx(this.#db, () => {
      this.#noteName(key, wanted, now);
      sql(this.#db, "UPDATE accounts SET alias = ? WHERE key = ?").run(wanted, key);
    });
    return this.get(key)!;
  }

  setColor(key: string, color: number): KnownAccount {
    if (!Number.isInteger(color) || color < 0 || color >= ACCOUNT_COLORS) throw new Error("color: 0 to 9");
    this.#known(key);
    sql(this.#db, "UPDATE accounts SET color = ? WHERE key = ?").run(color, key);
    return this.get(key)!;
  }

  /** Takes the account out of the book; what the other stores hold of it stays. */
  forget(key: string): boolean {
    return tx(this.#db, () => {
      this.#noteName(key, null, new Date());
      return sql(this.#db, "DELETE FROM accounts WHERE key = ?").run(key).changes > 0;
    });
  }

  #noteName(key: string, alias: string | null, now: Date): void {
    const [before, name] = [this.get(key)?.alias, alias].map((one) => one?.toLowerCase());
    if (before === name) return;
    const at = now.toISOString();
    const { changes } = sql(this.#db, "UPDATE account_names SET until = ? WHERE account = ? AND until IS NULL").run(
      at,
      key,
    );
    const add = sql(this.#db, "INSERT INTO account_names (name, account, since, until) VALUES (?, ?, ?, ?)");
    // An earlier version didn't note since when.
    if (before && changes === 0) add.run(before, key, "", at);
    if (name) add.run(name, key, at, null);
  }

  #known(key: string): void {
    if (!this.get(key)) throw refuse("account_gone", { account: key });
  }

  /** An alias names one account only, wherever accounts are named by alias, login or key. */
  #checkAlias(key: string, alias: string): void {
    if (!ALIAS.test(alias)) throw refuse("alias_form");
    const folded = alias.toLowerCase();
    if (RESERVED.includes(folded)) throw refuse("alias_reserved", { alias });
    const taken = this.list().find(
      (other) =>
        other.key !== key &&
        (other.alias?.toLowerCase() === folded || other.login === alias || other.key.toLowerCase() === folded),
    );
    if (taken) throw refuse("alias_taken", { alias, account: taken.key });
  }

  #freeColor(): number {
    const used = this.list().map(({ color }) => color);
    const free = Array.from({ length: ACCOUNT_COLORS }, (_, color) => color).find((color) => !used.includes(color));
    return free ?? used.length % ACCOUNT_COLORS;
  }
}

/** An account's name as a text writes it, if it does. Of the signs in names only dots mean something in a pattern. */
const nameIn = (text: string, name: string): string | undefined =>
  new RegExp(`(?<![\\p{L}\\p{N}])${name.replaceAll(".", "\\.")}(?![\\p{L}\\p{N}])`, "iu").exec(text)?.[0];

function toAccount({ snapshot, netting: _, ...row }: AccountRow): KnownAccount {
  const last = readJson<AccountSnapshot | null>(snapshotSchema, snapshot, null);
  const mode = last?.trade_mode;
  const kind = mode === "real" || mode === "demo" || mode === "contest" ? mode : null;
  return { ...row, kind, demo: kind ? kind !== "real" : isDemoServer(row.server), last };
}
