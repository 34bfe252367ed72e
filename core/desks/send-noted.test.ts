/*
 * Checks that `sendNoted` has SQLite wait for the disk only around the note, by reading the
 * setting once inside `leaving` and once during the send.
 */
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import { closeDb, openDb } from "../store/db.ts";
import { sendNoted } from "./send-noted.ts";
import "../../test/owners-call.ts";

test("a power cut doesn't take the note of an order that has left", async () => {
  const db = openDb(join(freshFolder(), "store.sqlite"));
  onTestFinished(() => closeDb(db));
  // 2 is FULL, at which SQLite syncs to disk on each commit.
  const waitsForDisk = () => db.pragma("synchronous", { simple: true }) === 2;
  let noted: boolean | undefined;
  const leaving = () => {
    noted = waitsForDisk();
  };
  expect(await sendNoted({ leaving, stayed() {} }, async () => waitsForDisk())).toBe(false);
  expect(noted).toBe(true);
});
