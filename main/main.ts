import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { Application } from "../desktop/application.ts";
import { log } from "./log.ts";
import type { Shell } from "./shell.ts";
import { readSwitches } from "./switches.ts";
import { MainWindow } from "./window.ts";

// A terminal that was closed takes no more lines; that must not end the program.
for (const stream of [process.stdout, process.stderr]) {
  stream.on("error", (error: NodeJS.ErrnoException) => {
    if (error.code !== "EPIPE") throw error;
  });
}
// Orders may wait in this process: work that failed without anyone looking doesn't end it.
process.on("unhandledRejection", (error) => log("unhandled:", error instanceof Error ? error.stack : error));

const app = new Application("Zuvara");
if (!(await app.lock())) process.exit();
app.listenForEnd();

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
  await opened;
} catch (error) {
  // A quit in the middle of the start also ends the browser.
  if (!(await shell).quit.begun) {
    console.error((error as Error).message);
    process.exitCode = 1;
    app.quit();
  }
}
