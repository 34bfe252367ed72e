/*
 * Imitates the PIN lock in memory. view holds the whole state; change replaces it, pushes it to
 * the window and reports success. check handles each entry, counting wrong tries and starting a
 * hold, and allowed puts it before setting or removing a PIN unless access is already granted.
 */
import type { PinConfig, PinResult, PinView } from "../../../shared/pin.ts";
import { push, scene } from "../fake-api.ts";

/*
 * The PIN is 135790. Scenes: "pin" one is set · "locked" · "held" after too many wrong tries · "bio" with a fingerprint
 * reader · "aiheld" orders of AIs wait for the PIN · "expired" the last entry no longer counts
 * · "brief" each entry counts for three seconds
 */
const GOOD = "135790";
const set = ["pin", "locked", "held", "expired"].some(scene);
const locked = scene("locked") || scene("held");

let view: PinView = {
  set,
  locked,
  holdUntil: scene("held") ? Date.now() + 27_500 : 0,
  triesLeft: 5,
  cfg: {
    bio: true,
    idleMin: 15,
    onSleep: true,
    onMinimize: false,
    showAccount: true,
    hideNotes: true,
    aiOrders: scene("aiheld") ? "hold" : "send",
    ask: { risk: false, ai: false },
  },
  bioAvailable: scene("bio"),
  bioKind: scene("bio") ? "touchid" : "none",
  granted: !locked && !scene("expired"),
  file: "/home/rani/.config/Zuvara/pin.json",
};

function change(next: Partial<PinView>): PinResult {
  view = { ...view, ...next };
  push("onPin", view);
  return { ok: true };
}

function check(pin?: string): PinResult {
  // Comes before the comparison, so even the right PIN is refused during a hold.
  if (view.holdUntil > Date.now()) return { ok: false, error: "held", held: view.holdUntil - Date.now() };
  if (pin === GOOD && scene("brief")) setTimeout(() => change({ granted: false }), 3000);
  if (pin === GOOD) return change({ locked: false, granted: true, triesLeft: 5, holdUntil: 0 });
  const triesLeft = view.triesLeft - 1;
  // ok: false has to follow the spread, since change returns ok: true. Wrong tries leave 4, 3, 2,
  // 1; the fifth starts a hold of 30 seconds and restores the five tries.
  if (triesLeft > 0) return { ...change({ triesLeft }), ok: false, triesLeft };
  change({ triesLeft: 5, holdUntil: Date.now() + 30_000 });
  return { ok: false, error: "held", held: 30_000 };
}

const allowed = (current?: string): PinResult => {
  const answer: PinResult = view.granted ? { ok: true } : check(current);
  // A plain wrong try carries no error from check, so it is named here; "held" passes through.
  return answer.ok || answer.error ? answer : { ok: false, error: "wrong" };
};

export const api = {
  pinState: async () => view,
  pinUnlock: async (pin: string) => check(pin),
  pinConfirm: async (pin: string) => check(pin),
  pinBio: async () => ({ ok: false }),
  // Without a PIN there is nothing to lock, so access stays granted.
  pinLockNow: async () => void change({ locked: view.set, granted: !view.set }),
  pinSet: async (pin: string, current?: string): Promise<PinResult> => {
    // Refuses one digit repeated, such as 1111, before the current PIN is checked, so it costs no
    // try.
    if (/^(\d)\1*$/.test(pin)) return { ok: false, error: "same" };
    const answer = allowed(current);
    return answer.ok ? change({ set: true, granted: true }) : answer;
  },
  pinDisable: async (current?: string) => {
    const answer = allowed(current);
    return answer.ok ? change({ set: false, granted: true }) : answer;
  },
  // Merged one level deep: a patch with ask must bring both of its fields.
  pinConfig: async (patch: Partial<PinConfig>): Promise<PinResult> =>
    view.granted ? change({ cfg: { ...view.cfg, ...patch } }) : { ok: false, error: "grant" },
};
