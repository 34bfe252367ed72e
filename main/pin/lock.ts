import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";
import type { PinConfig, PinError, PinResult, PinView } from "../../shared/pin.ts";
import { noPin, type PinFile, pinConfigSchema, readPinFile, writePinFile } from "./file.ts";

const PIN = /^[0-9]{6}$/;
const TRIES = 5;
/** Each further hold is longer; the last length repeats. */
const HOLDS_S = [30, 60, 300, 900, 1800, 3600] as const;
const GRANT_MS = 10 * 60_000;
const IDLE_CHECK_MS = 15_000;
const SCRYPT = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 1024 * 1024 };

type LockReason = "manual" | "sleep" | "minimize" | "idle";

interface PinHooks {
  /** What the system offers beside the PIN at this moment. */
  bio: () => { available: boolean; kind: PinView["bioKind"] };
  promptBio: (reason: string) => Promise<boolean>;
  /** After every change that the window shows. */
  changed: () => void;
  log: (...parts: unknown[]) => void;
  now: () => number;
}

export function pinProblem(pin: string): "length" | "same" | "sequence" | undefined {
  if (!PIN.test(pin)) return "length";
  const steps = Array.from(pin.slice(1), (digit, index) => Number(digit) - Number(pin[index]));
  if (steps.every((step) => step === 0)) return "same";
  if (steps.every((step) => step === 1) || steps.every((step) => step === -1)) return "sequence";
  return undefined;
}

const hashOf = (pin: string, salt: string): Buffer => scryptSync(pin, Buffer.from(salt, "hex"), 32, SCRYPT);

const refused = (error: PinError): PinResult => ({ ok: false, error });

/**
 * Hides the window behind a PIN. Orders, watches and alerts go on; AI callers may be kept from opening new positions
 * meanwhile.
 */
export class PinLock {
  readonly path: string;
  /** At the start its file couldn't be read. */
  readonly wasLost: boolean;
  readonly #hooks: PinHooks;
  #file: PinFile;
  #locked: boolean;
  #lockedAt: number;
  /** Of the locks that are over. */
  #lockedMs = 0;
  #lastActive: number;
  /** Until then a PIN given before still counts for the settings that ask for it. */
  #grantUntil = 0;
  #open = new AbortController();

  constructor(path: string, hooks: PinHooks) {
    this.path = path;
    this.#hooks = hooks;
    const file = readPinFile(path, hooks.log);
    this.wasLost = file === undefined;
    this.#file = file ?? noPin();
    this.#locked = this.isSet;
    this.#lastActive = hooks.now();
    this.#lockedAt = this.#lastActive;
    if (this.#locked) this.#open.abort();
  }

  get isSet(): boolean {
    return this.#file.hash !== null && this.#file.salt !== null;
  }

  get isLocked(): boolean {
    return this.#locked;
  }

  /** Aborted by the lock: whatever stands open beside the window goes with it. */
  get untilLocked(): AbortSignal {
    return this.#open.signal;
  }

  /** How long the window has been locked since the start, all in all. */
  get lockedMs(): number {
    return this.#lockedMs + (this.#locked ? this.#hooks.now() - this.#lockedAt : 0);
  }

  get config(): PinConfig {
    return this.#file.cfg;
  }

  get holdsAiOrders(): boolean {
    return this.#locked && this.config.aiOrders === "hold";
  }

  get hidesNotes(): boolean {
    return this.#locked && this.config.hideNotes;
  }

  get granted(): boolean {
    const left = this.#grantUntil - this.#hooks.now();
    // A grant that seems longer than a whole one was left by a clock that was set back, and doesn't count.
    return !this.isSet || (left > 0 && left <= GRANT_MS);
  }

  /** What the window is told. */
  get view(): PinView {
    const { available, kind } = this.#hooks.bio();
    return {
      set: this.isSet,
      locked: this.#locked,
      holdUntil: this.#held() ? this.#file.holdUntil : 0,
      triesLeft: TRIES - (this.#file.fails % TRIES),
      cfg: this.config,
      bioAvailable: available,
      bioKind: kind,
      granted: this.granted,
      file: this.path,
    };
  }

  start(): void {
    const check = () => {
      this.checkIdle();
      this.checkGrant();
    };
    setInterval(check, IDLE_CHECK_MS).unref();
  }

  active(): void {
    this.#lastActive = this.#hooks.now();
  }

  checkIdle(): void {
    const { idleMin } = this.config;
    const now = this.#hooks.now();
    // A clock that was set back must not keep the window open for hours.
    this.#lastActive = Math.min(this.#lastActive, now);
    if (idleMin > 0 && now - this.#lastActive >= idleMin * 60_000) this.lock("idle");
  }

  /** Tells the window that a grant has run out: what it opened closes there. */
  checkGrant(): void {
    if (this.#grantUntil === 0 || this.granted) return;
    this.#grantUntil = 0;
    this.#hooks.changed();
  }

  /** Answers whether it locked. */
  lock(reason: LockReason): boolean {
    if (!this.isSet || this.#locked) return false;
    if (reason === "sleep" && !this.config.onSleep) return false;
    if (reason === "minimize" && !this.config.onMinimize) return false;
    this.#locked = true;
    this.#lockedAt = this.#hooks.now();
    this.#grantUntil = 0;
    this.#open.abort();
    this.#hooks.log(`pin: locked (${reason})`);
    this.#hooks.changed();
    return true;
  }

  /** A good PIN opens the window, and counts for the settings that ask for it again. */
  check(pin: unknown): PinResult {
    const { hash, salt, fails, holds } = this.#file;
    if (hash === null || salt === null) return refused("noPin");
    const held = this.#held();
    if (held) return held;

    const good =
      typeof pin === "string" && PIN.test(pin) && timingSafeEqual(hashOf(pin, salt), Buffer.from(hash, "hex"));
    if (good) {
      this.#unlock();
      // A full disk must not keep the owner out, so nothing is written that the file already says.
      if (fails > 0 || holds > 0) this.#count({ fails: 0, holds: 0, holdUntil: 0 });
      return { ok: true };
    }

    const wrong = { fails: fails + 1 };
    if (wrong.fails % TRIES > 0) {
      this.#count(wrong);
      return { ok: false, triesLeft: TRIES - (wrong.fails % TRIES) };
    }
    const seconds = HOLDS_S[Math.min(holds, HOLDS_S.length - 1)];
    this.#count({ ...wrong, holds: holds + 1, holdUntil: this.#hooks.now() + seconds * 1000 });
    return { ok: false, error: "held", held: seconds * 1000 };
  }

  /** The system's own check of the person; it is neither held nor does it clear the wrong tries. */
  async bio(reason: string): Promise<boolean> {
    if (!this.isSet || !this.config.bio || !this.#hooks.bio().available) return false;
    if (!(await this.#hooks.promptBio(reason))) return false;
    this.#unlock();
    return true;
  }

  setPin(pin: unknown, current?: unknown): PinResult {
    const problem = typeof pin === "string" ? pinProblem(pin) : "length";
    if (problem) return refused(problem);
    const refusal = this.#refusal(current);
    if (refusal) return refusal;
    const salt = randomBytes(16).toString("hex");
    const hash = hashOf(pin as string, salt).toString("hex");
    this.#replace({ hash, salt });
    return { ok: true };
  }

  /** The lock's settings stay for a later PIN. */
  disable(current?: unknown): PinResult {
    const refusal = this.#refusal(current);
    if (refusal) return refusal;
    if (this.isSet) this.#replace({ hash: null, salt: null });
    return { ok: true };
  }

  setConfig(patch: unknown): PinResult {
    if (!this.granted) return refused("grant");
    const changes = typeof patch === "object" && patch !== null ? (patch as { ask?: object }) : {};
    const ask = { ...this.config.ask, ...changes.ask };
    const merged = pinConfigSchema.safeParse({ ...this.config, ...changes, ask });
    if (!merged.success) return refused("bad");
    this.#keep({ cfg: merged.data });
    this.#hooks.changed();
    return { ok: true };
  }

  /** A hold that seems longer than the longest was left by a clock that was set back, and doesn't count. */
  #held(): PinResult | undefined {
    const held = this.#file.holdUntil - this.#hooks.now();
    return held > 0 && held <= HOLDS_S.at(-1)! * 1000 ? { ok: false, error: "held", held } : undefined;
  }

  /** Asked for also right after an entry: whoever sits down at the open window must not lock its owner out. */
  #refusal(current: unknown): PinResult | undefined {
    if (!this.isSet) return undefined;
    const result = this.check(current);
    if (result.ok || result.error === "held") return result.ok ? undefined : result;
    return refused("wrong");
  }

  #unlock(): void {
    this.#lockedMs = this.lockedMs;
    if (this.#locked) this.#open = new AbortController();
    this.#locked = false;
    this.#lastActive = this.#hooks.now();
    this.#grantUntil = this.#lastActive + GRANT_MS;
    this.#hooks.changed();
  }

  /** Wrong tries count even when they can't be written. */
  #count(tries: Pick<PinFile, "fails"> & Partial<Pick<PinFile, "holds" | "holdUntil">>): void {
    this.#file = { ...this.#file, ...tries };
    this.#hooks.changed();
    writePinFile(this.path, this.#file);
  }

  /** What is told as done is on the disk: it must hold after the next start too. */
  #keep(changes: Partial<PinFile>): void {
    const file = { ...this.#file, ...changes };
    writePinFile(this.path, file);
    this.#file = file;
  }

  #replace(pin: Pick<PinFile, "hash" | "salt">): void {
    this.#keep({ ...pin, fails: 0, holds: 0, holdUntil: 0 });
    this.#unlock();
  }
}
