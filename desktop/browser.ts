import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

/** Chromium last: where it is a snap, it may not use our folder. */
const NAMES = [
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "microsoft-edge-stable",
  "chromium",
  "chromium-browser",
];

/** Where an installer puts the browser on systems whose PATH doesn't name it. */
function usualPlaces(env: NodeJS.ProcessEnv): string[] {
  if (process.platform === "darwin") {
    const apps = ["Google Chrome", "Microsoft Edge", "Chromium"].map((name) => `${name}.app/Contents/MacOS/${name}`);
    return ["/Applications", join(homedir(), "Applications")].flatMap((folder) => apps.map((app) => join(folder, app)));
  }
  if (process.platform === "win32") {
    const folders = [env["ProgramFiles(x86)"], env.ProgramFiles, env.LOCALAPPDATA].filter((folder) => !!folder);
    const programs = [
      "Microsoft/Edge/Application/msedge",
      "Google/Chrome/Application/chrome",
      "Chromium/Application/chrome",
    ];
    return programs.flatMap((program) => folders.map((folder) => join(folder!, `${program}.exe`)));
  }
  return [];
}

/** The Chromium-family browser that carries our windows: the named one, else one on the PATH, else an installed one. */
export function findBrowser(named?: string, env: NodeJS.ProcessEnv = process.env): string | undefined {
  const chosen = named || env.ZUV_BROWSER;
  if (chosen) return existsSync(chosen) ? chosen : undefined;
  const ending = process.platform === "win32" ? ".exe" : "";
  const folders = (env.PATH ?? "").split(delimiter).filter((folder) => folder !== "");
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name + ending)));
  return [...onPath, ...usualPlaces(env)].find((path) => existsSync(path));
}
