import { t } from "../../../shared/i18n/t.ts";
import { type Failure, failed } from "../../../shared/result.ts";
import { isStrayKey } from "./stray-keys.ts";
import { takeStrayPress } from "./stray-presses.ts";
import { isOperated, notTaken } from "./untaken-presses.ts";

const PLACES = ["mode", "account", "chart", "symbol", "row", "list", "lot", "screen"] as const;
/** What a press acts on. Right after a change, the user's press may still be meant for the one before. */
type Place = (typeof PLACES)[number];

const NEW_MS = 2500;
/** The least time in which anybody can see why a press was held. What comes sooner is the rest of a double click. */
const READ_MS = 500;
/** A hand that was at it already when the change came reads nothing before it has paused for this long. */
const PAUSE_MS = 1000;
/** Who orders at one press must have read why the one before was held: a sooner one belongs to the same row. */
const ROW_MS = 700;
/** From the beginning of a press to its click. */
const CLICK_MS = 100;

const of = <Value>(value: Value) => Object.fromEntries(PLACES.map((place) => [place, value])) as Record<Place, Value>;

const heldUntil = of(0);
/** The latest press that was let through, or that came in one row with it. */
const atIt = of(Number.NEGATIVE_INFINITY);
/** The user has been told why a press was held. */
const told = new Set<Place>();

/** When the user last pressed something that opens, closes or changes anything real, be it held back or not. */
let pressedRealAt = Number.NEGATIVE_INFINITY;

/** Whoever trades or closes at one press mostly goes on to the next one. */
export const hasPressedReal = (withinMs: number): boolean => performance.now() - pressedRealAt < withinMs;

/** What the user has called for here isn't on the screen yet. */
const awaited = new Set<Place>();

/** Another account, chart, row or screen has come under the hand, a list or lot that the user hasn't set, or real money. */
export function holdPresses(place: Place): void {
  heldUntil[place] = performance.now() + NEW_MS;
  told.delete(place);
}

/** The user has called for another one: until it is here, a press may be meant for it already. */
export async function holdUntilHere(place: Place, change: Promise<unknown>): Promise<void> {
  awaited.add(place);
  try {
    await change;
  } finally {
    awaited.delete(place);
    holdPresses(place);
  }
}

/**
 * Asked by every control that opens, closes or changes something real at one press, and only when it is pressed; whoever
 * gets a yes says so to the user. Accounts also change by themselves: of terminals that were away, another may come back
 * first.
 *
 * What always holds: right after a change the first press does nothing real, nor does any that follows before the reason can
 * be seen; the next one does, however fast the presses come. Only a row of presses that began before the change does nothing
 * until it pauses; `inRows`: so does every row, where one press orders at the market. A key does nothing real on a button to
 * which the keyboard has only come back, nor does the pointer on one that has just taken another's place.
 */
export function isPressHeld(place: Place, inRows = false): boolean {
  if (!isOperated()) pressedRealAt = performance.now();
  // What is operated by its name is meant, wherever it stands. An AI's press is for what that AI knows of the list.
  if ((place === "screen" || place === "list") && isOperated()) return false;
  if (place === "screen" && isStrayKey()) return true;
  if (place === "screen" && takeStrayPress()) holdPresses("screen");
  const now = performance.now();
  const isHeld = now < heldUntil[place] || awaited.has(place);
  const goesOn = now - atIt[place] < PAUSE_MS;
  if (!isHeld || goesOn) atIt[place] = now;
  if (!isHeld) return false;
  notTaken(
    "what this press acts on had just changed (the screen, the account, the chart, a row, the list, the lot or the mode), so the window held it back. Look at the screen, and press again if it is still meant.",
  );
  if (goesOn) heldUntil[place] = now + PAUSE_MS;
  else if (inRows) heldUntil[place] = now + ROW_MS;
  else if (!told.has(place)) {
    told.add(place);
    heldUntil[place] = now + READ_MS;
  }
  return true;
}

let pressedOn: EventTarget | null = null;

// Presses on disabled buttons, or on none, count too: a burst of clicks goes on while the new account's figures load.
// What counts is when a press was made, since a busy window hears of it late.
globalThis.document?.addEventListener(
  "pointerdown",
  ({ timeStamp, target }) => {
    const on = (target instanceof Element && target.closest("button")) || target;
    // Whoever has gone elsewhere knows of the change, or has made it.
    if (on !== pressedOn) Object.assign(atIt, of(Number.NEGATIVE_INFINITY));
    pressedOn = on;
    for (const place of PLACES) {
      const until = performance.now() + (told.has(place) ? CLICK_MS : PAUSE_MS);
      if (timeStamp < heldUntil[place]) heldUntil[place] = Math.max(heldUntil[place], until);
    }
  },
  true,
);

export const newAccountText = (): string =>
  t("Akun aktif berganti saat Anda mengklik. Periksa dulu, lalu klik sekali lagi.");

export const strayKeyText = (): string =>
  t(
    "Tombol keyboard itu mungkin untuk hal lain, jadi tidak ada yang dikirim. Klik tombolnya, atau pilih lagi dengan Tab.",
  );

/** Why a press is held that concerns no chart and no row. */
export function whyHeld(): string | undefined {
  if (isStrayKey()) return strayKeyText();
  // Asked about one after the other, the second would hold the next press too.
  const [account, screen] = (["account", "screen"] as const).map((place) => isPressHeld(place));
  if (account) return newAccountText();
  return screen ? t("Layar berubah saat Anda mengklik. Periksa dulu, lalu klik sekali lagi.") : undefined;
}

/** For a control whose failures are shown. */
export async function unlessHeld<Answer>(act: () => Promise<Answer>): Promise<Answer | Failure> {
  const why = whyHeld();
  return why === undefined ? act() : failed(why);
}
