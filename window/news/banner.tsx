/*
 * Renders a warning about the first of the events it is given and counts the others, or renders
 * nothing for an empty list.
 */
import { t } from "../../shared/i18n/t.ts";
import { type CalendarEvent, relativeMinutesText } from "./news.ts";
import "./banner.css";

/** Warns of the nearest release that moves prices now; `events` are those of `highImpactSoon`. */
export function NewsBanner({ events }: { events: readonly CalendarEvent[] }) {
  const [first] = events;
  if (!first) return null;
  const relative = relativeMinutesText(first.minutes_from_now);
  // A release at 0 minutes still reads as ahead. One at -5 is already out, so its text is set into
  // the phrase for a recent release.
  const when = first.minutes_from_now >= 0 ? relative : t("baru rilis {t}", { t: relative });
  return (
    <p className="news-banner" role="status">
      <b>{t("Berita besar {cur} {when}:", { cur: first.currency, when })}</b> {first.event}.{" "}
      {t("Spread bisa melebar dan harga bergerak cepat. Pertimbangkan menunggu atau memperkecil lot.")}
      {events.length > 1 && <span className="muted"> {t("(+{n} berita besar lain)", { n: events.length - 1 })}</span>}{" "}
      <a href="#/kalender">{t("Lihat kalender")}</a>
    </p>
  );
}
