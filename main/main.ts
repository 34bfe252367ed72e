import { dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { Application } from "../desktop/application.ts";
import { log } from "./log.ts";
import { start } from "./start.ts";

// A terminal that was closed takes no more lines; that must not end the program.
for (const stream of [process.stdout, process.stderr]) {
  stream.on("error", (error: NodeJS.ErrnoException) => {
    if (error.code !== "EPIPE") throw error;
  });
}
// Orders may wait in this process: work that failed without anyone looking doesn't end it.
process.on("unhandledRejection", (error) => log("unhandled:", error instanceof Error ? error.stack : error));

const app = new Application("Zuvara");
if (await app.lock()) {
  app.listenForEnd();
  try {
    await start(app, dirname(fileURLToPath(import.meta.url)));
  } catch (error) {
    console.error((error as Error).message);
    process.exitCode = 1;
    app.quit();
  }
} else {
  process.exit();
}
