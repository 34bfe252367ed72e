import { copyFileSync, existsSync, readdirSync, readFileSync } from "node:fs";
import { posix, win32 } from "node:path";
import { z } from "zod";
import { replaceFile } from "../../core/replace-file.ts";
import { MT5_BARS, type Mt5ConfigValues, type Mt5Patch } from "../../shared/mt5.ts";
import { decodeIni, encodeIni, parseIni, setIniKey } from "./ini.ts";
import type { Mt5Instance } from "./terminals.ts";

const patchSchema = z.strictObject({
  /** Algorithmic trading is the user's to switch off. */
  algo: z.literal(true).optional(),
  keepOnSwitch: z.boolean().optional(),
  maxBars: z.literal(MT5_BARS).optional(),
}) satisfies z.ZodType<Mt5Patch>;

export function patchProblem(patch: unknown): "bad" | "empty" | undefined {
  const { success, data } = patchSchema.safeParse(patch);
  if (!success) return "bad";
  return Object.keys(data).length === 0 ? "empty" : undefined;
}

/** What common.ini says of the settings that matter to the expert. */
export function viewOfIni(text: string): Mt5ConfigValues {
  const ini = parseIni(text);
  const experts = ini.get("Experts");
  const notification = ini.get("Notification");
  const enabled = experts?.get("Enabled");
  const bars = Number(ini.get("Charts")?.get("MaxBars"));
  return {
    algo: enabled === undefined ? null : enabled === "1",
    // The terminal switches algorithmic trading off with the account or the profile unless both say 0.
    keepOnSwitch: experts ? experts.get("Account") === "0" && experts.get("Profile") === "0" : null,
    webRequest: experts ? webRequests(experts) : null,
    push: notification ? notification.get("Enable") === "1" && Boolean(notification.get("PushID")?.trim()) : null,
    maxBars: bars > 0 ? bars : null,
  };
}

function webRequests(experts: Map<string, string>): "off" | "empty" | "listed" {
  if (experts.get("WebRequest") !== "1") return "off";
  return experts.get("WebRequestUrl")?.trim() ? "listed" : "empty";
}

export function applyPatch(text: string, { algo, keepOnSwitch, maxBars }: Mt5Patch): string {
  let changed = text;
  if (algo) changed = setIniKey(changed, "Experts", "Enabled", "1");
  if (keepOnSwitch !== undefined) {
    const value = keepOnSwitch ? "0" : "1";
    changed = setIniKey(changed, "Experts", "Account", value);
    changed = setIniKey(changed, "Experts", "Profile", value);
  }
  if (maxBars !== undefined) changed = setIniKey(changed, "Charts", "MaxBars", String(maxBars));
  return changed;
}

/** Only while no terminal runs: a terminal writes the file anew when it ends. The file as it was stays beside it. */
export function changeConfig(file: string, patch: Mt5Patch): void {
  const { text, encoding } = decodeIni(readFileSync(file));
  const changed = applyPatch(text, patch);
  if (changed === text) return;
  copyFileSync(file, `${file}.zuv-sebelum`);
  replaceFile(file, encodeIni(changed, encoding));
}

export interface ConfigPlaces {
  platform: NodeJS.Platform;
  home: string;
  /** Windows' folder for the data of programs. */
  appData: string | undefined;
  exists: (path: string) => boolean;
  list: (folder: string) => string[];
  read: (path: string) => Buffer;
}

export const configFiles = { exists: existsSync, list: (folder: string) => readdirSync(folder), read: readFileSync };

const MAC_CONFIG =
  "Library/Application Support/net.metaquotes.wine.metatrader5/drive_c/Program Files/MetaTrader 5/config/common.ini";

function attempt<T>(read: () => T, otherwise: T): T {
  try {
    return read();
  } catch {
    return otherwise;
  }
}

/** The common.ini of a terminal, or none. */
export function mt5ConfigFile(terminal: Mt5Instance | undefined, places: ConfigPlaces): string | undefined {
  const { platform, home, appData, exists, list, read } = places;
  if (platform === "darwin") {
    const file = posix.join(home, MAC_CONFIG);
    return exists(file) ? file : undefined;
  }
  if (platform !== "win32" || !terminal) return undefined;

  const configOf = (folder: string) => win32.join(folder, "config", "common.ini");
  const program = win32.dirname(terminal.path);
  if (terminal.args.some((arg) => arg.toLowerCase() === "/portable")) {
    return exists(configOf(program)) ? configOf(program) : undefined;
  }
  if (!appData) return undefined;
  // Each terminal keeps its data in a folder with a made-up name; origin.txt in it says whose it is.
  const plain = (path: string) =>
    path
      .trim()
      .replace(/[\\/]+$/, "")
      .toLowerCase();
  const data = win32.join(appData, "MetaQuotes", "Terminal");
  return attempt(() => list(data), [])
    .map((name) => win32.join(data, name))
    .filter((folder) => {
      const origin = attempt(() => decodeIni(read(win32.join(folder, "origin.txt"))).text, undefined);
      return origin !== undefined && plain(origin) === plain(program);
    })
    .map(configOf)
    .find(exists);
}
