import { once } from "node:events";
import { createRequire } from "node:module";
import { Worker } from "node:worker_threads";
import { DamagedFile } from "../damaged-file.ts";
import { openFiles } from "./db.ts";

const LOOK = `
  const { parentPort, workerData: { driver, files } } = require("node:worker_threads");
  const Database = require(driver);
  const problemOf = (file) => {
    try {
      const db = new Database(file, { readonly: true });
      const isWhole = db.pragma("quick_check(1)", { simple: true }) === "ok";
      db.close();
      return isWhole ? undefined : "database disk image is malformed";
    } catch (error) {
      return /^SQLITE_(CORRUPT|NOTADB)/.test(error.code) ? error.message : undefined;
    }
  };
  parentPort.postMessage(files.map((file) => ({ file, problem: problemOf(file) })).find(({ problem }) => problem));
`;

/**
 * Damage in one of the open data files that its opening didn't meet: otherwise it would show only where the damaged
 * table is read. The look has a thread of its own, since it reads whole files.
 */
export async function lookForDamage(): Promise<DamagedFile | undefined> {
  const driver = createRequire(import.meta.url).resolve("better-sqlite3");
  const look = new Worker(LOOK, { eval: true, workerData: { driver, files: openFiles() } });
  look.unref();
  const [found] = (await once(look, "message")) as [{ file: string; problem: string } | undefined];
  return found && new DamagedFile(found.file, `${found.problem}: ${found.file}`);
}
