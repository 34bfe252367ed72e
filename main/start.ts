/*
 * Brings the program up behind a window that already exists: settings first, then the core
 * services in turn, then the remaining ones, while window and power events are wired without
 * waiting for the services. The shell is the shared state: a failure in settings or core sets its
 * startupError, at which the later stages return at once. A service that fails after that is only
 * noted under its name. Once the page answers and the start has settled, the user is told of lost
 * or damaged files.
 */
import { once } from "node:events";
import { closeAllDbs } from "../core/store/db.ts";
import { lookForDamage } from "../core/store/look-for-damage.ts";
import type { Application } from "../desktop/application.ts";
import { errorText } from "../shared/error-text.ts";
import { SPOKEN_LANGUAGE } from "../shared/settings.ts";
import { offerFreshFile } from "./damaged-file.ts";
import { followSwitches } from "./dev-hooks.ts";
import { registerIpc } from "./ipc/register.ts";
import { listen } from "./listen.ts";
import { liveHeldNotice, lostPinNotice, lostQuestion } from "./lost-files.ts";
import { type Program, programOf } from "./program.ts";
import type { Services } from "./services.ts";
import { loadSettings } from "./settings/file.ts";
import { usualLanguage } from "./settings/schema.ts";
import { Shell } from "./shell.ts";
import type { Switches } from "./switches.ts";
import { startTasks } from "./tasks/wiring.ts";
import { showTray } from "./tray/tray.ts";
import type { MainWindow } from "./window.ts";
import { CORE_SERVICES, SERVICES } from "./wiring.ts";

const STATUS_MS = 5000;
const FIRST_UPDATE_CHECK_MS = 3000;
const UPDATE_CHECK_MS = 6 * 3_600_000;

/** Builds the program behind its window. Whatever fails is told in the window, which opens in any case. */
export async function start(app: Application, window: MainWindow, switches: Switches, program: string): Promise<Shell> {
  const shell = programOf(new Shell(app, window, switches, program));
  const { pin, quit, status, updates, awake, log } = shell;
  await readSettings(shell);

  // Deferred by a microtask: nothing below awaits, so registerIpc has been called and the
  // listeners are attached before the first core service starts.
  const core = Promise.resolve().then(() => startCore(shell));
  shell.started = core.then(() => startServices(shell));
  registerIpc(shell, core);

  app.on("second-instance", shell.focus);
  app.on("before-quit", (question) => quit.asked(question));
  app.on("will-quit", () => {
    try {
      closeAllDbs();
    } catch (error) {
      log("quit: data files not closed:", error);
    }
    log("quit: done");
  });
  window.on("close", (question) => {
    // Once quitting has begun, the close goes through. Before that it is held where the program
    // lives on without its window, which is hidden instead, or where mayClose refuses.
    if (quit.begun) return;
    if (shell.staysInBackground) {
      question.hold();
      window.current?.hide().catch((error) => log("window:", error));
    } else if (!quit.mayClose()) question.hold();
  });
  // A new page wouldn't go on closing what its user has pressed to close.
  window.on("reload", (question) => shell.closes() && question.hold());
  window.on("gone", () => {
    if (!shell.staysInBackground) app.quit();
  });
  window.on("quit", () => app.quit());
  window.on("minimized", () => pin.lock("minimize"));
  window.power.on("sleep", () => pin.lock("sleep"));
  window.power.on("locked", () => pin.lock("sleep"));
  pin.start();
  shell.shown.then(() => tellFiles(shell)).catch((error) => log("data files:", error));
  showTray(shell);

  const look = () => {
    status.push();
    awake.sync();
  };
  // unref keeps these timers from holding the process open by themselves. Updates are looked for
  // after 3 seconds, then every 6 hours.
  setInterval(look, STATUS_MS).unref();
  setTimeout(() => updates.check(), FIRST_UPDATE_CHECK_MS).unref();
  setInterval(() => updates.check(), UPDATE_CHECK_MS).unref();
  return shell;
}

async function tellFiles(shell: Shell): Promise<void> {
  // damaged isn't taken out here with the others: services still starting, and the look below, may
  // set it later, so it is read from the shell each time.
  const { lost, liveHeld, switches, pin, log } = shell;
  if (lost.length > 0) log("lost files:", lost.join(", "));
  await shell.started;
  if (switches.scripted) return;
  if (!shell.damaged) {
    // Called for its effect on shell.damaged; the text it answers is dropped. A damage known from
    // the start spares this look.
    shell.noteDamage(await lookForDamage().catch((error) => log("data files not looked through:", error)));
  }
  if (pin.wasLost) await shell.ask({ ...lostPinNotice(), unasked: true });
  if (lost.length === 0 && !liveHeld && !shell.damaged) return;
  // Whoever comes by a locked window decides nothing about its files.
  if (pin.isLocked) await once(shell, "unlocked");
  if (liveHeld) await shell.ask({ ...liveHeldNotice(), unasked: true });
  if (lost.length > 0) await tellLost(shell);
  if (shell.damaged) await offerFreshFile(shell, shell.damaged);
}

async function tellLost({ lost, app, ask, push }: Shell): Promise<void> {
  const answer = await ask({ ...lostQuestion(lost, app.userData), unasked: true });
  if (answer === 0 && lost.includes("risk.json")) push("onNavigate", "pengaturan/order/risk-limits");
}

async function readSettings(shell: Shell): Promise<void> {
  const texts = await shell.texts.read().catch((error) => shell.log("window texts:", error));
  shell.spoken = usualLanguage(texts?.[SPOKEN_LANGUAGE]);
  // Spoken before loading, so that an error from loadSettings is worded in the language found so
  // far. The second call below takes up the language of the settings, and rewords a startupError.
  shell.speak();
  try {
    const { lost, spoken } = shell;
    const { settings, file, liveHeld } = loadSettings(shell.app.userData, lost.includes("settings.json"), spoken);
    shell.settings = settings;
    shell.settingsFile = file;
    shell.liveHeld = liveHeld;
  } catch (error) {
    shell.fatal(error);
  }
  shell.speak();
  shell.showColours();
  shell.log("data folder:", shell.app.userData);
}

async function startCore(shell: Program): Promise<void> {
  if (shell.startupError !== undefined) return;
  try {
    for (const [name, start] of Object.entries(CORE_SERVICES)) {
      // Each service is stored before the next one starts, so a later one can find it on the
      // shell. The first failure ends the loop, and neither the tasks nor listen run.
      Object.assign(shell.services, { [name]: await start(shell) });
    }
    followSwitches(shell);
    startTasks(shell, shell.terminal);
    await listen(shell);
  } catch (error) {
    shell.fatal(error);
  }
}

async function startServices(shell: Program): Promise<void> {
  if (shell.startupError !== undefined) return;
  for (const [name, start] of Object.entries(SERVICES)) {
    try {
      Object.assign(shell.services, { [name]: await start(shell) });
    } catch (error) {
      // Kept by name for shell.service, which throws this text to whoever needs the service; the
      // loop goes on with the next one.
      shell.failures.set(name as keyof Services, shell.noteDamage(error));
      shell.log(`${name}:`, errorText(error));
    }
  }
}
