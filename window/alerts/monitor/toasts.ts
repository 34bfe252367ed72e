import { chartSettings } from "../../base/chart-settings.ts";
import { store } from "../../base/state/store.ts";
import { playAlertSound } from "../../sound/alert-sound.ts";

const MOST_TOASTS = 4;

interface AlertToast {
  /** That of its entry in the log. */
  id: string;
  title: string;
  /** The one on whose prices it fired. */
  account: string | undefined;
  text: string;
  sound: string;
  /** How long the sound repeats. */
  seconds: number;
  /** It tells what is still so, and stands until it is closed. */
  stays?: true;
}

/** Newest first. */
export const alertToasts = store<readonly (AlertToast & { end(): void })[]>([]);

/** At the user's volume. Answers how to stop it. */
export const soundAlert = (sound: string, seconds: number): (() => void) =>
  playAlertSound(sound, seconds, chartSettings.get().alertVolume / 100);

export function closeAlertToast(id: string): void {
  alertToasts
    .get()
    .find((toast) => toast.id === id)
    ?.end();
  alertToasts.update((toasts) => toasts.filter((toast) => toast.id !== id));
}

export function showAlertToast(toast: AlertToast): void {
  const { toastSeconds } = chartSettings.get();
  const silence = soundAlert(toast.sound, toast.seconds);
  const life = Math.max(toastSeconds, toast.seconds) * 1000;
  const timer = toastSeconds > 0 && !toast.stays ? setTimeout(closeAlertToast, life, toast.id) : undefined;
  const end = () => {
    clearTimeout(timer);
    silence();
  };
  // One that is pushed out takes its sound along: nothing would be left to stop it with.
  for (const { id } of alertToasts.get().slice(MOST_TOASTS - 1)) closeAlertToast(id);
  alertToasts.update((toasts) => [{ ...toast, end }, ...toasts]);
}

/** The toast has another text now. One that is gone comes back without its sound. */
export function retellAlertToast(toast: AlertToast): void {
  const { id, text } = toast;
  const stands = alertToasts.get().some((one) => one.id === id);
  if (stands) alertToasts.update((toasts) => toasts.map((one) => (one.id === id ? { ...one, text } : one)));
  else showAlertToast({ ...toast, sound: "", seconds: 0 });
}
