import { spawn } from "node:child_process";
import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { powershell, runProgram } from "./system-program.ts";

/** Some openers stay for as long as the opened program runs: what hasn't failed by now has opened. */
const FAILED_BY = 3000;

/** Starts an opener that outlives us; answers whether it went well. */
function launch(program: string, args: string[], target = ""): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(program, args, {
      detached: process.platform !== "win32",
      stdio: "ignore",
      windowsHide: true,
      env: { ...process.env, OPEN_TARGET: target },
    });
    const timer = setTimeout(() => resolve(true), FAILED_BY);
    child.on("error", () => resolve(false));
    child.on("exit", (code) => resolve(code === 0));
    child.on("close", () => clearTimeout(timer));
    child.unref();
  });
}

/** Windows' opener takes a path or address literally only from PowerShell; the target never becomes script. */
const START = "$ErrorActionPreference = 'Stop'; Start-Process -FilePath $env:OPEN_TARGET";
const SELECT = `Start-Process explorer.exe -ArgumentList ('/select,"' + $env:OPEN_TARGET + '"')`;

function open(target: string): Promise<boolean> {
  if (process.platform === "win32") return launch(...powershell(START), target);
  return launch(process.platform === "darwin" ? "open" : "xdg-open", [target]);
}

/** Opens a web address in the user's default browser. Answers what went wrong, an empty text when nothing did. */
export async function openLink(address: string): Promise<string> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (url?.protocol !== "https:" && url?.protocol !== "http:") return `Not a web address: ${address}`;
  return (await open(url.href)) ? "" : `The system could not open ${url.href}`;
}

/** Some mail programs know further fields, among them one that attaches a file of this computer. */
const MAIL_FIELD = /^(to|cc|subject|body)=/i;

/** Begins a letter in the user's mail program. Answers as `openLink` does. */
export async function openMail(address: string): Promise<string> {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (url?.protocol !== "mailto:") return `Not a mail address: ${address}`;
  const fields = url.search
    .slice(1)
    .split("&")
    .filter((field) => MAIL_FIELD.test(field));
  // Such an address may hold blanks and quotes, which would end it on a mail program's command line.
  const letter = `mailto:${url.pathname}${fields.length > 0 ? "?" : ""}${fields.join("&")}`.replace(
    /[^\w%@:?&=+,.~-]/g,
    (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase().padStart(2, "0")}`,
  );
  return (await open(letter)) ? "" : `The system could not open ${letter}`;
}

/** Opens a file or folder with the program that the system has for it. Answers as `openLink` does. */
export async function openPath(path: string): Promise<string> {
  if (!(await stat(path).catch(() => undefined))) return `${path} does not exist`;
  return (await open(path)) ? "" : `The system could not open ${path}`;
}

/** Shows a file in the system's file manager without opening it. */
export async function showInFolder(path: string): Promise<string> {
  const shown = await select(path);
  return shown ? "" : `The system could not show ${path}`;
}

async function select(path: string): Promise<boolean> {
  if (process.platform === "win32") return launch(...powershell(SELECT), path);
  if (process.platform === "darwin") return launch("open", ["-R", path]);
  const manager = ["--dest", "org.freedesktop.FileManager1", "--object-path", "/org/freedesktop/FileManager1"];
  const address = pathToFileURL(path).href.replaceAll("'", "%27");
  const show = ["--method", "org.freedesktop.FileManager1.ShowItems", `['${address}']`, ""];
  const { code } = await runProgram("gdbus", ["call", "--session", ...manager, ...show]);
  return code === 0 || open(dirname(path));
}
