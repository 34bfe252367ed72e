import { toolboxBoxStore } from "./panel-box.ts";

const OPEN_KEY = "zuv.term.open";

/** Shows the market screen with its AI terminal open. */
export function openTerminalOnMarket(): void {
  try {
    localStorage.setItem(OPEN_KEY, "1");
  } catch {
    // The market screen then opens without it.
  }
  toolboxBoxStore.set({ shown: false });
  location.hash = "/pasar";
}

/** From anywhere, the market screen included; leaves a terminal that is open as it is. */
export function showTerminal(): void {
  if (!location.hash.startsWith("#/pasar")) openTerminalOnMarket();
  else if (!isTerminalOpen()) dispatchEvent(new CustomEvent("zuv:term-toggle"));
}

function isTerminalOpen(): boolean {
  try {
    return localStorage.getItem(OPEN_KEY) === "1";
  } catch {
    return false;
  }
}
