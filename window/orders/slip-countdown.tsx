import { t } from "../../shared/i18n/t.ts";

const MINUTE = 60;

/** Read out once a minute, then for the last half minute and the last ten seconds; twice a second would be noise. */
export function spokenSeconds(left: number): number {
  if (left > MINUTE / 2) return Math.ceil(left / MINUTE) * MINUTE;
  return left > 10 ? 30 : 10;
}

/** How long the preview can still be confirmed. */
export function SlipCountdown({ left, total, expired }: { left: number; total: number; expired: boolean }) {
  const text = (n: number) => (expired ? t("Preview kedaluwarsa, buat ulang") : t("Berlaku {n} detik lagi", { n }));
  return (
    <div className={expired ? "slip-countdown slip-countdown-expired" : "slip-countdown"}>
      <span className="slip-countdown-bar" aria-hidden="true">
        <span style={{ width: `${(left / total) * 100}%` }} />
      </span>
      <span aria-hidden="true">{text(left)}</span>
      <span className="unseen" role="status">
        {text(spokenSeconds(left))}
      </span>
    </div>
  );
}
