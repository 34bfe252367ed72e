import { existsSync, rmSync } from "node:fs";
import { dirname, join } from "node:path";
import type { z } from "zod";
import { DamagedFile, unreadable } from "../../core/damaged-file.ts";
import { readJsonFile } from "../../core/read-json-file.ts";
import { onceFree, replaceFile } from "../../core/replace-file.ts";
import type { AiProvider } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Language } from "../../shared/settings.ts";
import { type AppSettings, editableSchema, type SettingsPatch, schema } from "./schema.ts";

/** These work from the next start on. */
const RESTART_KEYS = ["reportsDir"] as const satisfies readonly (keyof SettingsPatch)[];

const issues = (error: z.ZodError): string =>
  error.issues.map(({ path, message }) => (path.length > 0 ? `${path.join(".")}: ${message}` : message)).join("; ");

function check<T>(form: z.ZodType<T>, value: unknown): T {
  const result = form.safeParse(value);
  if (!result.success) throw new Error(issues(result.error));
  return result.data;
}

/**
 * An empty file that lies beside the settings while no real orders are sent. Settings that come from a copy can't begin
 * them: that is asked for in the window.
 */
const simulationMark = (file: string): string => join(dirname(file), "simulation");

function markMode(file: string, { dryRun }: AppSettings): void {
  const mark = simulationMark(file);
  if (dryRun === existsSync(mark)) return;
  if (dryRun) replaceFile(mark, "");
  else onceFree(mark, () => rmSync(mark));
}

function write(file: string, settings: AppSettings): AppSettings {
  const complete = check(schema, settings);
  // The mark comes first and goes last: a change to LIVE that fails on its way begins no real orders.
  if (complete.dryRun) markMode(file, complete);
  replaceFile(file, `${JSON.stringify(complete, null, 2)}\n`);
  markMode(file, complete);
  return complete;
}

function readJson(file: string): unknown {
  try {
    return readJsonFile(file);
  } catch (error) {
    const { message } = error as Error;
    throw unreadable(file, t("settings.json tidak bisa dibaca ({error}): {file}", { error: message, file }), error);
  }
}

/**
 * A file that can't be used is left for its owner to mend. `inUse`: the program was used before, so its file was lost. The
 * first steps would only hold back that word. `language` is for a new file. `liveHeld`: the file says LIVE, but the folder
 * was in simulation, and stays there.
 */
export function loadSettings(
  userData: string,
  inUse = false,
  language?: Language,
): { settings: AppSettings; file: string; liveHeld: boolean } {
  const file = join(userData, "settings.json");
  const stored = existsSync(file);
  const raw = stored ? readJson(file) : { onboardingDone: inUse, language };
  const result = schema.safeParse(raw);
  if (!result.success) {
    throw new DamagedFile(file, t("settings.json tidak valid: {issues}", { issues: issues(result.error) }));
  }
  const liveHeld = !result.data.dryRun && existsSync(simulationMark(file));
  const settings = liveHeld ? { ...result.data, dryRun: true } : result.data;
  const isWhole = stored && Object.keys(settings).every((key) => Object.hasOwn(raw as object, key));
  if (liveHeld || !isWhole) write(file, settings);
  else markMode(file, settings);
  return { settings, file, liveHeld };
}

/** A patch with one bad value or one key that isn't the window's to change alters nothing. */
export function saveSettings(
  file: string,
  current: AppSettings,
  patch: unknown,
): { settings: AppSettings; restartRequired: boolean } {
  const changes = Object.entries(check(editableSchema, patch)).filter(([, value]) => value !== undefined);
  const settings = write(file, { ...current, ...Object.fromEntries(changes) });
  return { settings, restartRequired: RESTART_KEYS.some((key) => settings[key] !== current[key]) };
}

export const saveAiProvider = (file: string, current: AppSettings, aiProvider: AiProvider): AppSettings =>
  write(file, { ...current, aiProvider });

export const saveClaudeShutOut = (file: string, current: AppSettings, claudeShutOut: boolean): AppSettings =>
  write(file, { ...current, claudeShutOut });

export const saveActiveAccount = (
  file: string,
  current: AppSettings,
  accounts: Pick<AppSettings, "activeAccount" | "chosenAccount">,
): AppSettings => write(file, { ...current, ...accounts });
