import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import type { PinView } from "../../shared/pin.ts";
import { isFresh, useNow } from "../base/clocks.ts";
import { stored } from "../base/state/stored.ts";
import { currentPinState, requireAiPin, usePinState } from "../pin/state.ts";
import { toolboxBoxStore } from "./panel-box.ts";

/** Whether the market screen has its AI terminal open. */
export const terminalOpen = stored("zuv.term.open", z.boolean(), false);

/** Whoever works in it reads for as long between two keys. After more, somebody else may sit there. */
const UNUSED_MS = 2 * 60_000;
const LOOK_MS = 5000;

let lastUse = Number.NEGATIVE_INFINITY;

/** Its user has typed or pressed in it. */
export function noteTerminalUse(): void {
  lastUse = Date.now();
}

const waitsForPin = (pin: PinView | undefined, now: number): boolean =>
  Boolean(pin?.set && pin.cfg.ask.ai && !pin.granted) && !isFresh(lastUse, now, UNUSED_MS);

/** Whether it was left open for so long that whoever sits here now may be somebody else. What runs in it goes on. */
export const useTerminalWaitsForPin = (): boolean => waitsForPin(usePinState(), useNow(LOOK_MS));

/** Opens it for its user, who is asked for the PIN first where that guards it. Answers whether it is open. */
export async function openTerminal(): Promise<boolean> {
  if (terminalOpen.get() && !waitsForPin(currentPinState(), Date.now())) return true;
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
