import { z } from "zod";
import { stored } from "../base/state/stored.ts";
import { toolboxBoxStore } from "./panel-box.ts";

/** Whether the market screen has its AI terminal open. */
export const terminalOpen = stored("zuv.term.open", z.boolean(), false);

export const toggleTerminal = (): void => void terminalOpen.update((open) => !open);

/** Shows the market screen with its AI terminal open. */
export function openTerminalOnMarket(): void {
  terminalOpen.set(true);
  toolboxBoxStore.patch({ shown: false });
  location.hash = "/pasar";
}

/** From anywhere, the market screen included; leaves a terminal that is open as it is. */
export function showTerminal(): void {
  if (!location.hash.startsWith("#/pasar")) openTerminalOnMarket();
  else terminalOpen.set(true);
}
