import { t } from "../../../shared/i18n/t.ts";
import { type Failure, failed } from "../../../shared/result.ts";

/** What a press acts on. Right after a change, the user's press may still be meant for the one before. */
type Place = "account" | "chart" | "symbol" | "row" | "lot";

const NEW_MS = 2500;
/** The least time in which anybody can read why a press was held. */
const READ_MS = 1000;

const heldUntil: Record<Place, number> = { account: 0, chart: 0, symbol: 0, row: 0, lot: 0 };

/** What the user has called for here isn't on the screen yet. */
const awaited = new Set<Place>();

/** Another account, chart or row has come under the hand, or a lot that the user hasn't set. */
export function holdPresses(place: Place): void {
  heldUntil[place] = performance.now() + NEW_MS;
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
 * What always holds: right after a change the first press does nothing real, nor does any that follows without a pause in
 * which the reason can be read. However fast and long somebody clicks, nothing happens on the new account before that.
 */
export function isPressHeld(place: Place): boolean {
  const now = performance.now();
  if (now >= heldUntil[place] && !awaited.has(place)) return false;
  heldUntil[place] = now + READ_MS;
  return true;
}

// Presses on disabled buttons, or on none, count too: a burst of clicks goes on while the new account's figures load.
// What counts is when a press was made, since a busy window hears of it late.
globalThis.document?.addEventListener(
  "pointerdown",
  ({ timeStamp }) => {
    for (const place of ["account", "chart", "symbol", "row", "lot"] as const) {
      if (timeStamp < heldUntil[place]) heldUntil[place] = Math.max(heldUntil[place], performance.now() + READ_MS);
    }
  },
  true,
);

export const newAccountText = (): string => t("Akun aktif baru berganti. Periksa dulu, lalu klik sekali lagi.");

/** For a control whose failures are shown. */
export const unlessHeld = async <Answer>(act: () => Promise<Answer>): Promise<Answer | Failure> =>
  isPressHeld("account") ? failed(newAccountText()) : act();
