import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { powershell, windowsProgram } from "./system-program.ts";

/** Windows and Linux let the user move these folders, so the system is asked where they are. */
const NAMES = {
  documents: { windows: "Personal", linux: "DOCUMENTS", usual: "Documents" },
  pictures: { windows: "My Pictures", linux: "PICTURES", usual: "Pictures" },
};

const SHELL_FOLDERS = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders";

function asked(program: string, args: string[]): string {
  try {
    return execFileSync(program, args, { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"], windowsHide: true });
  } catch {
    return "";
  }
}

/** Where the user keeps documents or pictures. */
export function userFolder(which: keyof typeof NAMES): string {
  const { windows, linux, usual } = NAMES[which];
  if (process.platform === "win32") {
    const value = /REG_(?:EXPAND_)?SZ\s+(.+?)\r?\n/.exec(
      asked(windowsProgram("reg.exe"), ["query", SHELL_FOLDERS, "/v", windows]),
    )?.[1];
    const folder = value?.replace(/%([^%]+)%/g, (all, name) => process.env[name] ?? all);
    if (folder && existsSync(folder)) return folder;
    // reg.exe answers in an old code page, which breaks many names. PowerShell is exact, but takes ten times as long.
    const exact = asked(...powershell(`[Environment]::GetFolderPath('${windows.replace(" ", "")}')`));
    if (exact.trim()) return exact.trim();
  }
  if (process.platform === "linux") {
    const folder = asked("xdg-user-dir", [linux]).trim();
    if (folder && folder !== homedir()) return folder;
  }
  return join(homedir(), usual);
}
