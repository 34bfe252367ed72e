import { showInFolder } from "../../desktop/opening.ts";
import type { Shell } from "../shell.ts";
import { registerAccountsIpc } from "./accounts.ts";
import { registerAppIpc } from "./app.ts";
import { registerFilesIpc } from "./files.ts";
import { type IpcFrame, makeIpc } from "./frame.ts";
import { registerPinIpc } from "./pin.ts";
import { registerToolCallIpc } from "./tool-call.ts";

type IpcFamily = (frame: IpcFrame, shell: Shell) => void;

/** Everything that the window can ask; what no family serves is answered as not ready. */
const FAMILIES: readonly IpcFamily[] = [
  registerAppIpc,
  registerToolCallIpc,
  registerAccountsIpc,
  registerFilesIpc,
  (frame, shell) =>
    registerPinIpc(frame, {
      lock: () => shell.pin,
      view: () => shell.pinView,
      showFile: () => shell.noted(showInFolder(shell.pin.path)),
    }),
];

/** Requests wait until the core has started or failed. */
export function registerIpc(shell: Shell, core: Promise<unknown>): void {
  const { frame, closeGaps } = makeIpc(shell.messages, core);
  for (const register of FAMILIES) register(frame, shell);
  closeGaps();
}
