/*
 * Starts the runtime's bridge and keeps shell.listening and shell.bridgeError in step with the
 * outcome. A busy port leads to further attempts until one succeeds; another error is kept as a
 * message and ends it. Unless quitting has begun, services.runtime must be set before the call.
 */
import { t } from "../shared/i18n/t.ts";
import { settingsOf } from "./settings/in-force.ts";
import type { Shell } from "./shell.ts";

const RETRY_MS = 5000;

/** Opens the door for the experts. While another program has the port, the window says so, and we wait for it. */
export async function listen(shell: Shell): Promise<void> {
  const { log, status } = shell;
  if (shell.quit.begun) return;
  const rt = shell.services.runtime!;
  const opened = () => {
    shell.listening = true;
    shell.bridgeError = undefined;
    shell.emit("listening");
  };
  try {
    await rt.start();
    opened();
    log("bridge listening on", rt.bridge.address, rt.mode);
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    log("bridge error:", code ?? message);
    if (code !== "EADDRINUSE") {
      // Kept as a function, so the text is translated when it is read.
      shell.bridgeError = () => t("Bridge gagal berjalan: {error}", { error: message });
      return;
    }
    const port = settingsOf(shell).bridgePort;
    shell.bridgeError = () =>
      t(
        "Port {port} sedang dipakai program lain, biasanya Claude Desktop atau Claude Code dengan server rizod-ivava. Tutup program itu; aplikasi tersambung sendiri begitu port kosong.",
        { port },
      );
    // Unreferenced, so that waiting for the port alone doesn't keep the process alive.
    const timer = setInterval(async () => {
      try {
        await rt.start();
      } catch {
        // The message stays and the next tick tries again.
        return;
      }
      clearInterval(timer);
      opened();
      log("bridge listening on", rt.bridge.address, "(port became free)");
      status.push();
    }, RETRY_MS).unref();
    shell.quit.atEnd("retry", () => clearInterval(timer));
  }
}
