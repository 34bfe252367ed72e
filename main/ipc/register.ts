/*
 * Registers the handler families on the window's messages. Each family gets the same Ipc, whose
 * requests wait for the core, and the program, from which small functions here pick what some
 * families need. The window's texts are registered apart, with an Ipc that waits for nothing.
 * Registering itself must not wait for the core either, since services may not exist yet: what can
 * change later is read through callbacks.
 */
import { copyPicture } from "../../desktop/clipboard.ts";
import { openLink, showInFolder } from "../../desktop/opening.ts";
import { aiClientsContext } from "../ai-clients/wiring.ts";
import { makeAnalysisClient } from "../analyses/client.ts";
import { chatIpcContext } from "../chat/wiring.ts";
import { pictureFile } from "../page/picture.ts";
import type { Program } from "../program.ts";
import type { Shell } from "../shell.ts";
import { registerAccountsIpc } from "./accounts.ts";
import { registerAiClientsIpc } from "./ai-clients.ts";
import { type AnalysesIpcContext, registerAnalysesIpc } from "./analyses.ts";
import { registerAppIpc } from "./app.ts";
import { registerChatIpc } from "./chat.ts";
import { registerFilesIpc } from "./files.ts";
import { type Ipc, makeIpc } from "./ipc.ts";
import { registerMt5Ipc } from "./mt5.ts";
import { registerPinIpc } from "./pin.ts";
import { registerTeamIpc } from "./team.ts";
import { registerTerminalIpc } from "./terminal.ts";
import { registerToolCallIpc } from "./tool-call.ts";
import { registerWatchIpc } from "./watch.ts";
import { registerWindowTextsIpc } from "./window-texts.ts";

/**
 * A family that needs less than the whole program, or something made from it, is wrapped in a
 * function of this shape in the list below.
 */
type IpcFamily = (ipc: Ipc, shell: Program) => void;

/** Everything that the window can ask. */
const FAMILIES: readonly IpcFamily[] = [
  registerAppIpc,
  registerToolCallIpc,
  (ipc, shell) => registerChatIpc(ipc, chatIpcContext(shell)),
  registerTerminalIpc,
  (ipc, shell) => registerMt5Ipc(ipc, { log: shell.log, rehearsal: shell.switches.mt5Rehearsal }),
  (ipc, shell) => registerAiClientsIpc(ipc, aiClientsContext(shell)),
  registerAccountsIpc,
  registerFilesIpc,
  registerTeamIpc,
  registerWatchIpc,
  (ipc, shell) => registerAnalysesIpc(ipc, analysesContext(shell)),
  (ipc, { pin, services, noted }) =>
    registerPinIpc(
      ipc,
      pin,
      () => services.runtime?.noteUse(),
      () => noted(showInFolder(pin.path)),
    ),
];

/**
 * Builds what the analyses family works with. The window and the credential are handed over as
 * functions, so they are read at the time of a request and not when the family registers, when the
 * window may not be ready.
 */
function analysesContext({ window, switches, pin, log }: Shell): AnalysesIpcContext {
  return {
    client: makeAnalysisClient(switches.analysesApi),
    credential: () => switches.analysesToken,
    window: () => window.ready,
    // The window is taken as ready without a check, so a caller has to make sure of that first,
    // through `window` above.
    copyPicture: (png) => copyPicture(window.ready!, png),
    pictureFile: (name) => pictureFile(name, switches.snapDir, pin.untilLocked),
    openLink,
    log,
  };
}

/** Requests wait until the core has started or failed. */
export function registerIpc(shell: Program, core: Promise<unknown>): void {
  const ipc = makeIpc(shell.window.messages, core, shell.whileLocked);
  // The order has no effect on the answers as long as no two families use the same channel.
  for (const register of FAMILIES) register(ipc, shell);
  // The page shows nothing before it has these, and they need nothing of the core.
  registerWindowTextsIpc(makeIpc(shell.window.messages, Promise.resolve(), shell.whileLocked), shell);
}
