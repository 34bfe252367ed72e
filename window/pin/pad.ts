import type { WindowApi } from "../../shared/api.ts";
import { t } from "../../shared/i18n/t.ts";
import { store } from "../base/state/store.ts";
import { pinProblemText, refusedPinText } from "./state.ts";

export const PIN_LENGTH = 6;
/** When the main process doesn't say how long. */
const HOLD_MS = 30_000;

interface PinPadState {
  digits: string;
  /** A try is on its way. */
  busy: boolean;
  message?: { text: string; bad: boolean };
  /** Until then no PIN is taken. */
  holdUntil: number;
}

/**
 * The keypad of the lock screen: six digits are one try. Keys that are pressed while one is on its way begin the next: were
 * some of them lost, the right PIN would be a wrong try too. None counts during a hold.
 */
export class PinPad {
  readonly #api: Pick<WindowApi, "pinUnlock" | "pinBio">;
  readonly #now: () => number;
  readonly #state = store<PinPadState>({ digits: "", busy: false, holdUntil: 0 });
  /** Pressed while a try is on its way. */
  #ahead: string[] = [];

  constructor(api: Pick<WindowApi, "pinUnlock" | "pinBio">, holdUntil: number, now = Date.now) {
    this.#api = api;
    this.#now = now;
    this.hold(holdUntil);
  }

  readonly state = this.#state.get;
  /** The same as a hook. */
  readonly use = this.#state.use;

  hold(until: number): void {
    if (until !== this.state().holdUntil) this.#state.patch({ holdUntil: until });
  }

  press(key: string): void {
    const { digits, busy, holdUntil } = this.state();
    if (holdUntil > this.#now()) return;
    if (busy) return void this.#ahead.push(key);
    const typed = key === "del" ? digits.slice(0, -1) : digits + key;
    this.#state.patch({ digits: typed, message: undefined });
    if (typed.length === PIN_LENGTH) void this.#unlock(typed);
  }

  /** Unlocks by fingerprint. It doesn't count as a try, and also works during a hold. */
  async recognise(): Promise<void> {
    this.#state.patch({ message: undefined });
    const { ok } = await this.#api.pinBio().catch(() => ({ ok: false }));
    if (!ok) this.#state.patch({ message: { text: t("Sidik jari tidak dikenali. Masukkan PIN."), bad: false } });
  }

  async #unlock(pin: string): Promise<void> {
    this.#state.patch({ busy: true });
    this.#ahead = [];
    const answer = await this.#api.pinUnlock(pin).catch(() => undefined);
    const rest = { digits: "", busy: false };
    if (!answer) this.#state.patch({ ...rest, message: { text: pinProblemText("bad"), bad: true } });
    else if (answer.ok) this.#state.patch(rest);
    else if (answer.error === "held") this.#state.patch({ ...rest, holdUntil: this.#now() + (answer.held ?? HOLD_MS) });
    else {
      this.#state.patch(rest);
      for (const key of this.#ahead.splice(0)) this.press(key);
      this.#state.patch({ message: { text: refusedPinText(answer), bad: true } });
    }
  }
}
