import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { isUnaccepted } from "../account/choice.ts";
import { windowApi } from "../base/api.ts";
import { typing } from "../base/state/typing.ts";
import { focusAlong, pathOf } from "../base/widgets/focus.ts";
import { behindLock, topModal } from "../base/widgets/layers.ts";
import { PinConfirmDialog } from "./confirm-dialog.tsx";
import { PinLockScreen } from "./lock-screen.tsx";
import { currentPinState, setPinAsker, usePinState } from "./state.ts";

const PING_MS = 20_000;

type LockKey = Pick<KeyboardEvent, "key" | "ctrlKey" | "metaKey" | "shiftKey" | "altKey">;

/** In a terminal Ctrl+L belongs to the shell, so only Cmd+L locks there. */
export function isLockKey({ key, ctrlKey, metaKey, shiftKey, altKey }: LockKey, inTerminal: boolean): boolean {
  if (key.toLowerCase() !== "l" || shiftKey || altKey) return false;
  return metaKey || (ctrlKey && !inTerminal);
}

const isInTerminal = ({ target }: Event) => target instanceof Element && target.closest(".xterm") !== null;

/**
 * Tells of the user's presses and keys, at most every twenty seconds: they put off the idle lock, an AI's don't. Every one is
 * told while the program has chosen the account: it goes back to the user's own only if they have pressed nothing since. The
 * PIN is no such press: whoever types it hasn't seen yet which account is active.
 */
function useActivityPing(): void {
  useEffect(() => {
    let last = Number.NEGATIVE_INFINITY;
    const ping = ({ isTrusted }: Event) => {
      const now = performance.now();
      if (!isTrusted || behindLock.get() || (now - last <= PING_MS && !isUnaccepted())) return;
      last = now;
      windowApi.pinActive();
    };
    addEventListener("pointerdown", ping, true);
    addEventListener("keydown", ping, true);
    return () => {
      removeEventListener("pointerdown", ping, true);
      removeEventListener("keydown", ping, true);
    };
  }, []);
}

function useLockKey(): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const pin = currentPinState();
      if (!pin?.set || pin.locked || !isLockKey(event, isInTerminal(event))) return;
      event.preventDefault();
      void windowApi.pinLockNow();
    };
    addEventListener("keydown", press, true);
    return () => removeEventListener("keydown", press, true);
  }, []);
}

/** From the PIN to what is meant for the window. An Enter after the PIN, a key held down and half a double click are not. */
const REST_MS = 500;

/** Whether the lock keeps the window to itself, as it does until the hand that has opened it rests. */
function useHeldByLock(locked: boolean): boolean {
  const [held, setHeld] = useState(locked);
  useEffect(() => {
    if (locked) return setHeld(true);
    if (!held) return;
    let timer: ReturnType<typeof setTimeout>;
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(() => setHeld(false), REST_MS);
    };
    wait();
    addEventListener("keydown", wait, true);
    return () => {
      clearTimeout(timer);
      removeEventListener("keydown", wait, true);
    };
  }, [locked, held]);
  return locked || held;
}

/**
 * Nothing behind the lock can be pressed, typed into or reached by Tab: slip and dialogs lie there too. Afterwards the focus
 * goes to the dialog or the part of the screen where it was, and to no control: an Enter after the PIN must press nothing.
 */
function useShellClosed(closed: boolean): void {
  const around = useRef<readonly Element[]>([]);
  useLayoutEffect(() => {
    if (closed) around.current = pathOf(document.activeElement).slice(1);
    document.getElementById("root")?.toggleAttribute("inert", closed);
    behindLock.set(closed);
    if (closed && document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }, [closed]);
  useEffect(() => {
    if (closed) return;
    // The PIN is written.
    typing.set(false);
    const modal = topModal();
    focusAlong(modal ? [modal] : around.current);
  }, [closed]);
}

interface Request {
  reason: string;
  free?: ReactNode;
  answer(yes: boolean): void;
}

/** The question that a guarded place waits for. */
function usePinRequest(): Request | undefined {
  const [request, setRequest] = useState<Request>();
  useEffect(() => {
    let open: Request | undefined;
    const show = (next: Request | undefined) => {
      open = next;
      setRequest(next);
    };
    setPinAsker(
      (reason, free) =>
        new Promise((resolve) => {
          // A later question takes the place of the earlier one, which is thereby refused.
          open?.answer(false);
          show({
            reason,
            free,
            answer: (yes) => {
              show(undefined);
              resolve(yes);
            },
          });
        }),
    );
    return () => {
      setPinAsker(undefined);
      open?.answer(false);
    };
  }, []);
  return request;
}

/** Stands before the whole window: the lock, its keys, and the PIN that guarded places ask for. */
export function PinGate() {
  const pin = usePinState();
  const locked = pin?.locked ?? false;
  const request = usePinRequest();
  useActivityPing();
  useLockKey();
  // Until it is known whether the window is locked, nothing of it is shown.
  useShellClosed(useHeldByLock(locked) || !pin);
  if (!pin) return createPortal(<div className="pin-lock" />, document.body);
  if (locked) return createPortal(<PinLockScreen pin={pin} />, document.body);
  if (!request) return null;
  const { reason, free, answer } = request;
  return (
    <PinConfirmDialog key={reason} reason={reason} onDone={answer}>
      {free}
    </PinConfirmDialog>
  );
}
