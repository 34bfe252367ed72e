/*
 * Exercises the shared SQLite connections on real files: opening and sharing them, damage,
 * leftover logs, nested transactions, claimed rows and a killed writer. Paths come from one
 * counter, and handles opened through the local helper are kept in a list that is emptied and
 * closed after each test. Tests that must see a file closed midway call the store's own open and
 * close instead, or take their handle off that list first. The kill test builds a small program
 * and runs it as a process of its own, since a lost process can't be staged within this one.
 */
import { spawn } from "node:child_process";
import {
  chmodSync,
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join, relative, resolve } from "node:path";
import Database from "better-sqlite3";
import { build } from "vite";
import { afterEach, expect, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import {
  claimLegacyRows,
  closeDb,
  type Db,
  damagedFile,
  dbInfo,
  hasColumn,
  openDb,
  sql,
  syncWrites,
  tx,
} from "./db.ts";
import { Journal } from "./journal.ts";
import { lookForDamage } from "./look-for-damage.ts";

const folder = freshFolder();
const opened: Db[] = [];
let files = 0;
/**
 * The subfolder doesn't exist at first, so opening has to create it; tests that write the file
 * themselves must make it beforehand.
 */
const newFile = () => join(folder, "deeper", `${++files}.sqlite`);
/**
 * Each call adds one holder and one entry to the list, so the closing after the test matches the
 * count of holders.
 */
const open = (file: string) => {
  const db = openDb(file);
  opened.push(db);
  return db;
};

/**
 * Work that doesn't throw answers its result, which then fails the expectation on the error.
 */
const caught = (work: () => unknown): unknown => {
  try {
    return work();
  } catch (error) {
    return error;
  }
};

afterEach(() => {
  for (const db of opened.splice(0)) closeDb(db);
});

test("one handle a file, until its last holder lets go", () => {
  const file = newFile();
  const first = openDb(file);
  // The relative path resolves to the same key, so this adds a second holder, and two closings are
  // needed below.
  expect(openDb(relative(process.cwd(), file))).toBe(first);
  expect(dbInfo(file)).toEqual({ version: 1, newer: false, journal: "wal" });
  closeDb(first);
  expect(first.open).toBe(true);
  closeDb(first);
  expect(first.open).toBe(false);
  expect(dbInfo(file)).toBeUndefined();
});

test("what was deleted is gone from the file", () => {
  const file = newFile();
  const db = openDb(file);
  db.exec("CREATE TABLE said (text); INSERT INTO said VALUES ('a password'); DELETE FROM said");
  closeDb(db);
  // Closing the last connection moves the log into the main file, so the bytes read here are the
  // state after the deletion.
  expect(readFileSync(file).includes("a password")).toBe(false);
});

test("a file from before versions is marked 1, a later version's file is left alone", () => {
  for (const [stored, expected] of [
    [0, { version: 1, newer: false }],
    [2, { version: 2, newer: true }],
  ] as const) {
    // Stored 0 counts as 1 and is written back; stored 2 is above the schema version 1, so the
    // opening returns before it writes any version.
    const file = newFile();
    mkdirSync(join(folder, "deeper"), { recursive: true });
    const other = new Database(file);
    other.exec("CREATE TABLE kept (a)");
    other.pragma(`user_version = ${stored}`);
    other.close();
    const db = open(file);
    expect(dbInfo(file)).toMatchObject(expected);
    expect(db.pragma("user_version", { simple: true })).toBe(expected.version);
    expect(hasColumn(db, "kept", "a")).toBe(true);
  }
});

// The 5000 letters get as far as SQLite, which refuses them; the empty file is stopped earlier by
// its size, as SQLite would accept it as a new database.
test.each([
  ["x".repeat(5000), "file is not a database"],
  ["", "file is empty"],
])("a file that can't be read as a database is named", (content, problem) => {
  const file = newFile();
  mkdirSync(join(folder, "deeper"), { recursive: true });
  writeFileSync(file, content);
  const failure = caught(() => open(file));
  expect(failure).toMatchObject({ message: `${problem}: ${file}` });
  expect(damagedFile(failure)).toBe(file);
});

test("damage that the opening doesn't meet is found by a look, and traced to its file when it is met", async () => {
  const [whole, torn] = [newFile(), newFile()];
  open(whole);
  const before = openDb(torn);
  before.exec("CREATE TABLE t (a)");
  sql(before, "INSERT INTO t VALUES (?)").run("x".repeat(20_000));
  closeDb(before);
  const bytes = readFileSync(torn);
  // The first 4096 bytes, with the header and the schema, stay intact, so the file still opens;
  // the pages with the row's 20,000 letters are overwritten.
  writeFileSync(torn, bytes.fill(0xff, 4096));
  // The torn file is already damaged but not open yet, and the look finds nothing.
  expect(await lookForDamage()).toBeUndefined();
  const db = open(torn);
  expect(await lookForDamage()).toMatchObject({ file: torn, message: expect.stringMatching(`: ${torn}$`) });
  // Preparing needs only the schema; reading the row meets the damage. The error names no file, so
  // the open ones are checked in turn, and the whole one is passed over.
  const failure = caught(() => sql(db, "SELECT a FROM t").all());
  expect(damagedFile(failure)).toBe(torn);
  // An unknown table is an error but no damage, so no file is blamed although the torn one is
  // still open.
  expect(damagedFile(caught(() => sql(db, "SELECT a FROM unknown")))).toBeUndefined();
});

test("a file that came back from a disk that can only be read is written again", () => {
  const file = newFile();
  closeDb(openDb(file));
  chmodSync(file, 0o444);
  open(file).exec("CREATE TABLE t (a)");
  // For root, whom no right holds back.
  expect(statSync(file).mode & 0o200).toBe(0o200);
});

test("a backup that is put back beside the log of a killed run is as it was, and that run's own file loses nothing", () => {
  const [file, killed] = [newFile(), newFile()];
  const write = (db: Db, text: string) => sql(db, "INSERT INTO t VALUES (?)").run(text);
  const rows = () => sql(open(killed), "SELECT a FROM t").pluck().all();
  const first = openDb(file);
  first.exec("CREATE TABLE t (a)");
  write(first, "old");
  closeDb(first);
  // Taken after the last close, when the log has been merged, so this one file holds "old" in
  // full.
  const backup = readFileSync(file);

  write(open(file), "new");
  const kill = () => {
    // Copied while the connection is open: "new" still stands in the log, just as a killed process
    // would leave it.
    for (const part of ["", "-wal", "-run"]) copyFileSync(file + part, killed + part);
  };
  kill();
  expect(rows()).toEqual(["old", "new"]);
  // The last handle opened is the one on the killed copy. Unless it is closed, the next opening
  // would share it and never look at the replaced files.
  closeDb(opened.pop()!);
  kill();
  // Only the main file goes back; the log beside it still holds "new", which must not be played
  // into the backup.
  writeFileSync(killed, backup);
  expect(rows()).toEqual(["old"]);
});

test("a nested failure undoes only its own work, and a failed commit leaves no transaction open", () => {
  const db = open(newFile());
  db.pragma("foreign_keys = ON");
  db.exec("CREATE TABLE t (a INTEGER PRIMARY KEY, b REFERENCES t (a) DEFERRABLE INITIALLY DEFERRED)");
  const add = (a: number, b: number | null = null) => sql(db, "INSERT INTO t VALUES (?, ?)").run(a, b);
  const fail = (): never => {
    throw new Error("no");
  };
  tx(db, () => {
    add(1);
    expect(() =>
      tx(db, () => {
        add(2);
        // This savepoint is released, yet row 3 goes as well, because the savepoint around it is
        // rolled back. Rows 1 and 4 belong to the outer transaction and stay.
        tx(db, () => add(3));
        fail();
      }),
    ).toThrow("no");
    add(4);
  });
  // The reference to the missing row 99 is deferred, so the insert passes and the commit fails.
  // SQLite keeps the transaction open then, until the rollback.
  expect(() => tx(db, () => add(5, 99))).toThrow("FOREIGN KEY");
  expect(() => tx(db, () => [add(6), fail()])).toThrow("no");
  expect(db.inTransaction).toBe(false);
  expect(sql<{ a: number }>(db, "SELECT a FROM t").all()).toEqual([{ a: 1 }, { a: 4 }]);
});

test("a write that answers its row, and fails as it is committed, says so", () => {
  const db = open(newFile());
  db.pragma("foreign_keys = ON");
  db.exec("CREATE TABLE parent (id INTEGER PRIMARY KEY)");
  db.exec("CREATE TABLE child (id INTEGER PRIMARY KEY, of REFERENCES parent DEFERRABLE INITIALLY DEFERRED)");
  const add = sql<{ id: number }>(db, "INSERT INTO child (of) VALUES (?) RETURNING id");
  // The row is answered before the deferred check at the commit, so a read that stopped at the
  // first row would miss the failure.
  expect(() => add.get(7)).toThrow("FOREIGN KEY");
  sql(db, "INSERT INTO parent VALUES (7)").run();
  // The failed insert left nothing behind, so the first id is still free.
  expect(add.get(7)).toEqual({ id: 1 });
});

test("old rows go to the first account that connects, once", () => {
  const db = open(newFile());
  db.exec("CREATE TABLE t (account TEXT); INSERT INTO t VALUES (NULL), (NULL), ('B')");
  expect(claimLegacyRows(db, "t", "A")).toBe(2);
  db.exec("INSERT INTO t VALUES (NULL)");
  // The mark is kept for the table, not the account: after A's claim, B gets nothing, and the
  // later NULL row stays as it is.
  expect(claimLegacyRows(db, "t", "B")).toBe(0);
  const rows = sql<{ account: string | null }>(db, "SELECT account FROM t").all();
  expect(rows.map(({ account }) => account)).toEqual(["A", "A", "B", null]);
});

test("a process killed while it writes loses no committed row, and the next one goes on", async () => {
  const file = newFile();
  // Inside the project, so that the writer finds its packages.
  const outDir = mkdtempSync(resolve("node_modules", ".store-test-"));
  const entry = join(outDir, "writer.ts");
  // Two notes a transaction, then one byte: what was told must be there, and never half of it.
  writeFileSync(
    entry,
    `import { writeSync } from "node:fs";
     import { openDb, tx } from ${JSON.stringify(resolve("core/store/db.ts"))};
     import { Journal } from ${JSON.stringify(resolve("core/store/journal.ts"))};
     const journal = new Journal(process.argv[2], () => "A");
     for (;;) {
       tx(openDb(process.argv[2]), () => [1, 2].map(() => journal.add({ note: "n".repeat(2000) })));
       writeSync(1, ".");
     }`,
  );
  try {
    await build({
      configFile: false,
      logLevel: "error",
      build: { ssr: entry, outDir, emptyOutDir: false, rollupOptions: { output: { entryFileNames: "writer.mjs" } } },
    });
    let told = 0;
    // The second round starts on the file that the first kill left, and its goal counts on from
    // the bytes already told.
    for (const atLeast of [40, 300]) {
      const writer = spawn(process.execPath, [join(outDir, "writer.mjs"), file], {
        stdio: ["ignore", "pipe", "inherit"],
      });
      const goal = told + atLeast;
      writer.stdout.on("data", (chunk: Buffer) => {
        told += chunk.length;
        if (told >= goal) writer.kill("SIGKILL");
      });
      // Waits for "close", which comes after the output has ended, so bytes still in the pipe at
      // the kill are counted.
      await new Promise((done) => writer.once("close", done));
      expect(told).toBeGreaterThanOrEqual(goal);

      const journal = new Journal(file, () => "A");
      const db = open(file);
      const notes = journal.list({ limit: 1e9 }).length;
      // Each byte stands for two notes, so 40 bytes promise at least 80. There may be more: a
      // commit can precede a byte that was never sent.
      expect(notes).toBeGreaterThanOrEqual(told * 2);
      expect(notes % 2).toBe(0);
      expect(db.pragma("integrity_check", { simple: true })).toBe("ok");
      journal.close();
      closeDb(opened.pop()!);
    }
  } finally {
    rmSync(outDir, { recursive: true, force: true });
  }
});

test("what was written is brought to the disk once, and only where something was", async () => {
  const [first, second] = [open(newFile()), open(newFile())];
  for (const db of [first, second]) db.exec("CREATE TABLE notes (text)");
  // A connection with no recorded count is taken as changed, so this first call settles both files
  // before the counting below.
  await syncWrites();
  sql(first, "INSERT INTO notes VALUES ('a')").run();
  expect([await syncWrites(), await syncWrites()]).toEqual([1, 0]);
});
