import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { freshFolder } from "../fresh-folder.ts";

/** In place of the system's opener and save dialog: the one notes what it is given, the other answers a path. */
export function systemStandIns() {
  const folder = freshFolder();
  const [notes, pdf] = [join(folder, "opened"), join(folder, "saved.pdf")];
  const script = (names: string[], line: string) => {
    for (const name of names) writeFileSync(join(folder, name), `#!/bin/sh\n${line}\n`, { mode: 0o755 });
  };
  script(["xdg-open", "open"], `echo "$1" >> "${notes}"`);
  script(["zenity", "osascript"], `echo "${pdf}"`);
  const opened = () => (existsSync(notes) ? readFileSync(notes, "utf8").trim().split("\n") : []);
  return { env: { PATH: folder + delimiter + process.env.PATH }, opened, pdf };
}

export const isPdf = (file: string) => readFileSync(file, "latin1").startsWith("%PDF");
