import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { fileIn, fileStamp } from "../files.ts";
import { onceFree } from "../replace-file.ts";

/** Leaves room for the stamp in the longest name that a file may have. */
const LONGEST_NAME = 100;

export interface Stamping {
  stepMs: number;
  stamp(at: Date): string;
}

export const BY_MINUTE: Stamping = { stepMs: 60_000, stamp: fileStamp };
export const BY_SECOND: Stamping = { stepMs: 1000, stamp: (at) => at.toISOString().slice(11, 19).replaceAll(":", "") };

const OPENERS: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer" };

/** What an AI can run in any shell of the system to show the file to its user. */
export const openCommand = (file: string): string => `${OPENERS[process.platform] ?? "xdg-open"} "${file}"`;

export interface ReportFileResult {
  file: string;
  open_with: string;
}

/**
 * A report replaces only one of the same account; beside another account's it takes the next free stamp. Its last line
 * says whose it is, so this also holds over a restart. Nothing here yields: two reports never choose one name.
 */
export function writeReport(
  { folder, account, name, page }: { folder: string; account: string; name: string; page: string },
  { stepMs, stamp } = BY_MINUTE,
): ReportFileResult {
  const owner = `<!-- ${encodeURIComponent(account)} -->\n`;
  mkdirSync(folder, { recursive: true });
  for (let at = Date.now(); ; at += stepMs) {
    const file = fileIn(folder, `${name.slice(0, LONGEST_NAME)}-${stamp(new Date(at))}`, "html");
    if (
      existsSync(file) &&
      onceFree(file, () => readFileSync(file))
        .subarray(-owner.length)
        .toString() !== owner
    )
      continue;
    writeWhole(file, page + owner);
    return { file, open_with: openCommand(file) };
  }
}

/** A full disk leaves neither half a page nor a damaged earlier one. */
function writeWhole(file: string, text: string): void {
  const draft = `${file}.part`;
  try {
    onceFree(file, () => writeFileSync(draft, text));
    onceFree(file, () => renameSync(draft, file));
  } finally {
    rmSync(draft, { force: true });
  }
}
