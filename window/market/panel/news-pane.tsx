/*
 * Shows the calendar's news for the market's symbol, under a link to the full calendar. Stale data
 * is withheld from the table, while an error is passed on either way.
 */
import { t } from "../../../shared/i18n/t.ts";
import { AI_ALLOW } from "../../base/widgets/ai-marks.ts";
import { useNewsCalendar } from "../../news/news.ts";
import { NewsTable } from "../../news/table.tsx";
import { useMarket } from "../context.tsx";

export function NewsPane() {
  const { data, error, stale } = useNewsCalendar(useMarket().symbol);
  return (
    <>
      <p className="mk-hint" {...AI_ALLOW}>
        {t("Dari kalender ekonomi MT5, dampak sedang dan tinggi.")}{" "}
        <a href="#/kalender">{t("Lihat kalender lengkap")}</a>
      </p>
      <NewsTable data={stale ? undefined : data} error={error} />
    </>
  );
}
