import { randomInt } from "node:crypto";
import { closeSync, existsSync, openSync, readFileSync, readSync, renameSync, rmSync, writeFileSync } from "node:fs";
import type Database from "better-sqlite3";
import { onceFree } from "../replace-file.ts";

/**
 * A run that is killed leaves SQLite's log beside its data file. If a backup is then put back in that file's place,
 * SQLite would lay the log over it: the user would get a mixture of both. So each run writes a number of its own into
 * the file, and the same beside it.
 */
const beside = (file: string) => `${file}-run`;

/** Where SQLite keeps `application_id`, which is for its users. */
const NUMBER_AT = 68;

/** Nothing for a file whose head is damaged: the log may hold a whole one. */
function numberIn(file: string): number | undefined {
  const bytes = Buffer.alloc(NUMBER_AT + 4);
  const handle = openSync(file, "r");
  try {
    readSync(handle, bytes);
  } finally {
    closeSync(handle);
  }
  return bytes.toString("latin1", 0, 15) === "SQLite format 3" ? bytes.readInt32BE(NUMBER_AT) : undefined;
}

/** Before the file is opened: a log of another file's keeps its content under another name. */
export function putForeignLogAside(file: string): void {
  if (!existsSync(file) || !existsSync(`${file}-wal`) || !existsSync(beside(file))) return;
  const number = Number(readFileSync(beside(file), "utf8"));
  // Without a number the computer went off before it was written.
  if (!number || [number, undefined].includes(numberIn(file))) return;
  onceFree(file, () => renameSync(`${file}-wal`, `${file}-wal.other`));
  rmSync(`${file}-shm`, { force: true });
}

/** Once the file is open, and before anything is written. */
export function beginRun(db: Database.Database, file: string): void {
  try {
    // In this order no log is ever taken for a foreign one, whenever the computer goes off.
    rmSync(beside(file), { force: true });
    const number = randomInt(1, 2 ** 31);
    db.pragma(`application_id = ${number}`);
    db.pragma("wal_checkpoint(TRUNCATE)");
    if (numberIn(file) === number) writeFileSync(beside(file), String(number));
  } catch {
    // A full disk or a folder that can't be written: the file's users will tell.
  }
}

export function endRun(file: string): void {
  try {
    rmSync(beside(file), { force: true });
  } catch {
    // Without a log beside it, it says nothing.
  }
}
