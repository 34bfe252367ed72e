/*
 * Serves three requests about MetaTrader 5: reading its settings, restarting it, and changing
 * settings with a restart around the change. They share `remembered`, the terminals last seen
 * running, which look fills and which configFile and the restarts use. So look has to come before
 * configFile. The two requests that restart take turns, while reading doesn't wait for them. In a
 * rehearsal no process is looked for, closed or started, and only the named file is changed.
 */
import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Mt5ConfigView, Mt5Patch, Mt5Restarted } from "../../shared/mt5.ts";
import { failed } from "../../shared/result.ts";
import { changeConfig, configFiles, mt5ConfigFile, patchProblem, viewOfIni } from "../mt5/config.ts";
import { decodeIni } from "../mt5/ini.ts";
import { defaultMt5, findMt5, type Mt5Instance, type Mt5System, mt5System, restartMt5 } from "../mt5/terminals.ts";
import { attempt, type Ipc } from "./ipc.ts";

interface Mt5IpcContext {
  log: (...parts: unknown[]) => void;
  /** A run that a script steers touches no terminal: its settings file is named, and restarts only seem to happen. */
  rehearsal?: { configFile: string | undefined };
  system?: Mt5System;
}

/**
 * What a rehearsal answers in place of a real restart.
 */
const REHEARSED: Mt5Restarted = { closed: 1, started: 1 };
/**
 * The values of a view when there is no settings file to read: null means unknown, not switched
 * off.
 */
const UNREAD = { algo: null, keepOnSwitch: null, webRequest: null, push: null, maxBars: null };

/** Restarting MetaTrader 5, and those of its settings that the expert depends on. */
export function registerMt5Ipc(ipc: Ipc, { log, rehearsal, system = mt5System }: Mt5IpcContext): void {
  const supported = system.platform === "darwin" || system.platform === "win32";
  /** The terminals of the last look that found any, so that one can still be started after it was closed. */
  let remembered: Mt5Instance[] = [];

  async function look(): Promise<Mt5Instance[]> {
    const running = rehearsal ? [] : await findMt5(system);
    // An empty look keeps the older list. If one terminal was seen and the user then closes it,
    // the next restart closes 0 and starts 1.
    if (running.length > 0) remembered = running;
    return running;
  }

  function configFile(): string | undefined {
    // A rehearsal never falls back to the real settings: if its file isn't named or doesn't exist,
    // there is none.
    if (rehearsal) return rehearsal.configFile && existsSync(rehearsal.configFile) ? rehearsal.configFile : undefined;
    const path = defaultMt5(system);
    // A terminal that was seen goes before the default installation, which is used with no pids
    // because nothing shows it running.
    const terminal = remembered[0] ?? (path === undefined ? undefined : { path, pids: [], args: [] });
    const { platform, env } = system;
    return mt5ConfigFile(terminal, { ...configFiles, platform, home: homedir(), appData: env.APPDATA });
  }

  function neededFile(): string {
    const file = configFile();
    if (!file) throw new Error(t("Berkas pengaturan MT5 tidak ditemukan di komputer ini."));
    return file;
  }

  /** One at a time: a terminal that another request has just started must not be taken for one to close. */
  let turn: Promise<unknown> = Promise.resolve();
  const inTurn = <T>(work: () => Promise<T>) => {
    // attempt never rejects, so a request that fails can't block those that wait behind it.
    const answer = turn.then(() => attempt(work));
    turn = answer;
    return answer;
  };

  async function restart(): Promise<Mt5Restarted> {
    if (rehearsal) return REHEARSED;
    await look();
    // Gets `remembered` and not the result of the look, which is empty when the terminal was
    // closed before.
    const { closed, started } = await restartMt5({ remembered }, system);
    log(`mt5 restart: closed ${closed}, started ${started}`);
    if (started === 0) throw new Error(t("MetaTrader 5 tidak ditemukan di komputer ini. Buka MT5 sendiri."));
    return { closed, started };
  }

  async function change(patch: Mt5Patch): Promise<Mt5Restarted> {
    if (rehearsal) {
      // A missing file still throws, so a rehearsal can show that failure too.
      changeConfig(neededFile(), patch);
      return REHEARSED;
    }
    const running = await look();
    // The change goes to the settings of one terminal, so with several running it is refused
    // before any is closed.
    if (running.length > 1) {
      throw new Error(t("Lebih dari satu MT5 sedang berjalan. Tutup yang lain dulu, lalu coba lagi."));
    }
    // Found before the restart, so that a missing file is reported while the terminal is still
    // open.
    const file = neededFile();
    const done = await restartMt5({ remembered, change: () => changeConfig(file, patch) }, system);
    const { closed, started, changed, changeError: error = "" } = done;
    // The error is added only if there is one: "closed 1, started 1, changed true" has no
    // brackets.
    const outcome = `closed ${closed}, started ${started}, changed ${changed}${error && ` (${error})`}`;
    log(`mt5 config: ${Object.keys(patch).join(", ")}; ${outcome}`);
    // Comes before the check of `started`, whose message says that the settings were changed.
    if (!changed) throw new Error(t("Pengaturan MT5 tidak bisa diubah: {error}", { error }));
    if (started === 0) {
      throw new Error(
        t("Pengaturan sudah diubah, tetapi MetaTrader 5 tidak ditemukan untuk dibuka lagi. Buka MT5 sendiri."),
      );
    }
    return { closed, started };
  }

  async function read(): Promise<Mt5ConfigView> {
    // Answers without a look, as the process list isn't read on other systems.
    if (!supported) return { supported, found: false, many: false, ...UNREAD };
    const many = (await look()).length > 1;
    const file = configFile();
    const values = file ? viewOfIni(decodeIni(readFileSync(file)).text) : UNREAD;
    return { supported, found: file !== undefined, many, ...values };
  }

  ipc.handle(CH.mt5Restart, () => inTurn(restart));
  ipc.handle(CH.mt5Config, () => attempt(read));
  ipc.handle(CH.mt5ConfigApply, (patch) => {
    // Both checks stand outside the queue, so a request that can't succeed is answered at once.
    if (!supported) return failed("unsupported platform");
    if (patchProblem(patch)) return failed("bad request");
    return inTurn(() => change(patch as Mt5Patch));
  });
}
