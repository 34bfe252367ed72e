import { t } from "../../../shared/i18n/t.ts";
import { type Failure, failed } from "../../../shared/result.ts";

/** What the presses on a screen are for. When another takes its place, the hand may still mean the one before. */
type Place = "account" | "chart";

const NEW_MS = 2500;
/** Nobody reads faster why a press was held. */
const READ_MS = 1000;

const heldUntil: Record<Place, number> = { account: 0, chart: 0 };

/** Another account or chart has come under the hand. */
export function holdPresses(place: Place): void {
  heldUntil[place] = performance.now() + NEW_MS;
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
  if (now >= heldUntil[place]) return false;
  heldUntil[place] = now + READ_MS;
  return true;
}

// While the new account's figures are on their way, the clicks of a burst meet disabled buttons, or none; and while the
// window is busy they wait, so that what counts is when they were made.
globalThis.document?.addEventListener(
  "pointerdown",
  ({ timeStamp }) => {
    for (const place of ["account", "chart"] as const) {
      if (timeStamp < heldUntil[place]) heldUntil[place] = Math.max(heldUntil[place], performance.now() + READ_MS);
    }
  },
  true,
);

export const newAccountText = (): string => t("Akun aktif baru berganti. Periksa dulu, lalu klik sekali lagi.");

/** For a control whose failures are shown. */
export const unlessHeld = async <Answer>(act: () => Promise<Answer>): Promise<Answer | Failure> =>
  isPressHeld("account") ? failed(newAccountText()) : act();
