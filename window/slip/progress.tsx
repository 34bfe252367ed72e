/*
 * Turns the state of a running bundle into the text, bar and step list that its user watches.
 * progressView is free of React: it takes the clock as an argument and works out counts, seconds
 * and the line of sums. SlipProgress feeds it the current time, so the figures move on between two
 * answers.
 */
import type { Deed } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";
import { useNow } from "../base/clocks.ts";
import { LATE_MS, type SlipProgressState } from "./session.ts";
import { SlipSteps } from "./steps.tsx";

interface ProgressView {
  done: number;
  /** The step that is being sent. */
  current: number;
  elapsed: number;
  /** Seconds; none while too few steps tell. */
  left: number | undefined;
  sums: string;
}

export function progressView({ begun, last, unsure }: SlipProgressState, total: number, now: number): ProgressView {
  const { done = 0, ok = 0, failed = 0 } = last ?? {};
  // A clock that reads earlier than the start counts as no time spent, not as negative seconds.
  const spent = Math.max(0, now - begun);
  const elapsed = Math.round(spent / 1000);
  // The average time per finished step, times the steps still to come: 4 of 10 done in 8000 ms
  // gives 2000 × 6 / 1000 = 12 seconds.
  const left = done >= 3 && done < total ? Math.round(((spent / done) * (total - done)) / 1000) : undefined;
  // The failed count includes the unsure ones, so 3 failed with 1 unsure shows as 2 refused and 1
  // unsure.
  const refused = failed - unsure;
  const sums = [
    t("{n} berhasil", { n: ok }),
    refused > 0 && t("{n} ditolak", { n: refused }),
    unsure > 0 && t("{n} belum pasti", { n: unsure }),
    t("{n} detik", { n: elapsed }),
    left && t("sekitar {n} detik lagi", { n: left }),
  ];
  // Capped at the total, so that 10 of 10 done doesn't show step 11. The filter drops parts that
  // don't apply, also an estimate rounded to 0.
  return { done, current: Math.min(done + 1, total), elapsed, left, sums: sums.filter(Boolean).join(" · ") };
}

interface SlipProgressProps {
  progress: SlipProgressState;
  total: number;
  live: boolean;
  deed: Deed | undefined;
  isStopped: boolean;
}

/** A bundle on its way, order by order. */
export function SlipProgress({ progress, total, live, deed, isStopped }: SlipProgressProps) {
  const now = useNow(500);
  const { done, current, sums } = progressView(progress, total, now);
  const n = { n: current, total };
  const sending = deed
    ? t("Langkah {n} dari {of}", { n: current, of: total })
    : t("Mengirim order {n} dari {total}…", n);
  // Waiting for its turn goes before both other headings. The bar has no width until a step is
  // done, then at least 2%, so that 1 of 200 can be seen.
  return (
    <div className="slip-progress">
      <p className="slip-progress-head" role="status">
        {progress.waits
          ? t("Menunggu giliran: yang sebelumnya masih dikirim…")
          : live
            ? sending
            : t("Memvalidasi order {n} dari {total}…", n)}
      </p>
      <div
        className={done > 0 ? "slip-progress-bar" : "slip-progress-bar slip-progress-idle"}
        role="progressbar"
        aria-label={t("Kemajuan pengiriman")}
        aria-valuemin={0}
        aria-valuemax={total}
        aria-valuenow={done}
      >
        <span style={done > 0 ? { width: `${Math.max(Math.round((done / total) * 100), 2)}%` } : undefined} />
      </div>
      <p className="muted">{sums}</p>
      <SlipSteps steps={progress.recent} />
      <p className="muted">
        {isStopped
          ? t(
              "Yang belum keluar tidak dikirim. Hasilnya tampil begitu order yang sudah keluar dijawab; slip ini boleh ditutup.",
            )
          : now - progress.since >= LATE_MS
            ? t(
                "Biarkan ZUV terbuka sampai selesai. Slip ini boleh ditutup dengan Esc: hasilnya tampil begitu selesai.",
              )
            : t("Biarkan ZUV terbuka sampai selesai. Hasil tiap order tampil di sini.")}
      </p>
    </div>
  );
}
