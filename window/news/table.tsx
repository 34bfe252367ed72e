/*
 * Shows upcoming releases as a table, or a single line of text when there is nothing to list. The
 * checks run from error through loading and an empty calendar to an empty list, and the first that
 * holds decides what is rendered. Rows keep the order of the events they come from; nothing is
 * sorted here.
 */
import { t } from "../../shared/i18n/t.ts";
import type { ToolQuery } from "../base/data/use-tool.ts";
import { figureText, formatTime } from "../base/format.ts";
import { emptyCalendarText, impactLabel, type NewsCalendar, relativeMinutesText } from "./news.ts";
import "./table.css";

/** The releases of the next day for one symbol, oldest first. */
export function NewsTable({ data, error }: Pick<ToolQuery<NewsCalendar>, "data" | "error">) {
  // Comes first, so an error hides data that is still held from before.
  if (error) return <p className="muted">{error}</p>;
  if (!data) return <p className="muted">{t("Membaca kalender…")}</p>;
  // Tested before the list's length: otherwise an empty calendar would read as a day without news.
  if (data.calendar_empty) return <p className="muted">{emptyCalendarText()}</p>;
  if (data.events.length === 0) {
    // Currencies USD and JPY read "USD, JPY"; anything but an array falls back to the words for
    // "this symbol".
    const what = Array.isArray(data.currencies) ? data.currencies.join(", ") : t("simbol ini");
    return (
      <p className="muted">{t("Tidak ada berita sedang atau tinggi untuk {what} dalam 24 jam ke depan.", { what })}</p>
    );
  }
  // A row's key joins id and time, so one id at two times gives two rows. A release at minute 0
  // isn't past yet, one at -1 is.
  return (
    <table className="news-table">
      <thead>
        <tr>
          <th>{t("Waktu server")}</th>
          <th>{t("Berita")}</th>
          <th>{t("Dampak")}</th>
          <th className="num">{t("Aktual")}</th>
          <th className="num">{t("Perkiraan")}</th>
          <th className="num">{t("Sebelumnya")}</th>
        </tr>
      </thead>
      <tbody>
        {data.events.map((event) => (
          <tr key={`${event.id} ${event.time}`} className={event.minutes_from_now < 0 ? "news-table-past" : undefined}>
            <td>
              {formatTime(event.time)}
              <br />
              <span className="muted">{relativeMinutesText(event.minutes_from_now)}</span>
            </td>
            <td className="news-table-name">
              <span className="news-table-currency">{event.currency}</span> {event.event}
            </td>
            <td>
              <span className="news-table-impact" data-impact={event.importance} /> {impactLabel(event.importance)}
            </td>
            <td className="num">{figureText(event.actual)}</td>
            <td className="num">{figureText(event.forecast)}</td>
            <td className="num">{figureText(event.previous)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
