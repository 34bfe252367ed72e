import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { fileIn, fileStamp } from "../files.ts";
import { onceFree } from "../replace-file.ts";

/** Leaves room for the stamp in the longest name that a file may have. */
const LONGEST_NAME = 100;

/** Tells when a report was made, as its file's name carries it. */
export type Stamping = () => string;

export const BY_MINUTE: Stamping = () => fileStamp();
export const BY_SECOND: Stamping = () => new Date().toISOString().slice(11, 19).replaceAll(":", "");

const OPENERS: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer" };

/** What an AI can run in any shell of the system to show the file to its user. */
export const openCommand = (file: string): string => `${OPENERS[process.platform] ?? "xdg-open"} "${file}"`;

export interface ReportFileResult {
  file: string;
  open_with: string;
}

/** Whose report each file is. The page can't say that itself: it may be one that hides its account's number. */
const owners = new Map<string, string>();

/**
 * A report replaces only one of the same account; beside any other file it gets "-2", "-3" and so on. Nothing here yields:
 * two reports never choose one name.
 */
export function writeReport(
  { folder, account, name, page }: { folder: string; account: string; name: string; page: string },
  stamp = BY_MINUTE,
): ReportFileResult {
  mkdirSync(folder, { recursive: true });
  const stamped = `${name.slice(0, LONGEST_NAME)}-${stamp()}`;
  for (let copy = 1; ; copy++) {
    const file = fileIn(folder, copy > 1 ? `${stamped}-${copy}` : stamped, "html");
    if (existsSync(file) && owners.get(file) !== account) continue;
    writeWhole(file, page);
    owners.set(file, account);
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
