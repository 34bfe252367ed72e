/*
 * Renders the card for the releases that share a mark, each with its time, importance and figures.
 * `NewsCard` reads the current time once and passes it to each `Release`, which turns the broker's
 * clock into UTC and then into the chosen zone. If the broker's offset isn't known, only the
 * broker's time is shown, with neither a countdown nor other zones.
 */
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import {
  CLOCK_ZONES,
  clockZone,
  countdownText,
  toZoneDate,
  useNow,
  ZONE_LABELS,
  zoneClockText,
} from "../../base/clocks.ts";
import { figureText, formatTime, weekdayShort } from "../../base/format.ts";
import { AI_ALLOW } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import type { NewsDetail, NewsItem } from "./news-groups.ts";
import "./news-card.css";

/**
 * Keyed by the type's own importances, so a new one without a label here fails the type check.
 */
const IMPACT_LABELS: Record<NewsDetail["importance"], Phrase> = {
  high: "Dampak besar",
  moderate: "Dampak sedang",
  low: "Dampak kecil",
  none: "Tanpa dampak",
};

function Figures({ detail: { actual, forecast, previous } }: { detail: NewsDetail }) {
  // Needs two numbers; if either is null or missing the difference is 0 and no colour is set.
  // Actual 250 against forecast 180 gives 70 and `gain`: the colour says higher or lower than
  // forecast, no more.
  const surprise = typeof actual === "number" && typeof forecast === "number" ? actual - forecast : 0;
  return (
    <dl>
      <dt>{t("Aktual")}</dt>
      <dd className={surprise > 0 ? "gain" : surprise < 0 ? "loss" : undefined}>{figureText(actual)}</dd>
      <dt>{t("Perkiraan")}</dt>
      <dd>{figureText(forecast)}</dd>
      <dt>{t("Sebelumnya")}</dt>
      <dd>{figureText(previous)}</dd>
    </dl>
  );
}

function Release({ item, offsetMs, now }: { item: NewsItem; offsetMs: number | null; now: number }) {
  const { detail } = item;
  const zone = offsetMs === null ? "server" : clockZone.get();
  // With 0 the instant below is still the broker's time, not UTC, and can't be compared with
  // `now`. That is why the countdown tests `offsetMs` and not this.
  const offset = offsetMs ?? 0;
  // Seconds become milliseconds before the offset comes off. With an offset of 7,200,000 a release
  // at 14:00 on the broker's clock is at 12:00 UTC.
  const instant = item.t * 1000 - offset;
  // Already shifted to the zone, so it is read through the UTC getters below; local ones would
  // shift it again.
  const date = toZoneDate(instant, zone, offset);
  const others = zone === "server" ? [] : CLOCK_ZONES.filter((other) => other.zone !== zone);
  return (
    <li>
      <p className="news-card-name">
        {detail && <span>{detail.currency}</span>} {detail ? detail.event : item.label}
      </p>
      <p className="news-card-line">
        {`${weekdayShort(date.getUTCDay())} ${formatTime(date.toISOString())} ${ZONE_LABELS[zone]}`}
        {offsetMs !== null &&
          (instant > now ? (
            <b>{t("{time} lagi", { time: countdownText(instant - now) })}</b>
          ) : (
            <span className="news-card-quiet">{t("sudah rilis")}</span>
          ))}
      </p>
      <p className="news-card-line news-card-quiet">
        {others.map((other) => `${zoneClockText(instant, other.zone, offset)} ${other.label}`).join(", ")}
        {detail && (
          <span className="news-card-impact" data-impact={detail.importance}>
            {t(IMPACT_LABELS[detail.importance])}
          </span>
        )}
      </p>
      {detail && <Figures detail={detail} />}
    </li>
  );
}

interface NewsCardProps {
  items: readonly NewsItem[];
  /** The broker's clock minus UTC; without it only the broker's clock can be told. */
  offsetMs?: number | null;
  pinned: boolean;
  onClose: () => void;
}

export function NewsCard({ items, offsetMs = null, pinned, onClose }: NewsCardProps) {
  const now = useNow();
  return (
    <div className="news-card" {...AI_ALLOW}>
      {items.length > 1 && <header>{t("{n} rilis di jam yang sama", { n: items.length })}</header>}
      <ul>
        {items.map((item) => (
          <Release key={`${item.t} ${item.label}`} item={item} offsetMs={offsetMs} now={now} />
        ))}
      </ul>
      <footer>
        {pinned ? (
          <>
            <a href="#/kalender">{t("Buka Kalender")}</a>
            <Button small onClick={onClose}>
              {t("Tutup")}
            </Button>
          </>
        ) : (
          <span className="news-card-quiet">{t("Klik tanda untuk menahan kartu ini")}</span>
        )}
      </footer>
    </div>
  );
}
