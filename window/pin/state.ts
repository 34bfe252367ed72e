import { replaceEqualDeep } from "@tanstack/react-query";
import { type ReactNode, useEffect, useState } from "react";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { PinResult, PinView } from "../../shared/pin.ts";
import { windowApi } from "../base/api.ts";
import { readable, store } from "../base/state/store.ts";

/** Asks the person for the PIN, telling why; answers whether a good one was given. `free` is what they may do without it. */
type PinAsker = (reason: string, free?: ReactNode) => Promise<boolean>;

const known = store<PinView | undefined>(undefined);
let started = false;
let pushes = 0;
let asker: PinAsker | undefined;

const take = (next: PinView) => known.update((before) => replaceEqualDeep(before, next));

async function read(): Promise<void> {
  const before = pushes;
  const next = await windowApi.pinState().catch(() => undefined);
  // A push that came meanwhile is newer.
  if (next && pushes === before) take(next);
}

/** Follows the main process's lock for as long as the window lives. */
export function startPinState(): void {
  if (started) return;
  started = true;
  windowApi.onPin((next) => {
    pushes += 1;
    take(next);
  });
  // The state also changes with time alone: a hold ends, or an earlier PIN no longer counts.
  windowApi.onStatus(() => void read());
  void read();
}

function subscribe(listener: () => void): () => void {
  startPinState();
  return known.subscribe(listener);
}

export const currentPinState = known.get;

/** None until the main process has told for the first time. */
export const usePinState = readable(known.get, subscribe).use;

function knownPinState(): Promise<PinView> {
  return new Promise((resolve) => {
    const stop = subscribe(look);
    function look(): void {
      const current = known.get();
      if (!current) return;
      stop?.();
      resolve(current);
    }
    look();
  });
}

export function setPinAsker(next: PinAsker | undefined): void {
  asker = next;
}

/**
 * Whether a guarded place may be opened; asks for the PIN if needed. Waits until it is known whether a PIN is set.
 * `force` asks even if one was given a moment ago; `free` stands in the question and needs no PIN.
 */
export async function requirePin(reason: string, force = false, free?: ReactNode): Promise<boolean> {
  const { set, granted } = known.get() ?? (await knownPinState());
  if (!set || (granted && !force)) return true;
  return asker ? asker(reason, free) : false;
}

/**
 * Asked before something that stands on the page of the limits is changed elsewhere: the PIN guards the limits and what a
 * click may do, not just their page.
 */
export async function requireRiskPin(reason = t("Masukkan PIN untuk mengubah batas risiko.")): Promise<boolean> {
  const { set, cfg } = known.get() ?? (await knownPinState());
  return !set || !cfg.ask.risk || requirePin(reason);
}

/**
 * Asked before an AI is given more rights outside their page, or is let loose: the AI terminal opens, or a watch or an alert
 * is to open orders by itself. Before what the main process starts for a press, that asks by itself (`WORK_REASONS`).
 */
export async function requireAiPin(reason: string): Promise<boolean> {
  const { set, cfg } = known.get() ?? (await knownPinState());
  return !set || !cfg.ask.ai || requirePin(reason);
}

/** Asked before a watch that sends orders without asking is switched on, or is changed while it is on. */
export const requireWatchPin = (): Promise<boolean> =>
  requireAiPin(t("Masukkan PIN untuk pantauan dengan entry otomatis."));

/** What the PIN is for where an AI is given work that may end in orders. */
export const WORK_REASONS = {
  team: "Masukkan PIN untuk memulai peluang Tim Trading AI.",
  terminal: "Masukkan PIN untuk memberi tugas ke AI di Terminal.",
} as const satisfies Record<string, Phrase>;

export function holdDurationText(ms: number): string {
  const seconds = Math.max(1, Math.ceil(ms / 1000));
  return seconds < 60 ? t("{n} detik", { n: seconds }) : t("{n} menit", { n: Math.ceil(seconds / 60) });
}

const PROBLEMS = {
  length: "PIN harus 6 angka.",
  same: "PIN tidak boleh angka yang sama semua.",
  sequence: "PIN tidak boleh angka berurutan seperti 123456.",
  wrong: "PIN salah.",
  grant: "Masukkan PIN dulu untuk mengubah pengaturan keamanan.",
  mismatch: "Kedua PIN tidak sama.",
} as const satisfies Record<string, Phrase>;

/** Why a PIN operation was refused; "mismatch" is the window's own: two new PINs that differ. */
export function pinProblemText(code: PinResult["error"] | "mismatch", heldMs = 0): string {
  if (code === "held") return t("Terlalu banyak salah. Coba lagi dalam {time}.", { time: holdDurationText(heldMs) });
  return code && Object.hasOwn(PROBLEMS, code)
    ? t(PROBLEMS[code as keyof typeof PROBLEMS])
    : t("Tidak bisa diproses. Coba lagi.");
}

const TRIES = 5;

/** Why a PIN that was typed in opened nothing. */
export function refusedPinText({ error, held, triesLeft = TRIES }: PinResult): string {
  if (error === "held") return pinProblemText(error, held);
  return triesLeft < TRIES ? t("PIN salah. Sisa {n} kali sebelum ditahan.", { n: triesLeft }) : t("PIN salah.");
}

/** Milliseconds left until then. */
export function useCountdown(until: number): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const tick = () => {
      const time = Date.now();
      setNow(time);
      if (time >= until) clearInterval(timer);
    };
    const timer = setInterval(tick, 500);
    tick();
    return () => clearInterval(timer);
  }, [until]);
  return Math.max(0, until - now);
}
