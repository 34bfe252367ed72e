import { existsSync } from "node:fs";
import { join } from "node:path";
import type { z } from "zod";
import { DamagedFile, unreadable } from "../../core/damaged-file.ts";
import { readJsonFile } from "../../core/read-json-file.ts";
import { replaceFile } from "../../core/replace-file.ts";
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

function write(file: string, settings: AppSettings): AppSettings {
  const complete = check(schema, settings);
  replaceFile(file, `${JSON.stringify(complete, null, 2)}\n`);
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
 * first steps would only hold back that word. `language` is for a new file.
 */
export function loadSettings(
  userData: string,
  inUse = false,
  language?: Language,
): { settings: AppSettings; file: string } {
  const file = join(userData, "settings.json");
  const stored = existsSync(file);
  const raw = stored ? readJson(file) : { onboardingDone: inUse, language };
  const result = schema.safeParse(raw);
  if (!result.success) {
    throw new DamagedFile(file, t("settings.json tidak valid: {issues}", { issues: issues(result.error) }));
  }
  const settings = result.data;
  if (!stored || Object.keys(settings).some((key) => !Object.hasOwn(raw as object, key))) write(file, settings);
  return { settings, file };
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
