/*
 * Asks what to do about a damaged file and, if the user agrees, moves it out of the way for the
 * next start. Nothing is moved while the question is open: the move is registered for the end of
 * this run, and then the program relaunches.
 */
import { existsSync, renameSync } from "node:fs";
import { onceFree } from "../core/replace-file.ts";
import type { MessageBox } from "../desktop/dialogs.ts";
import { showInFolder } from "../desktop/opening.ts";
import { EA_GOES_ON } from "../shared/i18n/passages.ts";
import { t } from "../shared/i18n/t.ts";
import { DAMAGED, lossOf, putBack } from "./lost-files.ts";
import type { Shell } from "./shell.ts";

/**
 * Both numbers are positions in the buttons of the question and must follow their order.
 */
const FRESH = 0;
const FOLDER = 1;

export interface Damaged {
  file: string;
  /** Names the file. */
  problem: string;
}

function damagedQuestion({ file, problem }: Damaged, isRunning: boolean): MessageBox {
  return {
    kind: "warning",
    message: isRunning ? t("Satu file rusak") : t("ZUV tidak bisa mulai: satu file rusak"),
    detail: [
      problem,
      ...(isRunning ? [] : [t(EA_GOES_ON)]),
      putBack([file]),
      t("Atau lanjutkan dengan file baru; yang rusak tetap disimpan di sebelahnya."),
      lossOf(file),
    ].join("\n\n"),
    buttons: [t("Lanjut dengan file baru"), t("Buka folder"), t("Nanti")],
    default: FOLDER,
  };
}

/** Keeps a file under another name, and with it what SQLite has written beside it. */
export function setAside(file: string, now = new Date()): string {
  // Of the ISO time only the digits stay, and the first 14 of them run from the year to the
  // second, in UTC.
  const aside = `${file}${DAMAGED}${now.toISOString().replace(/\D/g, "").slice(0, 14)}`;
  // The file itself moves last, so an error on a part beside it leaves it under its own name.
  for (const part of ["-wal", "-shm", ""]) {
    if (existsSync(file + part)) onceFree(file + part, () => renameSync(file + part, aside + part));
  }
  return aside;
}

/** The next start makes the file anew, and tells what was lost with it. */
export async function offerFreshFile(shell: Shell, damaged: Damaged): Promise<void> {
  const { app, ask, quit, log, noted } = shell;
  const { file } = damaged;
  const question = damagedQuestion(damaged, shell.startupError === undefined);
  let answer = await ask({ ...question, unasked: true });
  while (answer === FOLDER) {
    noted(showInFolder(file));
    answer = await ask(question);
  }
  // "Nanti" ends here, with the file untouched and no restart.
  if (answer !== FRESH) return;
  // By then nothing has it open any more.
  app.once("will-quit", () => {
    try {
      log("damaged file kept as", setAside(file));
    } catch (error) {
      log("damaged file not moved:", error);
    }
  });
  // Comes after the handler is registered, since the move happens while this run quits.
  quit.relaunch();
}
