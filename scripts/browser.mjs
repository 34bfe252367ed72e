/*
 * Finds the program of a Chromium-based browser by looking for files, without starting any. If
 * there is none, a CI job that runs as root on Debian installs one and the same search runs again.
 * Whoever calls gets a path or an exception, never undefined.
 */
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "microsoft-edge"];
const FIXED = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge",
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
];

function findBrowser() {
  const folders = (process.env.PATH ?? "").split(delimiter);
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  // The order decides: ZUV_BROWSER, then PATH, then the fixed places. On PATH the name counts
  // before the folder, so chromium in the last folder wins over google-chrome in the first.
  return [process.env.ZUV_BROWSER, ...onPath, ...FIXED].find((path) => path && existsSync(path));
}

/** The end-to-end tests need a browser; in CI on Debian it may be installed, elsewhere one sentence says what to do. */
export function needBrowser() {
  const found = findBrowser();
  if (found) return found;
  // Windows has no getuid, hence the optional call; apt-get install needs root.
  if (process.env.CI && process.getuid?.() === 0 && existsSync("/etc/debian_version")) {
    console.log("Installing chromium …");
    const options = {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    };
    spawnSync("apt-get", ["update"], options);
    spawnSync("apt-get", ["install", "-y", "--no-install-recommends", "chromium", "fonts-liberation"], options);
    const installed = findBrowser();
    if (installed) return installed;
  }
  throw new Error(
    "The end-to-end tests need Chromium, Chrome or Edge: install one, or name its program in ZUV_BROWSER.",
  );
}
