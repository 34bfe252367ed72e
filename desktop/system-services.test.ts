/*
 * Runs the functions that hand work to the system's programs against shell scripts of the same
 * names, and checks which arguments arrive and what is made of output and exit codes. Each test
 * gets a fresh folder whose `bin` is the whole PATH, so a program exists only once `fake` has put
 * it there, and a second `fake` of that name replaces the first.
 */
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { freshFolder } from "../test/fresh-folder.ts";
import { findBrowser } from "./browser.ts";
import { askWhereToSave } from "./dialogs.ts";
import { userFolder } from "./folders.ts";
import { openLink, openMail, openPath, showInFolder } from "./opening.ts";
import { keepAwake } from "./power.ts";

/** For a busy machine. */
const PATIENT = { timeout: 10_000 };

let folder: string;
beforeEach(() => {
  folder = freshFolder();
  mkdirSync(join(folder, "bin"));
  vi.stubEnv("PATH", join(folder, "bin"));
});
afterEach(() => {
  vi.unstubAllEnvs();
});

/** Puts a program of the system's in place that notes its arguments, one a line, and then does as told. */
function fake(name: string, then = "") {
  const file = join(folder, "bin", name);
  const notes = join(folder, name);
  // Quoting `$@` keeps an argument with spaces on one line. The `>` empties the notes at each
  // start, so the reader shows the last call alone.
  writeFileSync(file, `#!/bin/sh\nfor one in "$@"; do echo "$one"; done > "${notes}"\n${then}\n`);
  chmodSync(file, 0o755);
  return () => readFileSync(notes, "utf8").trimEnd().split("\n");
}

describe.runIf(process.platform === "linux")("with the system's own programs", () => {
  it("opens links and files as one argument, whatever they contain", async () => {
    const opened = fake("xdg-open");
    expect(await openLink("https://example.com/?a=$(id)&b='x y'")).toBe("");
    expect(opened()).toEqual(["https://example.com/?a=$(id)&b=%27x%20y%27"]);
    const file = join(folder, "a b; echo $HOME.html");
    writeFileSync(file, "");
    expect(await openPath(file)).toBe("");
    expect(opened()).toEqual([file]);
  });

  it("begins a letter without attachments, and without anything that ends the address", async () => {
    const opened = fake("xdg-open");
    // The quotes, spaces and slash come out percent-encoded. `Attach` and `%61ttach`, which
    // decodes to `attach`, are both dropped, so neither capitals nor encoding gets an attachment
    // through.
    expect(await openMail('mailto:a@example.com" /a "b?Attach=/etc/passwd&subject=Hi%20there&%61ttach=x')).toBe("");
    expect(opened()).toEqual(["mailto:a@example.com%22%20%2Fa%20%22b?subject=Hi%20there"]);
    expect(await openMail("file:///etc/passwd")).toContain("Not a mail address");
  });

  it("says what could not be opened", async () => {
    expect(await openLink("file:///etc/passwd")).toBe("Not a web address: file:///etc/passwd");
    expect(await openPath(join(folder, "missing"))).toContain("does not exist");
    // There is no `xdg-open` in `bin` yet, so even a folder that exists can't be opened.
    expect(await openPath(folder)).toBe(`The system could not open ${folder}`);
    fake("xdg-open", "exit 4");
    expect(await openLink("https://example.com")).toBe("The system could not open https://example.com/");
  });

  it("shows a file in the file manager, or its folder where there is none to ask", async () => {
    const opened = fake("xdg-open");
    const asked = fake("gdbus");
    expect(await showInFolder(join(folder, "it's.png"))).toBe("");
    expect(asked().join(" ")).toContain("/it%27s.png']");
    // With `gdbus` gone, `xdg-open` gets the folder and not the file, which it would open instead
    // of showing.
    rmSync(join(folder, "bin", "gdbus"));
    expect(await showInFolder(join(folder, "it's.png"))).toBe("");
    expect(opened()).toEqual([folder]);
  });

  it("asks where to save, and never takes a file that the user wasn't asked about", async () => {
    const pictures = join(folder, "Pictures");
    const question = { title: "Save it", folder: pictures, name: "a.png", kind: { name: "PNG", extension: "png" } };
    // Without `zenity` nobody can be asked, and a free name is chosen. This call must also create
    // `Pictures`: the test never does, and the next line writes into it.
    expect(await askWhereToSave(question)).toBe(join(pictures, "a.png"));
    writeFileSync(join(pictures, "a.png"), "");
    expect(await askWhereToSave(question)).toBe(join(pictures, "a (2).png"));
    const asked = fake("zenity", `echo "${pictures}/A.PNG"`);
    expect(await askWhereToSave(question)).toBe(join(pictures, "A.PNG"));
    expect(asked()).toContain(`--filename=${pictures}/a.png`);
    // The user confirmed "a", but with its extension that is the existing `a.png`, about which the
    // dialog didn't ask. So the name moves on to "a (2).png".
    fake("zenity", `echo "${pictures}/a"`);
    expect(await askWhereToSave(question)).toBe(join(pictures, "a (2).png"));
    fake("zenity", "exit 1");
    expect(await askWhereToSave(question)).toBeUndefined();
    // `exec` puts `sleep` in the shell's place, so that ending the program leaves no `sleep`
    // behind. It needs its full path because PATH holds only `bin`.
    fake("zenity", "exec /bin/sleep 60");
    expect(await askWhereToSave({ ...question, signal: AbortSignal.timeout(300) })).toBeUndefined();
  });

  it("keeps the computer awake for as long as it is wanted", async () => {
    const failed = vi.fn();
    // `read` returns when its input closes, so "ended" appears only if `stop` lets go of the
    // input; a program killed outright would not write it.
    fake("systemd-inhibit", `read line; echo ended > "${folder}/ended"`);
    const stop = keepAwake("an automation waits", failed);
    await vi.waitFor(() => expect(existsSync(join(folder, "systemd-inhibit"))).toBe(true), PATIENT);
    expect(existsSync(join(folder, "ended"))).toBe(false);
    stop();
    await vi.waitFor(() => expect(existsSync(join(folder, "ended"))).toBe(true), PATIENT);
    expect(failed).not.toHaveBeenCalled();
    // A program that ends before anyone has called `stop` must be reported as failed.
    fake("systemd-inhibit", "exit 1");
    keepAwake("an automation waits", failed);
    await vi.waitFor(() => expect(failed).toHaveBeenCalledOnce(), PATIENT);
  });

  it("finds the user's folders and the browser", () => {
    expect(userFolder("documents")).toMatch(/Documents$/);
    fake("xdg-user-dir", "echo /home/me/Dokumen");
    expect(userFolder("documents")).toBe("/home/me/Dokumen");
    fake("chromium");
    const env = { PATH: join(folder, "bin") };
    expect(findBrowser(undefined, env)).toBe(join(folder, "bin", "chromium"));
    fake("google-chrome");
    expect(findBrowser(undefined, env)).toBe(join(folder, "bin", "google-chrome"));
    // A browser named by a setting wins over those found in PATH; if it is missing, nothing else
    // is taken in its place.
    expect(findBrowser(join(folder, "bin", "chromium"), env)).toBe(join(folder, "bin", "chromium"));
    expect(findBrowser("/missing", env)).toBeUndefined();
  });
});
