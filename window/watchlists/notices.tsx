/*
 * Shows the feed's waiting time and the age of its prices, both counted anew at each tick of
 * useSecond.
 */
import { t } from "../../shared/i18n/t.ts";
import { useNow } from "../base/clocks.ts";

interface StallNoticeProps {
  what: string;
  /**
   * A moment in milliseconds, as Date.now() gives it.
   */
  until: number;
  detail: string;
  onRetry(): void;
}

/** The time of this drawing, which comes again every second. */
function useSecond(): number {
  useNow();
  return Date.now();
}

export function StallNotice({ what, until, detail, onRetry }: StallNoticeProps) {
  // Rounded up, so 4.2 s left reads 5, and the text changes to retrying only when the time is up.
  const s = Math.ceil((until - useSecond()) / 1000);
  return (
    <p className="watchlist-notice" title={detail}>
      <span role="status">{what}</span> {s > 0 ? t("Mencoba lagi dalam {s} dtk.", { s }) : t("Mencoba lagi…")}{" "}
      <button type="button" className="link" onClick={onRetry}>
        {t("Coba sekarang")}
      </button>
    </p>
  );
}

export function UpdatedAgo({ at }: { at: number | undefined }) {
  // Stands before the early return, because React needs the same hooks on every drawing.
  const now = useSecond();
  if (at === undefined) return null;
  // Rounded to the nearest: 1.4 s still counts as just updated, 1.5 s reads 2.
  const s = Math.round((now - at) / 1000);
  return <span className="watchlist-hint">{s < 2 ? t("Baru diperbarui") : t("Diperbarui {s} dtk lalu", { s })}</span>;
}
