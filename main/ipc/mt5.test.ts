/*
 * Drives the MetaTrader 5 handlers through a fake system and a real settings file in a fresh home
 * folder. The fake keeps two shared records: `running` is what the process list shows, and
 * `commands` collects the programs that were run. A test changes the first to set the scene and
 * reads the second to see whether a process was touched. Both are reset before each test.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CH, type Channel } from "../../shared/channels.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { WINDOWS } from "../../test/platform.ts";
import type { Mt5System } from "../mt5/terminals.ts";
import { registerMt5Ipc } from "./mt5.ts";

const CONFIG =
  "Library/Application Support/net.metaquotes.wine.metatrader5/drive_c/Program Files/MetaTrader 5/config/common.ini";
/**
 * A line of the process list with the pid in front. The name becomes part of the .app path, so two
 * names stand for two installed terminals.
 */
const app = (name: string, pid: number) => `${pid} 1 /Applications/${name}.app/Contents/MacOS/MetaTrader 5\n`;

let home: string;
let file: string;
let running: string;
let commands: string[];
beforeEach(() => {
  home = freshFolder();
  // homedir() reads USERPROFILE on Windows and HOME elsewhere, so this leads the search for the
  // settings file into the fresh folder.
  vi.stubEnv(WINDOWS ? "USERPROFILE" : "HOME", home);
  file = join(home, CONFIG);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, "[Experts]\nEnabled=0\n");
  running = app("MetaTrader 5", 500);
  commands = [];
});
afterEach(() => void vi.unstubAllEnvs());

function serve(options: { platform?: NodeJS.Platform; rehearsal?: { configFile: string } } = {}) {
  const system: Mt5System = {
    platform: options.platform ?? "darwin",
    env: {},
    exists: () => false,
    wait: async () => {},
    run: async (program) => {
      // Listing processes isn't recorded, so an empty `commands` means that nothing was closed or
      // started.
      if (program === "/bin/ps") return { code: 0, output: running };
      commands.push(program);
      // After a kill the list is empty, as if the terminal had closed at once.
      if (program === "/bin/kill") running = "";
      return { code: 0, output: "" };
    },
  };
  // The map stands in for the window: the handlers register in it by channel and are called from
  // it.
  const served = new Map<Channel, (...args: unknown[]) => unknown>();
  // The MT5 family registers no listeners, so `on` may do nothing.
  const ipc = { handle: served.set.bind(served), on: () => {} };
  registerMt5Ipc(ipc, { log: () => {}, rehearsal: options.rehearsal, system });
  // Being async, it gives a promise also for handlers that answer at once, such as those that
  // refuse a bad patch.
  return async (channel: Channel, ...args: unknown[]) => served.get(channel)!(...args);
}

test("settings are read, and changed while MT5 is closed", async () => {
  const ask = serve();
  expect(await ask(CH.mt5Config)).toMatchObject({ data: { supported: true, found: true, many: false, algo: false } });
  const done = { ok: true, data: { closed: 1, started: 1 } };
  expect(await ask(CH.mt5ConfigApply, { algo: true })).toEqual(done);
  expect(readFileSync(file, "utf8")).toContain("Enabled=1");
  // Opening comes last, after the settings were written.
  expect(commands.at(-1)).toBe("/usr/bin/open");
  // The one that was closed by hand since comes back.
  expect(await ask(CH.mt5Restart)).toEqual({ ok: true, data: { closed: 0, started: 1 } });
});

test("what is refused before any terminal is closed", async () => {
  // A second terminal runs from here on.
  running += app("MetaTrader 5 (2)", 600);
  const ask = serve();
  // These get "bad request" although two terminals are running, which shows that the patch is
  // checked before the terminals are counted.
  for (const patch of [{}, { algo: false }, { maxBars: 20_000 }, null]) {
    expect(await ask(CH.mt5ConfigApply, patch)).toEqual({ ok: false, error: "bad request" });
  }
  expect(await ask(CH.mt5ConfigApply, { algo: true })).toMatchObject({
    error: expect.stringContaining("Lebih dari satu MT5"),
  });
  // The platform is checked even before the patch: the same {} that was a bad request above is now
  // an unsupported platform. Reading still succeeds there and says that it isn't supported.
  const elsewhere = serve({ platform: "linux" });
  expect(await elsewhere(CH.mt5ConfigApply, {})).toEqual({ ok: false, error: "unsupported platform" });
  expect(await elsewhere(CH.mt5Config)).toMatchObject({ ok: true, data: { supported: false, algo: null } });
  expect(commands).toEqual([]);
});

test("a rehearsal changes its own file and no process", async () => {
  const configFile = join(home, "common.ini");
  writeFileSync(configFile, "[Experts]\n");
  const ask = serve({ rehearsal: { configFile } });
  expect(await ask(CH.mt5Restart)).toMatchObject({ ok: true });
  expect(await ask(CH.mt5ConfigApply, { algo: true })).toMatchObject({ ok: true });
  expect(readFileSync(configFile, "utf8")).toContain("Enabled=1");
  // The real settings folder holds no more than it did, so no copy or temporary file was left
  // beside its common.ini.
  expect(readdirSync(dirname(file))).toEqual(["common.ini"]);
  expect(commands).toEqual([]);
});
