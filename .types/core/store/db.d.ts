import Database from "better-sqlite3";
export type Db = Database.Database;
/** Answers the account that a store's call is about when none is named; undefined when there is none. */
export type AccountScope = () => string | undefined;
/**
 * An account as the stores' operations take it: undefined (or left out) means the scope's account, null explicitly
 * means none.
 */
export type AccountRef = string | null | undefined;
export declare const SCHEMA_VERSION = 1;
export declare const accountScope: AccountScope;
/** Every holder of a file shares its one connection; ":memory:" is private to its caller. */
export declare function openDb(path: string): Db;
export declare function closeDb(db: Db): void;
export declare function dbInfo(path: string):
  | {
      version: number;
      newer: boolean;
      journal: string;
    }
  | undefined;
/** The statement of this text, prepared once for the handle. Values always go in as its parameters. */
export declare function sql<Row = unknown>(db: Db, text: string): Database.Statement<unknown[], Row>;
/**
 * Runs `fn` in a transaction; inside another one, as a savepoint, so that its failure undoes only its own work.
 * `fn` never waits: two transactions of one handle can't interleave.
 */
export declare function tx<T>(db: Db, fn: () => T): T;
export declare function hasColumn(db: Db, table: string, column: string): boolean;
/** Adds the columns that the table lacks; each with its definition. */
export declare function addColumns(db: Db, table: string, columns: Record<string, string>): void;
/** NULL in this column: written before accounts were told apart, or while none was known. */
export declare function addAccountColumn(db: Db, table: string): void;
/**
 * Gives the rows from before accounts were told apart to the first account that connects, once for each table.
 * `before` is a statement with one parameter, the account, that runs first.
 */
export declare function claimLegacyRows(db: Db, table: string, account: string, before?: string): number;
