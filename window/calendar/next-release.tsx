/*
 * Shows the next release with its countdown, and beside it the present time in each zone.
 * Everything follows from one `now`: it picks the release, gives the time left and sets the
 * clocks, so they can't disagree within a render. The times are only right once the broker's
 * offset is known, and the calendar screen shows the strip only then.
 */
import { t } from "../../shared/i18n/t.ts";
import { CLOCK_ZONES, countdownText, toZoneDate, useNow, ZONE_LABELS } from "../base/clocks.ts";
import { Button } from "../base/widgets/button.tsx";
import { relativeMinutesText } from "../news/news.ts";
import { CurrencyTag, ImpactMark } from "./parts.tsx";
import { type Clock, indonesianTimes, MINUTE, type Release } from "./releases.ts";
import "./next-release.css";

export const ZONES = [...CLOCK_ZONES.map(({ zone }) => zone), "server"] as const;

export interface ReleasesProps {
  releases: readonly Release[];
  clock: Clock;
  onShare(release: Release): void;
}

export function NextReleaseStrip({ releases, clock, onShare }: ReleasesProps) {
  const now = useNow();
  // Takes the first match, so the releases must be in order of time. One that is due at this very
  // moment counts as out, and the following one is shown.
  const next = releases.find(({ at }) => at > now);
  const left = next ? next.at - now : 0;
  // A condition that fails becomes `undefined`, which leaves the attribute out instead of writing
  // "false". The clocks cut characters 11 to 19 from the ISO text of a date already shifted to the
  // zone, which leaves "19:30:05".
  return (
    <div className="calendar-strip">
      <div className="calendar-next" data-urgent={(next?.importance === "high" && left <= 15 * MINUTE) || undefined}>
        <div>
          <p className="calendar-caption">{t("Rilis berikutnya")}</p>
          {next ? (
            <p
              className="calendar-countdown"
              role="timer"
              aria-label={t("Rilis berikutnya {when}", { when: relativeMinutesText(Math.round(left / MINUTE)) })}
            >
              {countdownText(left)}
            </p>
          ) : (
            <p>{t("Tidak ada rilis mendatang dengan filter ini.")}</p>
          )}
        </div>
        {next && (
          <>
            <div className="calendar-next-what">
              <p>
                <CurrencyTag code={next.currency} /> <b className="copyable">{next.event}</b>
              </p>
              <p className="calendar-caption">
                <ImpactMark importance={next.importance} /> <span>{indonesianTimes(next.at).join(", ")}</span>
              </p>
            </div>
            <Button small onClick={() => onShare(next)}>
              {t("Bagikan rilis ini")}
            </Button>
          </>
        )}
      </div>
      <ul className="calendar-clocks" aria-label={t("Jam sekarang")}>
        {ZONES.map((zone) => (
          <li key={zone} aria-current={zone === clock.zone || undefined}>
            <span className="calendar-caption">{ZONE_LABELS[zone]}</span>{" "}
            <time>{toZoneDate(now, zone, clock.offset).toISOString().slice(11, 19)}</time>
          </li>
        ))}
      </ul>
    </div>
  );
}
