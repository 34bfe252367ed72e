import type { Application } from "../desktop/application.ts";
import { followSwitches } from "./dev-hooks.ts";
import { registerIpc } from "./ipc/register.ts";
import { listen } from "./listen.ts";
import { loadSettings } from "./settings.ts";
import { Shell } from "./shell.ts";
import { showTray } from "./tray.ts";
import { CORE_SERVICES, SERVICES, type Services } from "./wiring.ts";

const STATUS_MS = 5000;
const FIRST_UPDATE_CHECK_MS = 3000;
const UPDATE_CHECK_MS = 6 * 3_600_000;

/** Builds the program and opens its window. Whatever fails is told in the window, which opens in any case. */
export async function start(app: Application, program: string): Promise<void> {
  const shell = new Shell(app, program);
  const { log, window, pin, power, quit, status, updates } = shell;
  app.on("second-instance", shell.focus);
  app.on("before-quit", (question) => quit.asked(question));
  app.on("will-quit", () => log("quit: done"));
  app.closeAtEnd(async () => window.current?.close());
  window.on("minimized", () => pin.lock("minimize"));
  window.on("gone", () => app.quit());
  power.on("sleep", () => pin.lock("sleep"));
  power.on("locked", () => pin.lock("sleep"));
  pin.start();

  readSettings(shell);
  // The browser takes longer to start than the services do, so it goes first.
  const core = Promise.resolve().then(() => startCore(shell));
  shell.started = core.then(() => startServices(shell));
  registerIpc(shell, core);
  await window.open();

  showTray(shell);
  setInterval(() => {
    status.push();
    shell.awake.sync();
  }, STATUS_MS).unref();
  setTimeout(() => updates.check(), FIRST_UPDATE_CHECK_MS).unref();
  setInterval(() => updates.check(), UPDATE_CHECK_MS).unref();
}

function readSettings(shell: Shell): void {
  try {
    const { settings, file } = loadSettings({ userData: shell.app.userData });
    shell.settings = settings;
    shell.settingsFile = file;
  } catch (error) {
    shell.fatal(error);
  }
  shell.speak();
  shell.showColours();
  shell.log("data folder:", shell.app.userData);
}

async function startCore(shell: Shell): Promise<void> {
  if (shell.startupError !== undefined) return;
  try {
    for (const [name, start] of Object.entries(CORE_SERVICES)) {
      Object.assign(shell.services, { [name]: await start(shell) });
    }
    followSwitches(shell);
    await listen(shell);
  } catch (error) {
    shell.fatal(error);
  }
}

async function startServices(shell: Shell): Promise<void> {
  if (shell.startupError !== undefined) return;
  for (const [name, start] of Object.entries(SERVICES)) {
    try {
      Object.assign(shell.services, { [name]: await start(shell) });
    } catch (error) {
      const { message } = error as Error;
      shell.failures.set(name as keyof Services, message);
      shell.log(`${name}:`, message);
    }
  }
}
