import { t } from "../../../shared/i18n/t.ts";
import { isPausing } from "../../../shared/pause.ts";
import { closeAlertToast, showAlertToast } from "../monitor/toasts.ts";

/** What the expert has refused, or not answered. */
export class Untaken extends Error {}

/** For what is tried again, and tells then that it was refused. */
export function unlessUntaken(error: unknown): void {
  if (!(error instanceof Untaken)) throw error;
}

type Answer<Data> = { ok: true; data: Data } | { ok: false; error: string };

/** What was answered; throws where that is a refusal. */
export function taken<Data>(answer: Answer<Data>): Data {
  if (!answer.ok) throw new Untaken(answer.error);
  return answer.data;
}

const PAUSES_MS = [1500, 60_000] as const;
/** So many refusals in a row are told: one may pass within seconds, and its user within a minute be gone. */
const TOLD_AFTER = 2;

interface Refused {
  times: number;
  at: number;
  /** What its user has been told of it here; empty where only the answer to their press has told it. */
  told?: string;
}

/** By the alert's id. */
const refused = new Map<string, Refused>();

/** Whether it is too early to ask the expert again. */
export function isResting(id: string): boolean {
  const last = refused.get(id);
  return last !== undefined && isPausing(last.times, Date.now() - last.at, PAUSES_MS);
}

/** Whether an expert is asked again right away for what it has refused, or not answered. */
export const isTriedSoon = (): boolean => [...refused.values()].some(({ times }) => times < TOLD_AFTER);

interface Told {
  title: string;
  account: string;
  text: string;
}

const toastOf = (id: string) => `ea ${id}`;

/** Notes a refusal. What stays refused is told until the expert takes it, or its user has closed that. */
export function noteRefused(id: string, { title, account, text }: Told): void {
  const { times, told } = refused.get(id) ?? { times: 0 };
  const isNews = times + 1 >= TOLD_AFTER && told !== title + text;
  refused.set(id, { times: times + 1, at: Date.now(), told: isNews ? title + text : told });
  if (!isNews) return;
  closeAlertToast(toastOf(id));
  showAlertToast({ id: toastOf(id), title, account, text, sound: "", seconds: 0, stays: true });
}

/** Notes a refusal that its user reads as the answer to their press. */
export const noteSaid = (id: string): void => void refused.set(id, { times: 1, at: Date.now(), told: "" });

/** Notes that the expert has taken all; `set` is given where it keeps the alert now. */
export function noteTaken(id: string, set: Omit<Told, "text"> | undefined): void {
  const told = refused.get(id)?.told;
  refused.delete(id);
  if (told === undefined) return;
  closeAlertToast(toastOf(id));
  const text = t("Juga dipasang di EA MetaTrader.");
  if (set) showAlertToast({ id: toastOf(id), ...set, text, sound: "", seconds: 0 });
}
