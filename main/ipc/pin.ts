/*
 * Connects the window's PIN requests to the lock, which does the checking and keeps the state.
 * Pins and patches are handed on as they came, unchecked, so the lock's methods have to cope with
 * any value.
 */
import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import type { PinLock } from "../pin/lock.ts";
import type { Ipc } from "./ipc.ts";

/** `used`: its user has pressed something in the window. `showFile` shows pin.json in the system's file manager. */
export function registerPinIpc(ipc: Ipc, lock: PinLock, used: () => void, showFile: () => void): void {
  ipc.handle(CH.pinState, () => lock.view);
  ipc.handle(CH.pinUnlock, (pin) => lock.check(pin));
  // The same check as for unlocking.
  ipc.handle(CH.pinConfirm, (pin) => lock.check(pin));
  ipc.handle(CH.pinBio, async () => ({ ok: await lock.bio(t("membuka Zuvara")) }));
  ipc.handle(CH.pinLock, () => {
    lock.lock("manual");
  });
  // A message without an answer, which both the lock and the `used` callback hear of.
  ipc.on(CH.pinActive, () => {
    lock.active();
    used();
  });
  ipc.handle(CH.pinSet, (pin, current) => lock.setPin(pin, current));
  ipc.handle(CH.pinDisable, (current) => lock.disable(current));
  ipc.handle(CH.pinConfig, (patch) => lock.setConfig(patch));
  ipc.handle(CH.pinShowFile, showFile);
}
