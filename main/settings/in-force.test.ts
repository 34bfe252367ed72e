/*
 * Tests how changed settings reach the running program and the window. A small fake shell with a
 * real settings file stands in for the program, so the tests can compare three things that may
 * differ for a while: the mode the runtime was told, the settings in memory, and what is on the
 * disk.
 */
import { EventEmitter } from "node:events";
import { mkdirSync, readFileSync, rmdirSync } from "node:fs";
import { join, resolve } from "node:path";
import { expect, test, vi } from "vitest";
import { freshFolder } from "../../test/fresh-folder.ts";
import type { Shell } from "../shell.ts";
import { toAppConfig } from "./app-config.ts";
import { applySettings, catchUpSettings, settingsView } from "./in-force.ts";
import { schema } from "./schema.ts";

test("these settings never go to the window's screens", () => {
  const settings = schema.parse({ chosenAccount: "" });
  const view = settingsView({ settings, services: {} } as Shell);
  // A setting added to the schema shows up in the view unless `settingsView` takes it out, so this
  // list guards what stays behind.
  expect(Object.keys(settings).filter((name) => !(name in view))).toEqual([
    "bridgeTimeoutMs",
    "chatEffort",
    "chatDailyLimitUsd",
    "chatMonthlyLimitUsd",
    "chatModel",
    "chatHistoryTurns",
    "aiProvider",
    "claudeShutOut",
    "activeAccount",
    "chosenAccount",
    "trayShowPl",
  ]);
});

function running() {
  const settingsFile = join(freshFolder(), "settings.json");
  // A plain emitter is enough for the app: emitting "will-quit" runs the late save that
  // `saveLater` registers.
  const app = new EventEmitter();
  const settings = schema.parse({ dryRun: false });
  const runtime = { cfg: {}, usdIdrRate: 0, setDryRun: vi.fn(), setOrderMagic: vi.fn(), tellExperts: async () => [] };
  const rest = { speak: vi.fn(), log: vi.fn(), emit: vi.fn(), push: vi.fn(), status: { push: vi.fn() } };
  const shell = {
    app,
    settings,
    settingsFile,
    services: { runtime },
    restartPending: false,
    settingsBehind: false,
    simulationUnsaved: false,
    ...rest,
  };
  return { app, settingsFile, runtime, shell: shell as unknown as Shell };
}

test("the rupiah rate holds for the next report, without a restart", () => {
  const { shell, runtime } = running();
  expect(applySettings(shell, { usdIdrRate: 16_000 }).restartPending).toBe(false);
  expect(runtime.usdIdrRate).toBe(16_000);
});

test("real orders stop at once even if that can't be saved yet, and begin only once it is", () => {
  const { app, settingsFile, runtime, shell } = running();
  const stored = () => JSON.parse(readFileSync(settingsFile, "utf8"));
  // Where the file is written first there is no room for it.
  const fill = () => mkdirSync(`${settingsFile}.tmp`);
  // A folder that bears the temporary file's name makes the save fail until it is removed.
  fill();
  expect(applySettings(shell, { dryRun: true }).dryRun).toBe(true);
  expect(runtime.setDryRun).toHaveBeenLastCalledWith(true);
  expect(shell.simulationUnsaved).toBe(true);
  // Only a patch to simulation survives a failed save. This one throws before the runtime is
  // touched, which is why `setDryRun` has been called just once.
  expect(() => applySettings(shell, { dryRun: false })).toThrow("settings.json.tmp");
  expect(() => catchUpSettings(shell)).toThrow("settings.json.tmp");
  expect(runtime.setDryRun).toHaveBeenCalledOnce();
  rmdirSync(`${settingsFile}.tmp`);
  catchUpSettings(shell);
  expect([stored().dryRun, shell.simulationUnsaved]).toEqual([true, false]);

  // Saved late, by a quit too, is what holds by then.
  applySettings(shell, { dryRun: false });
  fill();
  applySettings(shell, { dryRun: true });
  rmdirSync(`${settingsFile}.tmp`);
  // This save succeeds and clears `settingsBehind`, so the quit listeners still registered find
  // nothing to write and can't bring back the earlier simulation.
  applySettings(shell, { dryRun: false });
  app.emit("will-quit");
  expect([stored().dryRun, shell.simulationUnsaved]).toEqual([false, false]);
  fill();
  applySettings(shell, { dryRun: true });
  rmdirSync(`${settingsFile}.tmp`);
  // Now the last change is still unsaved, and the quit writes it.
  app.emit("will-quit");
  expect(stored().dryRun).toBe(true);
});

test("reports never go into the program's own folder, where an update would take them along", () => {
  const folders = { userData: freshFolder(), documents: resolve("documents") };
  // "D:reports" names a drive but isn't absolute, so it falls back to the documents folder; the
  // resolved path is kept.
  const [other, own] = ["D:reports", resolve("own")].map((reportsDir) => schema.parse({ reportsDir }));
  expect(toAppConfig(other, folders).reportsDir).toBe(join(folders.documents, "Zuvara", "reports"));
  expect(toAppConfig(own, folders).reportsDir).toBe(resolve("own"));
});
