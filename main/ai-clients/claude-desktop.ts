import { copyFileSync, existsSync, readdirSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { replaceFile } from "../../core/replace-file.ts";
import type { ClaudeLinkState } from "../../shared/ai-clients.ts";
import { t } from "../../shared/i18n/t.ts";
import { type Config, readConfig, serversOf } from "./client-config.ts";
import type { ShimCommand } from "./shim-command.ts";

/** The program's server in the configuration of every AI client outside. */
export const ENTRY = "ZUV";
/** Its name in older builds. */
const LEGACY_ENTRY = "zuvara-trade";

interface ClaudeConfigPlace {
  file: string;
  installed: boolean;
}

/** Where Claude Desktop keeps its configuration. */
export function claudeConfigPath(
  platform: NodeJS.Platform = process.platform,
  env: NodeJS.ProcessEnv = process.env,
  home: string = homedir(),
): ClaudeConfigPlace {
  const folder = claudeFolder(platform, env, home);
  return { file: join(folder, "claude_desktop_config.json"), installed: existsSync(folder) };
}

function claudeFolder(platform: NodeJS.Platform, env: NodeJS.ProcessEnv, home: string): string {
  if (platform === "darwin") return join(home, "Library", "Application Support", "Claude");
  if (platform !== "win32") return join(env.XDG_CONFIG_HOME || join(home, ".config"), "Claude");
  // An app from the store has its own view of the folder for the data of programs.
  const packages = join(env.LOCALAPPDATA || join(home, "AppData", "Local"), "Packages");
  const app = existsSync(packages) ? readdirSync(packages).find((name) => /^claude_/i.test(name)) : undefined;
  const fromStore = app && join(packages, app, "LocalCache", "Roaming", "Claude");
  if (fromStore && existsSync(fromStore)) return fromStore;
  return join(env.APPDATA || join(home, "AppData", "Roaming"), "Claude");
}

export function linkStatus({ file, installed }: ClaudeConfigPlace, shim: ShimCommand): ClaudeLinkState {
  if (!installed) return "no-claude";
  const config = readConfig(file);
  if (!config) return "broken";
  const { [ENTRY]: entry, [LEGACY_ENTRY]: legacy } = serversOf(config);
  if (!entry && !legacy) return "not-connected";
  // After a move of the program the entry leads nowhere.
  return !legacy && JSON.stringify(entry) === JSON.stringify(shim) ? "connected" : "needs-repair";
}

/** The file as it was stays beside it. */
function writeConfig(file: string, config: Config): void {
  const text = `${JSON.stringify(config, null, 2)}\n`;
  const mode = statSync(file, { throwIfNoEntry: false })?.mode;
  if (mode !== undefined) copyFileSync(file, `${file}.bak-${new Date().toISOString().replace(/[:.]/g, "-")}`);
  replaceFile(file, text, mode);
}

/** Puts the program's entry into the file; everything else in it stays. */
export function connect(file: string, shim: ShimCommand): void {
  const config = readConfig(file);
  if (!config) {
    throw new Error(
      t(
        "File konfigurasi Claude Desktop rusak (bukan JSON yang valid), jadi tidak diubah. Perbaiki atau hapus file itu dulu.",
      ),
    );
  }
  const { [LEGACY_ENTRY]: _, ...servers } = serversOf(config);
  writeConfig(file, { ...config, mcpServers: { ...servers, [ENTRY]: shim } });
}

export function disconnect(file: string): void {
  const config = readConfig(file);
  if (!config) return;
  const { [ENTRY]: entry, [LEGACY_ENTRY]: legacy, ...servers } = serversOf(config);
  if (entry || legacy) writeConfig(file, { ...config, mcpServers: servers });
}
