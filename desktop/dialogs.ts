import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import { join, parse } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { BrowserProcess } from "./browser-process.ts";
import { type MessageBox, messageBoxScript, passedScript, userRestScript } from "./message-box.ts";
import { powershell, runProgram } from "./system-program.ts";
import type { Window } from "./window.ts";

export type { MessageBox } from "./message-box.ts";

/** People may leave a question standing for as long as they like. */
const PATIENCE = 2 ** 31 - 1;
const LOOK_MS = 250;

/** Where a question is asked while no window is open: a small one of its own. */
interface BoxPlace {
  title: string;
  /** A browser folder for these boxes alone. */
  profile: string;
  browser?: string;
}

/**
 * Asks the user, in the window or else in one made for the question. Answers the number of the chosen button. Fails if the
 * page goes before its user has answered a question that they didn't call for: they may not have read it. `asShown` answers
 * each text as the screen may show it by the time it comes there.
 */
export async function showMessage(
  window: Window | undefined,
  place: BoxPlace,
  box: MessageBox,
  asShown = async (text: string) => text,
): Promise<number> {
  const cancelled = box.cancel ?? box.buttons.length - 1;
  const id = randomUUID();
  // A page that is just being loaded can show it in a moment, and nobody waits for this.
  while (box.unasked && window?.loading && !window.closed) await sleep(LOOK_MS, undefined, { ref: false });
  const answers = window && !window.loading && (await window.run("true", 2000).catch(() => false));
  if (answers && box.unasked) await window.run(userRestScript, PATIENCE);
  const [message, detail] = await Promise.all([box.message, box.detail ?? ""].map(asShown));
  if (box.isDue && !(await box.isDue())) return cancelled;
  const script = messageBoxScript({ ...box, message, detail }, id);
  if (answers) {
    await window.show();
    // A page that is loaded anew takes the question with it.
    const answer = window.run(script, PATIENCE).then(Number);
    // The page may be gone by then, and the box with it.
    box.passed?.then(() => window.run(passedScript(id))).catch(() => {});
    return box.unasked ? answer : answer.catch(() => cancelled);
  }
  const { title, profile, browser: program } = place;
  const browser = await BrowserProcess.start({ title, profile, program, width: 520, height: 330 });
  const how = { awaitPromise: true, returnByValue: true };
  const answer = browser.page.send("Runtime.evaluate", { expression: script, ...how }, PATIENCE);
  box.passed?.then(() => browser.page.send("Runtime.evaluate", { expression: passedScript(id) })).catch(() => {});
  const index = await answer.then(({ result }) => Number(result.value ?? cancelled)).catch(() => cancelled);
  await browser.end();
  return index;
}

interface FileKind {
  name: string;
  /** Without the dot. */
  extension: string;
}

interface SaveQuestion {
  title: string;
  folder: string;
  name: string;
  kind: FileKind;
  /** Takes the question away, as if the user had changed their mind. */
  signal?: AbortSignal;
}

const SAVE_WINDOWS = `
  Add-Type -AssemblyName System.Windows.Forms
  # The first window of a process started without a console stays hidden: let it be this one, which owns the dialog.
  $front = New-Object Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0 }
  $front.Show()
  $dialog = New-Object Windows.Forms.SaveFileDialog
  $dialog.Title = $env:SAVE_TITLE
  $dialog.InitialDirectory = $env:SAVE_FOLDER
  $dialog.FileName = $env:SAVE_NAME
  $dialog.Filter = $env:SAVE_FILTER
  if ($dialog.ShowDialog($front) -eq 'OK') { [Console]::Write($dialog.FileName) } else { exit 1 }`;

const SAVE_MAC = `on run {theTitle, theFolder, theName}
  activate
  set place to (POSIX file theFolder) as alias
  POSIX path of (choose file name with prompt theTitle default name theName default location place)
end run`;

/**
 * Asks where to save a file; answers the path, or none when the user changed their mind. A Linux without a dialog
 * program gets the file into the proposed folder, under a name that is free.
 */
export async function askWhereToSave(question: SaveQuestion): Promise<string | undefined> {
  const { title, folder, name, kind, signal } = question;
  const ending = `.${kind.extension}`;
  const filter = `*${ending}`;
  // The dialog has asked before it answers an existing file's name, but not about that name with the ending added.
  const withEnding = (path: string) => (path.toLowerCase().endsWith(ending) ? path : freePath(path + ending));
  if (process.platform === "win32") {
    const env = { SAVE_TITLE: title, SAVE_FOLDER: folder, SAVE_NAME: name, SAVE_FILTER: `${kind.name}|${filter}` };
    const { code, output } = await runProgram(...powershell(SAVE_WINDOWS), env, signal);
    return code === 0 && output ? withEnding(output) : undefined;
  }
  if (process.platform === "darwin") {
    const { code, output } = await runProgram("osascript", ["-e", SAVE_MAC, title, folder, name], {}, signal);
    return code === 0 && output ? withEnding(output) : undefined;
  }
  const proposed = join(folder, name);
  const zenity = ["--file-selection", "--save", "--confirm-overwrite", `--title=${title}`, `--filename=${proposed}`];
  const programs: [string, string[]][] = [
    ["zenity", [...zenity, `--file-filter=${kind.name} | ${filter}`]],
    ["kdialog", ["--title", title, "--getsavefilename", proposed, `${filter}|${kind.name}`]],
  ];
  for (const [program, args] of programs) {
    const { code, output } = await runProgram(program, args, {}, signal);
    if (code === 0 && output) return withEnding(output);
    if (code === 1 || signal?.aborted) return undefined;
  }
  mkdirSync(folder, { recursive: true });
  return freePath(proposed);
}

function freePath(path: string): string {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let number = 2; existsSync(free); number++) free = join(dir, `${name} (${number})${ext}`);
  return free;
}
