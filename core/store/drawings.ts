import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import {
  type ChartDrawing,
  DRAWING_SOURCES,
  type DrawingSource,
  HAND_FIELDS,
  isAiSource,
  isUsersOwn,
  MAX_DRAWINGS_PER_SYMBOL,
  OWN_FIELDS,
} from "../../shared/drawings.ts";
import { refuse, unfit } from "../../shared/refusals/refusals.ts";
import { type AccountRef, type AccountScope, addColumns, closeDb, type Db, openDb, sql, tx } from "./db.ts";
import { type CheckedShape, checkDrawing, type DrawingShape, fitsKind, isDrawingKind } from "./drawing-check.ts";
import { readJson } from "./json.ts";
import { restoreRows, type StoredRow, tableRows } from "./snapshot.ts";

const TABLE = { name: "drawings", key: "id" };

export interface DrawingInput extends DrawingShape {
  symbol: string;
  set?: string | null;
  layer?: string | null;
  dim?: boolean;
  source?: DrawingSource;
  client?: string;
}

/** What is left out stays as it is; null clears `text` and `tfs`. */
type DrawingPatch = Partial<Omit<DrawingShape, "kind">>;

export interface DrawingChange {
  account: string | null;
  symbol: string;
  action: "add" | "remove" | "update";
  /** Empty after a restore. */
  ids: number[];
}

interface DrawingRow {
  id: number;
  account: string | null;
  symbol: string;
  kind: string;
  points: string;
  text: string | null;
  color: number;
  created_at: string;
  updated_at: string;
  width: number;
  style: number;
  locked: number;
  hidden: number;
  tfs: string | null;
  z: number;
  source: string | null;
  grp: string | null;
  layer: string | null;
  dim: number;
  client: string | null;
  changed_from: string | null;
  ai_changed: string | null;
}

const LATER_COLUMNS = {
  width: "INTEGER NOT NULL DEFAULT 2",
  style: "INTEGER NOT NULL DEFAULT 0",
  locked: "INTEGER NOT NULL DEFAULT 0",
  hidden: "INTEGER NOT NULL DEFAULT 0",
  tfs: "TEXT",
  z: "INTEGER NOT NULL DEFAULT 0",
  source: "TEXT",
  grp: "TEXT",
  layer: "TEXT",
  dim: "INTEGER NOT NULL DEFAULT 0",
  client: "TEXT",
  changed_from: "TEXT",
  ai_changed: "TEXT",
};

const pointList = z.array(z.object({ t: z.number(), p: z.number() }));
const nameList = z.array(z.string());
const handFields = z
  .object({ points: pointList, text: z.string().nullable(), color: z.int(), width: z.int(), style: z.int() })
  .partial()
  .optional();
const aiChange = z
  .object({ by: z.string(), from: z.object({ points: pointList, text: z.string().nullable() }).partial() })
  .optional();

/**
 * The drawings on the charts, for each account and symbol. No account means the drawings made while none was known:
 * a drawing never crosses from one account to another.
 */
export class DrawingStore {
  readonly #db: Db;
  readonly #scope: AccountScope;
  readonly #listeners = new Set<(change: DrawingChange) => void>();
  /** Those that were removed one by one. */
  readonly #removed = new Map<number, StoredRow>();

  constructor(file: string, scope: AccountScope, listener?: (change: DrawingChange) => void) {
    this.#db = openDb(file);
    this.#scope = scope;
    if (listener) this.watch(listener);
    this.#db.exec(`CREATE TABLE IF NOT EXISTS drawings (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      account TEXT,
      symbol TEXT NOT NULL,
      kind TEXT NOT NULL,
      points TEXT NOT NULL,
      text TEXT,
      color INTEGER NOT NULL DEFAULT 0,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    )`);
    addColumns(this.#db, "drawings", LATER_COLUMNS);
    this.#db.exec("CREATE INDEX IF NOT EXISTS drawings_account_symbol ON drawings (account, symbol)");
    // Only of names that are longer than their plain one.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS drawn_names (
      account TEXT NOT NULL,
      symbol TEXT NOT NULL,
      plain TEXT NOT NULL,
      PRIMARY KEY (account, symbol)
    )`);
  }

  /** The listener hears of each change at once, within the work that made it. Answers how to stop. */
  watch(listener: (change: DrawingChange) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /** From the lowest to the topmost. */
  list(symbol?: string, account: AccountRef = this.#scope()): ChartDrawing[] {
    const rows =
      symbol === undefined
        ? sql<DrawingRow>(this.#db, "SELECT * FROM drawings WHERE account IS ? ORDER BY z, id").all(account ?? null)
        : sql<DrawingRow>(this.#db, "SELECT * FROM drawings WHERE account IS ? AND symbol = ? ORDER BY z, id").all(
            account ?? null,
            symbol,
          );
    return rows.flatMap((row) => toDrawing(row) ?? []);
  }

  get(id: number, account: AccountRef = this.#scope()): ChartDrawing | undefined {
    const row = sql<DrawingRow>(this.#db, "SELECT * FROM drawings WHERE id = ? AND account IS ?").get(
      id,
      account ?? null,
    );
    return row && toDrawing(row);
  }

  /** Keeps what a symbol is called without the suffix that its broker adds now. */
  notePlainName(symbol: string, plain: string, account: AccountRef = this.#scope()): void {
    const owner = account ?? "";
    if (this.plainNameOf(symbol, account) === plain) return;
    sql(this.#db, "INSERT OR REPLACE INTO drawn_names (account, symbol, plain) VALUES (?, ?, ?)").run(
      owner,
      symbol,
      plain,
    );
  }

  /** What a symbol was called without its suffix when that was last noted. */
  plainNameOf(symbol: string, account: AccountRef = this.#scope()): string {
    const rows = sql<{ plain: string }>(this.#db, "SELECT plain FROM drawn_names WHERE account = ? AND symbol = ?");
    return rows.get(account ?? "", symbol)?.plain ?? symbol;
  }

  /** This plain name with each suffix that any symbol of the account had when it was last noted. */
  namesOf(plain: string, account: AccountRef = this.#scope()): string[] {
    const rows = sql<{ suffix: string }>(
      this.#db,
      "SELECT DISTINCT substr(symbol, length(plain) + 1) AS suffix FROM drawn_names WHERE account = ?",
    );
    return rows.all(account ?? "").map(({ suffix }) => plain + suffix);
  }

  /** The names under which something is drawn that had this plain name when they were last noted. */
  namesLike(plain: string, account: AccountRef = this.#scope()): string[] {
    const rows = sql<{ symbol: string }>(
      this.#db,
      `SELECT DISTINCT drawings.symbol FROM drawings LEFT JOIN drawn_names
         ON drawn_names.account = drawings.account AND drawn_names.symbol = drawings.symbol
       WHERE drawings.account IS ? AND coalesce(plain, drawings.symbol) = ?`,
    ).all(account ?? null, plain);
    return rows.map(({ symbol }) => symbol);
  }

  /** Gives what is drawn on a symbol to another name of it. */
  rename(from: string, to: string, account: AccountRef = this.#scope()): void {
    const owner = account ?? null;
    const rows = sql<{ id: number }>(
      this.#db,
      "UPDATE drawings SET symbol = ? WHERE account IS ? AND symbol = ? RETURNING id",
    ).all(to, owner, from);
    this.#tell(owner, to, "update", ids(rows));
  }

  add(input: DrawingInput, account: AccountRef = this.#scope(), now = new Date()): ChartDrawing {
    const shape = checkDrawing(input);
    const source = checkSource(input.source);
    if (!input.symbol.trim()) throw unfit("a drawing needs its symbol");
    const owner = account ?? null;
    this.#checkRoom(input.symbol, this.#count(input.symbol, owner) + 1);
    const id = this.#insert(shape, { ...input, source }, owner, now);
    this.#tell(owner, input.symbol, "add", [id]);
    return this.get(id, owner)!;
  }

  /**
   * Puts `inputs` in the place of the set's drawings, locked ones too: the program places a set, no hand does. Those whose
   * ids are in `keep` stay.
   */
  replaceSet(
    symbol: string,
    set: string,
    inputs: Omit<DrawingInput, "symbol" | "set">[],
    source: DrawingSource = "user",
    keep?: ReadonlySet<number>,
    account: AccountRef = this.#scope(),
    now = new Date(),
  ): { drawings: ChartDrawing[]; replaced: number } {
    const name = set.trim();
    if (!symbol.trim() || !name) throw unfit("a set of drawings needs its symbol and its name");
    checkSource(source);
    const shapes = inputs.map(checkDrawing);
    const owner = account ?? null;
    const old = this.#inSet(symbol, name, undefined, owner).filter(({ id }) => !keep?.has(id));
    this.#checkRoom(symbol, this.#count(symbol, owner) - old.length + inputs.length);
    const added = tx(this.#db, () => {
      this.#delete(old);
      return inputs.map((input, i) => this.#insert(shapes[i]!, { ...input, symbol, set: name, source }, owner, now));
    });
    this.#tell(owner, symbol, "remove", ids(old));
    this.#tell(owner, symbol, "add", added);
    const drawings = this.list(symbol, owner).filter((drawing) => drawing.set === name);
    return { drawings, replaced: old.length };
  }

  /** Hides or shows the set, or one layer of it; answers how many drawings changed. */
  showSet(
    symbol: string,
    set: string,
    hidden: boolean,
    layer?: string,
    account: AccountRef = this.#scope(),
    now = new Date(),
  ): number {
    const owner = account ?? null;
    const changed = this.#inSet(symbol, set.trim(), layer, owner).filter((row) => Boolean(row.hidden) !== hidden);
    tx(this.#db, () => {
      for (const { id } of changed)
        sql(this.#db, "UPDATE drawings SET hidden = ?, updated_at = ? WHERE id = ?").run(
          Number(hidden),
          now.toISOString(),
          id,
        );
    });
    this.#tell(owner, symbol, "update", ids(changed));
    return changed.length;
  }

  /** Those whose ids are in `keep` stay. */
  removeSet(
    symbol: string,
    set: string,
    layer?: string,
    keep?: ReadonlySet<number>,
    account: AccountRef = this.#scope(),
  ): number {
    const owner = account ?? null;
    const removed = this.#inSet(symbol, set.trim(), layer, owner).filter(({ id }) => !keep?.has(id));
    tx(this.#db, () => this.#delete(removed));
    this.#tell(owner, symbol, "remove", ids(removed));
    return removed.length;
  }

  /** `by`: its writer. */
  update(
    id: number,
    patch: DrawingPatch,
    by = "user",
    account: AccountRef = this.#scope(),
    now = new Date(),
  ): ChartDrawing {
    const owner = account ?? null;
    const current = this.get(id, owner);
    if (!current) throw refuse("not_on_account", { what: "drawing", number: id });
    const shape = checkDrawing({
      kind: current.kind,
      points: patch.points ?? current.points,
      text: patch.text === undefined ? current.text : patch.text,
      color: patch.color ?? current.color,
      width: patch.width ?? current.width,
      style: patch.style ?? current.style,
      locked: patch.locked ?? current.locked,
      hidden: patch.hidden ?? current.hidden,
      tfs: patch.tfs === undefined ? current.tfs : patch.tfs,
      z: patch.z ?? current.z,
    });
    const isUsersHand = isAiSource(current.source) && by === "user";
    const from = isUsersHand ? changedFrom(current, shape) : current.user_changed_from;
    const byAi = changedByAi(current, shape, by);
    sql(
      this.#db,
      `UPDATE drawings SET points = @points, text = @text, color = @color, width = @width, style = @style,
       locked = @locked, hidden = @hidden, tfs = @tfs, z = @z, changed_from = @changed_from, ai_changed = @ai_changed,
       updated_at = @updated_at WHERE id = @id`,
    ).run({
      ...toColumns(shape),
      changed_from: from ? JSON.stringify(from) : null,
      ai_changed: byAi ? JSON.stringify(byAi) : null,
      updated_at: now.toISOString(),
      id,
    });
    this.#tell(owner, current.symbol, "update", [id]);
    return this.get(id, owner)!;
  }

  remove(id: number, account: AccountRef = this.#scope()): boolean {
    const owner = account ?? null;
    const row = sql<StoredRow>(this.#db, "DELETE FROM drawings WHERE id = ? AND account IS ? RETURNING *").get(
      id,
      owner,
    );
    if (!row) return false;
    this.#removed.set(id, row);
    this.#tell(owner, String(row.symbol), "remove", [id]);
    return true;
  }

  /**
   * Puts a drawing back that `remove` took away since the program started, as it was and under its id: whoever else puts it
   * back finds it there. One that is there already stays as it is.
   */
  putBack(id: number, account: AccountRef = this.#scope()): ChartDrawing {
    const owner = account ?? null;
    const row = this.#removed.get(id);
    if (row?.account === owner && restoreRows(this.#db, TABLE, owner, [row], []).put.length > 0)
      this.#tell(owner, String(row.symbol), "add", [id]);
    const drawing = this.get(id, owner);
    if (!drawing) throw refuse("not_on_account", { what: "drawing", number: id });
    this.#removed.delete(id);
    return drawing;
  }

  /**
   * With a timeframe, only drawings that name it: one that shows on all of them belongs to none. With a client, none that
   * names another. Those whose ids are in `keep` stay.
   */
  removeWhere(
    filter: {
      symbol: string;
      sources: readonly DrawingSource[];
      client?: string;
      timeframe?: string;
      keep?: ReadonlySet<number>;
    },
    account: AccountRef = this.#scope(),
  ): { removed: ChartDrawing[]; kept_locked: number; kept: ChartDrawing[] } {
    const owner = account ?? null;
    const { symbol, sources, client, timeframe, keep } = filter;
    const matches = this.list(symbol, owner).filter(
      (drawing) =>
        sources.includes(drawing.source) &&
        (!client || (drawing.client ?? client) === client) &&
        (!timeframe || drawing.tfs?.includes(timeframe)),
    );
    const unlocked = matches.filter((drawing) => !drawing.locked);
    const kept = unlocked.filter(({ id }) => keep?.has(id));
    const removed = unlocked.filter((drawing) => !kept.includes(drawing));
    tx(this.#db, () => this.#delete(removed));
    this.#tell(owner, symbol, "remove", ids(removed));
    return { removed, kept_locked: matches.length - unlocked.length, kept };
  }

  snapshot(account: AccountRef = this.#scope()): StoredRow[] {
    return tableRows(this.#db, TABLE, account ?? null);
  }

  /** Answers how many rows changed; `after` as in `restoreRows`. */
  restore(rows: StoredRow[], account: AccountRef = this.#scope(), after?: StoredRow[]): number {
    const owner = account ?? null;
    const { put, gone } = restoreRows(this.#db, TABLE, owner, rows, after);
    const changed = [...put, ...gone];
    for (const symbol of new Set(changed.map((row) => String(row.symbol)))) this.#notify(owner, symbol, "update", []);
    return changed.length;
  }

  close(): void {
    closeDb(this.#db);
  }

  #count(symbol: string, account: string | null): number {
    return sql<{ n: number }>(this.#db, "SELECT count(*) AS n FROM drawings WHERE account IS ? AND symbol = ?").get(
      account,
      symbol,
    )!.n;
  }

  #checkRoom(symbol: string, wanted: number): void {
    if (wanted > MAX_DRAWINGS_PER_SYMBOL) throw refuse("drawings_full", { symbol, most: MAX_DRAWINGS_PER_SYMBOL });
  }

  #inSet(symbol: string, set: string, layer: string | undefined, account: string | null): DrawingRow[] {
    const rows = sql<DrawingRow>(this.#db, "SELECT * FROM drawings WHERE account IS ? AND symbol = ? AND grp = ?").all(
      account,
      symbol,
      set,
    );
    return layer === undefined ? rows : rows.filter((row) => row.layer === layer);
  }

  #insert(shape: CheckedShape, input: DrawingInput, account: string | null, now: Date): number {
    const at = now.toISOString();
    const { lastInsertRowid } = sql(
      this.#db,
      `INSERT INTO drawings (account, symbol, kind, points, text, color, width, style, locked, hidden, tfs, z,
         source, client, grp, layer, dim, created_at, updated_at)
       VALUES (@account, @symbol, @kind, @points, @text, @color, @width, @style, @locked, @hidden, @tfs, @z,
         @source, @client, @grp, @layer, @dim, @at, @at)`,
    ).run({
      ...toColumns(shape),
      account,
      symbol: input.symbol,
      source: input.source,
      client: input.client ?? null,
      grp: input.set?.trim() || null,
      layer: input.layer?.trim() || null,
      dim: Number(Boolean(input.dim)),
      at,
    });
    return Number(lastInsertRowid);
  }

  #delete(drawings: { id: number }[]): void {
    for (const { id } of drawings) sql(this.#db, "DELETE FROM drawings WHERE id = ?").run(id);
  }

  #tell(account: string | null, symbol: string, action: DrawingChange["action"], changed: number[]): void {
    if (changed.length > 0) this.#notify(account, symbol, action, changed);
  }

  #notify(account: string | null, symbol: string, action: DrawingChange["action"], changed: number[]): void {
    for (const listener of this.#listeners) {
      try {
        listener({ account, symbol, action, ids: changed });
      } catch {
        // The change is stored; a listener can't take it back.
      }
    }
  }
}

const ids = (drawings: { id: number }[]): number[] => drawings.map(({ id }) => id);

function checkSource(source: DrawingSource = "user"): DrawingSource {
  if (!DRAWING_SOURCES.includes(source)) throw unfit(`source must be one of ${DRAWING_SOURCES.join(", ")}`);
  return source;
}

/** What the user's hand has changed of what an AI drew. Nothing once they have put all of that back. */
function changedFrom(old: ChartDrawing, now: CheckedShape): ChartDrawing["user_changed_from"] {
  const before = { ...old, ...old.user_changed_from };
  const fields = HAND_FIELDS.filter((field) => !isDeepStrictEqual(before[field], now[field]));
  return fields.length > 0 ? Object.fromEntries(fields.map((field) => [field, before[field]])) : undefined;
}

/**
 * What an AI has changed of what is the user's. Nothing once that is as it was, or the user has written it anew; who moves
 * one of several points may leave the others as the AI has set them.
 */
function changedByAi(old: ChartDrawing, now: CheckedShape, by: string): ChartDrawing["ai_changed"] {
  const isAi = by !== "user";
  const changed = OWN_FIELDS.filter((field) => !isDeepStrictEqual(old[field], now[field]));
  if (changed.length === 0 || (isAi && !isUsersOwn(old))) return old.ai_changed;
  const known = old.ai_changed?.from ?? {};
  const own = { ...old, ...known };
  const fields = OWN_FIELDS.filter((field) => {
    const isAnew = changed.includes(field);
    const leavesSome = field === "points" && now.points.length > 1;
    const isAis = (isAnew && isAi) || (field in known && (!isAnew || leavesSome));
    return isAis && !isDeepStrictEqual(own[field], now[field]);
  });
  if (fields.length === 0) return undefined;
  return { by: isAi ? by : old.ai_changed!.by, from: Object.fromEntries(fields.map((field) => [field, own[field]])) };
}

function toColumns(shape: CheckedShape) {
  return {
    ...shape,
    points: JSON.stringify(shape.points),
    tfs: shape.tfs && JSON.stringify(shape.tfs),
    locked: Number(shape.locked),
    hidden: Number(shape.hidden),
  };
}

/** Undefined for a drawing that only another version can read; its row stays. */
function toDrawing(row: DrawingRow): ChartDrawing | undefined {
  const points = readJson(pointList, row.points, []);
  if (!isDrawingKind(row.kind) || !fitsKind(row.kind, points)) return undefined;
  const from = readJson(handFields, row.changed_from, undefined);
  const byAi = readJson(aiChange, row.ai_changed, undefined);
  return {
    id: row.id,
    account: row.account,
    symbol: row.symbol,
    kind: row.kind,
    points,
    text: row.text,
    color: row.color,
    width: row.width,
    style: row.style,
    locked: row.locked !== 0,
    hidden: row.hidden !== 0,
    tfs: readJson(nameList, row.tfs, null),
    z: row.z,
    source: DRAWING_SOURCES.find((source) => source === row.source) ?? "user",
    ...(row.client && { client: row.client }),
    ...(from && { user_changed_from: from }),
    ...(byAi && { ai_changed: byAi }),
    set: row.grp,
    layer: row.layer,
    dim: row.dim !== 0,
    created_at: row.created_at,
    updated_at: row.updated_at,
  };
}
