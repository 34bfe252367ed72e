import { z } from "zod";
import { emit } from "../state/events.ts";
import { stored } from "../state/stored.ts";
import { toolboxBoxStore } from "./panel-box.ts";

/** Whether the market screen has its AI terminal open. */
export const terminalOpen = stored("zuv.term.open", z.boolean(), false);

/** Shows the market screen with its AI terminal open. */
export function openTerminalOnMarket(): void {
  terminalOpen.set(true);
  toolboxBoxStore.patch({ shown: false });
  location.hash = "/pasar";
}

/** From anywhere, the market screen included; leaves a terminal that is open as it is. */
export function showTerminal(): void {
  if (!location.hash.startsWith("#/pasar")) openTerminalOnMarket();
  else if (!terminalOpen.get()) emit("zuv:term-toggle");
}
