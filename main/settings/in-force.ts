import { z } from "zod";
import { author } from "../../core/call/call.ts";
import { t } from "../../shared/i18n/t.ts";
import { recordOf } from "../../shared/is-record.ts";
import type { Language, SettingsView } from "../../shared/settings.ts";
import type { Shell } from "../shell.ts";
import { orderMagicOf } from "./app-config.ts";
import { saveSettings } from "./file.ts";
import { type AppSettings, schema } from "./schema.ts";

/** The settings in force, or what a new installation has while none could be read. */
export const settingsOf = (shell: Pick<Shell, "settings">): AppSettings => shell.settings ?? schema.parse({});

/** Whether the AI in the terminal sends its orders itself; otherwise they wait in the slip. */
export const terminalSends = (shell: Pick<Shell, "settings">): boolean => settingsOf(shell).terminalOrders === "auto";

export function settingsView(shell: Shell): SettingsView {
  const { bridgeTimeoutMs, activeAccount, chosenAccount, claudeShutOut, trayShowPl, aiProvider, ...settings } =
    settingsOf(shell);
  const { chatEffort, chatDailyLimitUsd, chatMonthlyLimitUsd, chatModel, chatHistoryTurns, ...shown } = settings;
  return {
    ...shown,
    // Whoever broke the file is no new user, and must see what is wrong instead of the first steps.
    onboardingDone: shell.settings === undefined || shown.onboardingDone,
    language: shell.language,
    updateDefault: shell.updateDefault,
    eaFolder: shell.eaFolder,
    reportsDir: shell.services.runtime?.cfg.reportsDir ?? shown.reportsDir,
    restartPending: shell.restartPending,
    settingsFile: shell.settingsFile,
  };
}

/** Fails while no settings could be read: a save would write over a file that its owner has yet to mend. */
export function neededSettings(shell: Shell): AppSettings {
  if (!shell.settings) throw new Error(shell.startupError ?? t("Settings belum termuat."));
  return shell.settings;
}

const onlyLanguage = z.strictObject({ language: z.enum(["id", "en"]) });

/** Without settings, too: what is wrong with them must be understood. The window keeps it for the next start. */
function speakUnsaved(shell: Shell, language: Language): SettingsView {
  shell.spoken = language;
  shell.speak();
  shell.status.push();
  const view = settingsView(shell);
  shell.push("onSettings", view);
  return view;
}

/** For what holds although the disk has refused it: `catchUpSettings` writes it, and so does a quit. */
export function saveLater(shell: Shell, error: unknown): void {
  shell.log("settings not saved yet:", error);
  if (shell.settingsBehind) return;
  shell.settingsBehind = true;
  shell.app.once("will-quit", () => {
    try {
      catchUpSettings(shell);
    } catch (error) {
      shell.log("quit: settings not saved:", error);
    }
  });
}

/** Writes the settings that hold by now, if the disk has refused some. Fails while it still does. */
export function catchUpSettings(shell: Shell): void {
  if (!shell.settingsBehind) return;
  saveSettings(shell.settingsFile, neededSettings(shell), {});
  noteSaved(shell);
}

function noteSaved(shell: Shell): void {
  shell.settingsBehind = false;
  if (shell.simulationUnsaved) shell.status.push();
  shell.simulationUnsaved = false;
}

/**
 * Saves what a patch names and makes the running program follow. A refused patch changes nothing. Only real orders stop
 * even if that can't be saved: `catchUpSettings` does it later, and until then the status tells.
 */
export function applySettings(shell: Shell, patch: unknown): SettingsView {
  const only = onlyLanguage.safeParse(patch);
  if (!shell.settings && only.success) return speakUnsaved(shell, only.data.language);
  const before = neededSettings(shell);
  const { notifications = before.notifications, dryRun, quickAccount = before.quickAccount } = recordOf(patch);
  if (quickAccount !== before.quickAccount) {
    throw new Error(t("Akun aktif berganti saat Anda mengklik. Periksa dulu, lalu klik sekali lagi."));
  }
  const notificationsBy = notifications === before.notifications ? before.notificationsBy : author();
  const save = () => {
    try {
      const saved = saveSettings(shell.settingsFile, { ...before, notificationsBy }, patch);
      noteSaved(shell);
      return saved;
    } catch (error) {
      if (dryRun !== true) throw error;
      saveLater(shell, error);
      shell.simulationUnsaved = true;
      shell.status.push();
      return { settings: { ...before, dryRun }, restartRequired: false };
    }
  };
  const { settings, restartRequired } = save();
  const named = Object.keys(patch as object);
  const { runtime } = shell.services;

  shell.settings = settings;
  shell.restartPending ||= restartRequired;
  shell.speak();
  if (runtime && settings.dryRun !== before.dryRun) {
    runtime.setDryRun(settings.dryRun);
    shell.log("execution mode is now", runtime.mode);
    shell.status.push();
  }
  if (runtime && (settings.dryRun !== before.dryRun || settings.terminalOrders !== before.terminalOrders)) {
    void runtime.tellExperts().then(shell.status.push);
  }
  if (settings.maxAccounts !== before.maxAccounts) shell.status.push();
  runtime?.setOrderMagic(orderMagicOf(settings));
  if (runtime) runtime.usdIdrRate = settings.usdIdrRate;
  if (named.includes("theme")) shell.showColours();
  if (named.includes("updateSource")) void shell.updates.check();
  shell.log("settings saved", JSON.stringify({ dryRun: settings.dryRun, restartPending: shell.restartPending }));
  shell.emit("settings", settings, before);
  const view = settingsView(shell);
  shell.push("onSettings", view);
  return view;
}
