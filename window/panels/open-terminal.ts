import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import { stored } from "../base/state/stored.ts";
import { requireAiPin } from "../pin/state.ts";
import { toolboxBoxStore } from "./panel-box.ts";

/** Whether the market screen has its AI terminal open. */
export const terminalOpen = stored("zuv.term.open", z.boolean(), false);

/** Opens it for its user, who is asked for the PIN first where that guards it. Answers whether it is open. */
export async function openTerminal(): Promise<boolean> {
  if (terminalOpen.get()) return true;
  if (!(await requireAiPin(t("Masukkan PIN untuk membuka Terminal AI.")))) return false;
  terminalOpen.set(true);
  return true;
}

export function toggleTerminal(): void {
  if (terminalOpen.get()) terminalOpen.set(false);
  else void openTerminal();
}

/** Shows the market screen with its AI terminal open. */
export function openTerminalOnMarket(): void {
  void openTerminal().then((open) => {
    if (!open) return;
    toolboxBoxStore.patch({ shown: false });
    location.hash = "/pasar";
  });
}

/** From anywhere, the market screen included; leaves a terminal that is open as it is. */
export function showTerminal(): void {
  if (!location.hash.startsWith("#/pasar")) openTerminalOnMarket();
  else void openTerminal();
}
