/*
 * Turns watch events into desktop notes, and builds two notes that stem from no such event.
 * watchNotes returns a handler that looks up the title for the event's kind, drops kinds without
 * one, holds back repeated refusals and passes the rest to show. What was shown is remembered in
 * memory inside that handler, so the same handler must get all events for the hold to work.
 */
import type { AccountBook } from "../../core/accounts/book.ts";
import type { WatchEvent } from "../../core/watch/job.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { Watch } from "../../shared/watch.ts";
import type { DesktopNote } from "../notices/notifier.ts";

type Kind = WatchEvent["kind"];

const WATCH_ROUTE = "otomasi:pt";
const HOLD_BACK_MS = 30 * 60_000;
/** What every round may bring anew. */
const REPEATING: readonly Kind[] = ["refused", "simulated", "action_refused", "not_handed"];

/**
 * The satisfies clause demands an entry for each kind, so a new kind doesn't compile until its
 * title is settled; undefined means no note.
 */
const TITLES = {
  sent: "Pantau {name}: order terkirim",
  simulated: "Pantau {name}: simulasi, tidak dikirim",
  refused: "Pantau {name}: order tidak dikirim",
  unsure: "Pantau {name}: order mungkin sudah terkirim",
  waiting: "Pantau {name}: peluang menunggu keputusan Anda",
  cancelled: "Pantau {name}: order dibatalkan",
  not_cancelled: "Pantau {name}: order tidak dibatalkan",
  moved: "Pantau {name}: stop loss digeser",
  closed: "Pantau {name}: posisi ditutup lebih awal",
  closed_in_part: "Pantau {name}: posisi baru ditutup sebagian",
  changed: "Pantau {name}: order diubah",
  action_refused: "Pantau {name}: tindakan AI tidak dijalankan",
  handed: "Pantau {name}: peluang diserahkan ke Tim",
  not_handed: "Pantau {name}: peluang tidak diserahkan ke Tim",
  skipped: undefined,
  expired: undefined,
  action_simulated: undefined,
} as const satisfies Record<Kind, Phrase | undefined>;

const nameOf = (name: string, account: string | undefined) => (account ? `${name} (${account})` : name);

/** Makes the desk's events desktop notes. A refusal that differs only in its figures is told once in half an hour. */
export function watchNotes(
  show: (note: DesktopNote) => void,
  now: () => number,
  accountName: AccountBook["noteName"] = () => undefined,
): (event: WatchEvent) => void {
  const shown = new Map<string, number>();
  return ({ kind, watch, finding, text }) => {
    const phrase = TITLES[kind];
    if (!phrase) return;
    if (REPEATING.includes(kind)) {
      // Expired keys go first, so that the check below needs no times. A held-back repeat doesn't
      // renew the time: a refusal that keeps coming is shown again once 30 minutes have passed
      // since it was last shown.
      for (const [key, at] of shown) if (now() - at >= HOLD_BACK_MS) shown.delete(key);
      // Runs of digits, dots and commas become "#": "lot 0.1" and "lot 1,25" share a key, while
      // "spread 3" has its own. Events without a watch share the id 0.
      const key = `${watch?.id ?? 0}:${kind}:${text.replace(/[\d.,]+/g, "#")}`;
      if (shown.has(key)) return;
      shown.set(key, now());
    }
    const account = watch?.account ?? finding?.account ?? undefined;
    const name = watch?.name ?? `(${t("sudah dihapus")})`;
    const title = t(phrase, { name: nameOf(name, accountName(account)) });
    // A handed finding leads to its team case; the other notes use the watch route.
    if (kind === "handed" && finding) {
      show({ title, body: `${finding.symbol}: ${text}`, route: `tim:${finding.team_case}`, account });
    } else show({ title, body: text, route: WATCH_ROUTE, account });
  };
}

export const quotaNote = (): DesktopNote => ({
  title: t("Pantau: batas pemakaian AI tercapai"),
  body: t(
    "Putaran pantauan dijeda dan dicoba lagi 30 menit lagi. Order dan posisi yang sudah ada tetap memakai SL dan TP-nya.",
  ),
  route: WATCH_ROUTE,
});

/** `accountName` is how a note names the watch's account. */
export const stuckNote = ({ name, account }: Watch, why: string, accountName: string | undefined): DesktopNote => ({
  title: t("Pantau: AI tidak bisa bekerja"),
  body: `${nameOf(name, accountName)}: ${why} ${t(
    "Sampai ada putaran yang berhasil, AI tidak mencari entry dan tidak mengurus posisi.",
  )}`,
  route: WATCH_ROUTE,
  account: account ?? undefined,
});
