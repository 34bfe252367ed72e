import { CH } from "../../shared/channels.ts";
import { t } from "../../shared/i18n/t.ts";
import type { PinResult, PinView } from "../../shared/pin.ts";
import type { PinLock } from "../pin.ts";
import type { IpcFrame } from "./frame.ts";

export interface PinIpcContext {
  /** None until the start has made it. */
  lock: () => PinLock | undefined;
  view: () => PinView;
  /** Shows pin.json in the system's file manager. */
  showFile: () => void;
}

export function registerPinIpc(frame: IpcFrame, { lock, view, showFile }: PinIpcContext): void {
  const answer = (ask: (lock: PinLock) => PinResult): PinResult => {
    const pin = lock();
    return pin ? ask(pin) : { ok: false, error: "noPin" };
  };

  frame.handle(CH.pinState, view);
  frame.handle(CH.pinUnlock, (pin) => answer((lock) => lock.check(pin)));
  frame.handle(CH.pinConfirm, (pin) => answer((lock) => lock.check(pin)));
  frame.handle(CH.pinBio, async () => ({ ok: (await lock()?.bio(t("membuka Zuvara"))) ?? false }));
  frame.handle(CH.pinLock, () => {
    lock()?.lock("manual");
  });
  frame.on(CH.pinActive, () => lock()?.active());
  frame.handle(CH.pinSet, (pin, current) => answer((lock) => lock.setPin(pin, current)));
  frame.handle(CH.pinDisable, (current) => answer((lock) => lock.disable(current)));
  frame.handle(CH.pinConfig, (patch) => answer((lock) => lock.setConfig(patch)));
  frame.handle(CH.pinShowFile, showFile);
}
