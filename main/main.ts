import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { Application } from "../desktop/application.ts";
import { log } from "./log.ts";
import type { Shell } from "./shell.ts";
import { readSwitches } from "./switches.ts";
import { MainWindow } from "./window.ts";

// A terminal that was closed takes no more lines; that must not end the program.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

let app: Application;
try {
  app = new Application("Zuvara");
  if (!(await app.lock())) process.exit();
} catch (error) {
  console.error((error as Error).message);
  process.exit(1);
}
app.listenForEnd();
// Orders may wait in this process: a fault in one part of it doesn't end the others.
for (const fault of ["uncaughtException", "unhandledRejection"]) {
  process.on(fault, (error) => log("unhandled:", error instanceof Error ? error.stack : error));
}

const program = dirname(fileURLToPath(import.meta.url));
const switches = readSwitches();
let shell: Promise<Shell>;
const window = new MainWindow({
  userData: app.userData,
  program,
  switches,
  language: async () => (await shell).language,
  log,
});
app.closeAtEnd(async () => window.current?.close());

// The browser needs the longest to start. Meanwhile the rest of the program is read, and its services start.
const opened = window.open();
shell = import("./start.ts").then(({ start }) => start(app, window, switches, program));
try {
  await Promise.all([opened, shell]);
} catch (error) {
  // A quit in the middle of the start also ends the browser.
  const begun = shell.then(
    ({ quit }) => quit.begun,
    () => false,
  );
  const quitting = app.ending || (await begun);
  if (!quitting) {
    console.error((error as Error).message);
    process.exitCode = 1;
    app.forceQuit();
  }
}
