/*
 * Checks how the settings in a terminal's common.ini are read, patched and written back, and how
 * running terminals are found, closed and started again. The settings tests mostly pass plain text
 * through, while changeConfig works on real files in a fresh folder. The restart tests run on a
 * scripted Mt5System: process listings come from a prepared queue, and the other commands are only
 * recorded. A change made during a restart can go into that same record, so its place among the
 * kills and starts shows the order.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Mt5Patch } from "../../shared/mt5.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { applyPatch, type ConfigPlaces, changeConfig, mt5ConfigFile, patchProblem, viewOfIni } from "./config.ts";
import { decodeIni, encodeIni } from "./ini.ts";
import { findMt5, type Mt5System, restartMt5 } from "./terminals.ts";

/**
 * Experts has no Profile key, and its WebRequestUrl is present but blank. The tests below depend
 * on both gaps.
 */
const INI = [
  "[Common]",
  "Login=1",
  "[Charts]",
  "MaxBars=100000",
  "",
  "[Experts]",
  "Enabled=0",
  "Account=1",
  "WebRequest=1",
  "WebRequestUrl=",
  "",
  "[Notification]",
  "Enable=1",
  "PushID=AB12",
  "",
].join("\r\n");

test("what the file says, and what it lacks", () => {
  expect(viewOfIni(INI)).toEqual({
    algo: false,
    keepOnSwitch: false,
    webRequest: "empty",
    push: true,
    maxBars: 100000,
  });
  // Enabled stands before the first section, so the parser drops it. "many" becomes NaN, which
  // fails the test for more than 0 and gives null.
  const nothing = { algo: null, keepOnSwitch: null, webRequest: null, push: null, maxBars: null };
  expect(viewOfIni("Enabled=1\n[Charts]\nMaxBars=many")).toEqual(nothing);
});

test("a change touches its own lines only", () => {
  // Profile is missing, so it goes in after the last line of Experts that isn't blank, ahead of
  // the empty line that parts the sections.
  expect(applyPatch(INI, { algo: true, keepOnSwitch: true, maxBars: 50000 })).toBe(
    INI.replace("Enabled=0", "Enabled=1")
      .replace("Account=1", "Account=0")
      .replace("WebRequestUrl=", "WebRequestUrl=\r\nProfile=0")
      .replace("100000", "50000"),
  );
  // A missing section is appended at the end, after the trailing blank lines have been removed.
  expect(applyPatch("[Common]\nLogin=1\n\n\n", { algo: true })).toBe("[Common]\nLogin=1\n[Experts]\nEnabled=1\n");
  const kept = applyPatch(INI, { keepOnSwitch: true });
  // Applying the same patch twice must give identical text, since changeConfig compares the two to
  // decide whether to write at all.
  expect(applyPatch(kept, { keepOnSwitch: true })).toBe(kept);
});

// The schema is strict: an unknown key such as push spoils a patch even when the rest of it is
// valid.
test.each([
  ["bad", [null, [], { algo: false }, { maxBars: 20000 }, { keepOnSwitch: 1 }, { algo: true, push: true }]],
  ["empty", [{}]],
  [undefined, [{ algo: true }, { keepOnSwitch: false, maxBars: 10000 }]],
])("patches that are %s", (problem, patches) => {
  for (const patch of patches) expect(patchProblem(patch), JSON.stringify(patch)).toBe(problem);
});

test("the file keeps its encoding and line ends, and a copy of what it was", () => {
  const folder = freshFolder();
  const file = join(folder, "common.ini");
  const patch: Mt5Patch = { algo: true };
  const changed = INI.replace("Enabled=0", "Enabled=1");
  // The mark at the start survives in UTF-16 but is dropped from UTF-8, so the second result is
  // three bytes shorter than a plain edit would be.
  const cases: [Buffer, Buffer][] = [
    [Buffer.from(`\uFEFF${INI}`, "utf16le"), Buffer.from(`\uFEFF${changed}`, "utf16le")],
    [Buffer.from(`\uFEFF${INI}`), Buffer.from(changed)],
    // A server's name in a Windows code page is no UTF-8.
    [Buffer.from(`;\xc4\r\n${INI}`, "latin1"), Buffer.from(`;\xc4\r\n${changed}`, "latin1")],
  ];
  for (const [before, after] of cases) {
    writeFileSync(file, before);
    changeConfig(file, patch);
    expect(readFileSync(file).equals(after)).toBe(true);
    expect(readFileSync(`${file}.zuv-sebelum`).equals(before)).toBe(true);
  }
  // The file already holds Enabled=1 here, so changeConfig returns before copying, and no new copy
  // may appear.
  rmSync(`${file}.zuv-sebelum`);
  changeConfig(file, patch);
  expect(readdirSync(folder)).toEqual(["common.ini"]);
});

test("a terminal's data folder is found by its origin", () => {
  const data = "C:\\Users\\a\\AppData\\Roaming\\MetaQuotes\\Terminal";
  // BBB's origin differs from the program's folder in case, a trailing backslash and a line end;
  // all three are evened out before comparing.
  const files: Record<string, Buffer> = {
    [`${data}\\AAA\\origin.txt`]: encodeIni("C:\\Other", "utf16le"),
    [`${data}\\AAA\\config\\common.ini`]: Buffer.from(""),
    [`${data}\\BBB\\origin.txt`]: encodeIni("c:\\MT5\\\r\n", "utf16le"),
    [`${data}\\BBB\\config\\common.ini`]: Buffer.from(""),
    "C:\\MT5\\config\\common.ini": Buffer.from(""),
  };
  const places: ConfigPlaces = {
    platform: "win32",
    home: "C:\\Users\\a",
    appData: "C:\\Users\\a\\AppData\\Roaming",
    exists: (path) => path in files,
    list: () => ["Common", "AAA", "BBB"],
    read: (path) => {
      // Common has no origin.txt. The throw stands for a failed read, which must skip that folder
      // and not end the search.
      if (!(path in files)) throw new Error("ENOENT");
      return files[path];
    },
  };
  const terminal = { path: "C:\\MT5\\terminal64.exe", pids: [1], args: [] as string[] };
  expect(mt5ConfigFile(terminal, places)).toBe(`${data}\\BBB\\config\\common.ini`);
  // A portable terminal keeps its config beside the program, and the switch counts in any case.
  expect(mt5ConfigFile({ ...terminal, args: ["/Portable"] }, places)).toBe("C:\\MT5\\config\\common.ini");
  expect(mt5ConfigFile(undefined, places)).toBeUndefined();
  expect(decodeIni(encodeIni("é", "utf16le")).text).toBe("é");
});

/** A computer on which every question gets the next of these answers; the last one repeats. */
function computer(platform: NodeJS.Platform, answers: { code: number; output: string }[]) {
  const commands: string[] = [];
  const system: Mt5System = {
    platform,
    env: {},
    exists: (path) => path.includes("MetaTrader 5"),
    wait: async () => {},
    run: async (program, args, env) => {
      // PowerShell gets its script as base64 of UTF-16 in the last argument, so it must be decoded
      // to tell a listing from a start.
      const script = program.endsWith("powershell.exe") ? Buffer.from(args.at(-1)!, "base64").toString("utf16le") : "";
      if (program === "/bin/ps" || script.includes("Get-CimInstance")) {
        return answers.length > 1 ? answers.shift()! : answers[0];
      }
      // Only a start on Windows passes env, with the path and switches in it; trim removes the
      // space left when there are no switches.
      commands.push(
        env ? `start ${env.MT5_PATH} ${env.MT5_ARGS}`.trim() : [program.replace(/^.*\\/, ""), ...args].join(" "),
      );
      return { code: 0, output: "" };
    },
  };
  return { system, commands };
}

/**
 * Process 502 names no bundle in its command. It is found through its parents, 502 to 501 to 500.
 */
const MAC = `
    1     0 /sbin/launchd
  500     1 /Applications/MetaTrader 5 (2).app/Contents/MacOS/MetaTrader 5
  501   500 /Applications/MetaTrader 5 (2).app/Contents/SharedSupport/wine/bin/wine64
  502   501 C:\\Program Files\\MetaTrader 5\\terminal64.exe
  600     1 /Applications/Notes.app/Contents/MacOS/Notes`;

test("macOS: a terminal goes with everything it started, and the change waits until it is gone", async () => {
  // The first listing finds the terminal, the second still shows it after the kill, and the third
  // lets the change go ahead.
  const { system, commands } = computer("darwin", [
    { code: 0, output: MAC },
    { code: 0, output: MAC },
    { code: 0, output: "1 0 /sbin/launchd" },
  ]);
  const change = () => commands.push("change");
  const path = "/Applications/MetaTrader 5 (2).app";
  expect(await restartMt5({ change }, system)).toEqual({ closed: 1, started: 1, paths: [path], changed: true });
  expect(commands).toEqual([
    "/bin/kill -9 500 501 502",
    "/usr/bin/pkill -9 -f /Applications/MetaTrader 5 \\(2\\)\\.app/Contents/SharedSupport/wine",
    "change",
    `/usr/bin/open -a ${path}`,
  ]);
});

const terminal = (ProcessId: number, ExecutablePath: string | null, CommandLine = "") => ({
  ProcessId,
  ExecutablePath,
  CommandLine,
});
const answer = (...records: object[]) => ({ code: 0, output: JSON.stringify(records) });

test("Windows: terminals come back with the switches that they had", async () => {
  // The quotes are stripped when the switches are read, and put back at the start because the path
  // holds a space.
  const line = '"C:\\MT 5\\terminal64.exe" /portable /config:"C:\\my files\\a.ini"';
  const { system, commands } = computer("win32", [
    answer(terminal(7, "C:\\MT 5\\terminal64.exe", line), terminal(8, "c:\\mt 5\\TERMINAL64.exe")),
    { code: 0, output: "" },
  ]);
  // Both records name one path in different case, so they count as one terminal with two process
  // ids.
  expect(await restartMt5({}, system)).toEqual({ closed: 1, started: 1, paths: ["C:\\MT 5\\terminal64.exe"] });
  expect(commands).toEqual([
    "taskkill.exe /F /T /PID 7 /PID 8",
    'start C:\\MT 5\\terminal64.exe /portable /config:"C:\\my files\\a.ini"',
  ]);
});

test("nothing is changed while a terminal runs or may run, and the terminals come back all the same", async () => {
  const stays = answer(terminal(7, "C:\\MT5\\terminal64.exe"));
  // Three ways to be unsure: a terminal that outlives all 25 further looks, one whose path is
  // withheld, and a listing that fails. In the last two nothing is killed, and the usual
  // installation starts.
  for (const answers of [[stays], [answer(terminal(7, null))], [{ code: 1, output: "" }]]) {
    const { system, commands } = computer("win32", answers);
    const result = await restartMt5({ change: () => commands.push("change") }, system);
    expect(result).toMatchObject({ started: 1, changed: false, changeError: "MT5 is still running" });
    expect(commands).not.toContain("change");
  }
});

test("without a running terminal the usual one starts; other systems have none", async () => {
  const { system } = computer("win32", [{ code: 0, output: "" }]);
  expect(await restartMt5({}, system)).toMatchObject({ closed: 0, started: 1 });
  // Remembered terminals go before the usual installation, which exists on this computer too.
  const remembered = [{ path: "D:\\mt5\\terminal64.exe", pids: [1], args: [] }];
  expect(await restartMt5({ remembered }, system)).toMatchObject({ paths: ["D:\\mt5\\terminal64.exe"] });
  // The empty queue is enough, because an unsupported platform is turned away before any listing
  // is asked for.
  const linux = computer("linux", []).system;
  expect(await findMt5(linux)).toEqual([]);
  await expect(restartMt5({}, linux)).rejects.toThrow("unsupported platform");
});
