import type { WindowApi } from "../../shared/api.ts";
import { t } from "../../shared/i18n/t.ts";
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

/** The keypad of the lock screen: six digits are one try, and no key counts while one is on its way or during a hold. */
export class PinPad {
  readonly #api: Pick<WindowApi, "pinUnlock" | "pinBio">;
  readonly #now: () => number;
  readonly #changed = new Set<() => void>();
  #state: PinPadState;

  constructor(api: Pick<WindowApi, "pinUnlock" | "pinBio">, holdUntil: number, now = Date.now) {
    this.#api = api;
    this.#now = now;
    this.#state = { digits: "", busy: false, holdUntil };
  }

  readonly state = (): PinPadState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#changed.add(listener);
    return () => this.#changed.delete(listener);
  };

  hold(until: number): void {
    if (until !== this.#state.holdUntil) this.#set({ holdUntil: until });
  }

  clear(): void {
    this.#set({ digits: "", message: undefined });
  }

  press(key: string): void {
    const { digits, busy, holdUntil } = this.#state;
    if (busy || holdUntil > this.#now()) return;
    const typed = key === "del" ? digits.slice(0, -1) : digits + key;
    this.#set({ digits: typed, message: undefined });
    if (typed.length === PIN_LENGTH) void this.#unlock(typed);
  }

  /** Counts as no try, and works during a hold too. */
  async recognise(): Promise<void> {
    this.#set({ message: undefined });
    const { ok } = await this.#api.pinBio().catch(() => ({ ok: false }));
    if (!ok) this.#set({ message: { text: t("Sidik jari tidak dikenali. Masukkan PIN."), bad: false } });
  }

  async #unlock(pin: string): Promise<void> {
    this.#set({ busy: true });
    const answer = await this.#api.pinUnlock(pin).catch(() => undefined);
    const rest = { digits: "", busy: false };
    if (!answer) this.#set({ ...rest, message: { text: pinProblemText("bad"), bad: true } });
    else if (answer.ok) this.#set(rest);
    else if (answer.error === "held") this.#set({ ...rest, holdUntil: this.#now() + (answer.held ?? HOLD_MS) });
    else this.#set({ ...rest, message: { text: refusedPinText(answer), bad: true } });
  }

  #set(change: Partial<PinPadState>): void {
    this.#state = { ...this.#state, ...change };
    for (const listener of [...this.#changed]) listener();
  }
}
