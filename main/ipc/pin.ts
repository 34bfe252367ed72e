import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import type { PinLock } from "../pin/lock.ts";
import type { IpcFrame } from "./frame.ts";

/** `showFile` shows pin.json in the system's file manager. */
export function registerPinIpc(frame: IpcFrame, lock: PinLock, showFile: () => void): void {
  frame.handle(CH.pinState, () => lock.view);
  frame.handle(CH.pinUnlock, (pin) => lock.check(pin));
  frame.handle(CH.pinConfirm, (pin) => lock.check(pin));
  frame.handle(CH.pinBio, async () => ({ ok: await lock.bio(t("membuka Zuvara")) }));
  frame.handle(CH.pinLock, () => {
    lock.lock("manual");
  });
  frame.on(CH.pinActive, () => lock.active());
  frame.handle(CH.pinSet, (pin, current) => lock.setPin(pin, current));
  frame.handle(CH.pinDisable, (current) => lock.disable(current));
  frame.handle(CH.pinConfig, (patch) => lock.setConfig(patch));
  frame.handle(CH.pinShowFile, showFile);
}
