/*
 * Shows the calendar as one table for each day, with a line where the present falls and a share
 * button on each release. The work is split by how often it changes: the days depend on releases
 * and clock alone, a row gets its standing and the time left as finished values, and its cells
 * learn only whether the release is soon. So as time passes, just those parts are drawn again
 * whose values differ.
 */
import { Fragment, memo, useMemo } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useNow, zoneClockText } from "../base/clocks.ts";
import { figureText } from "../base/format.ts";
import { IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { RowsInSight } from "../base/widgets/rows-in-sight.tsx";
import type { ReleasesProps } from "./next-release.tsx";
import { CurrencyTag, ImpactMark } from "./parts.tsx";
import {
  groupByDay,
  indonesianTimes,
  type Release,
  releaseKey,
  standingOf,
  surpriseOf,
  timeElsewhere,
  timeLeftText,
  zoneName,
} from "./releases.ts";
import "./table.css";

export function CalendarTable({ releases, clock, onShare }: ReleasesProps) {
  const now = useNow();
  const days = useMemo(() => groupByDay(releases, clock), [releases, clock]);
  // The first match is the next release only if the list is in order of time. When all are past
  // there is none, and no line for the present; nor is there one when the next release opens the
  // list, with nothing above it. The rows are compared with it by identity, so groupByDay has to
  // pass on the same objects.
  const coming = releases.find(({ at }) => at >= now);
  return (
    <>
      {days.map((day) => (
        <section key={day.start} className="calendar-day">
          <h2>{day.label}</h2>
          <table aria-label={day.label}>
            <thead>
              <tr>
                <th>{t("Jam {zone}", { zone: zoneName(clock.zone) })}</th>
                <th>{t("Berita")}</th>
                <th>{t("Dampak")}</th>
                <th className="num">{t("Aktual")}</th>
                <th className="num">{t("Perkiraan")}</th>
                <th className="num">{t("Sebelumnya")}</th>
                <th aria-label={t("Bagikan")} />
              </tr>
            </thead>
            <tbody>
              <RowsInSight items={day.releases} as="tr" within="#content">
                {(release) => (
                  <Fragment key={releaseKey(release)}>
                    {release === coming && release !== releases[0] && <NowLine />}
                    <ReleaseRow
                      release={release}
                      clock={clock}
                      standing={standingOf(release, now)}
                      left={timeLeftText(release.at - now)}
                      onShare={onShare}
                    />
                  </Fragment>
                )}
              </RowsInSight>
            </tbody>
          </table>
        </section>
      ))}
      <p className="calendar-caption">
        {t("▲ / ▼: angka aktual di atas / di bawah perkiraan. Naik belum tentu baik; tergantung beritanya.")}
      </p>
    </>
  );
}

/**
 * The cell spans the seven columns of the header, so a column added there must be counted here.
 */
function NowLine() {
  return (
    <tr className="calendar-now">
      <td colSpan={7}>
        <span>{t("Sekarang")}</span>
      </td>
    </tr>
  );
}

interface RowProps extends Omit<ReleasesProps, "releases"> {
  release: Release;
  /**
   * This and `left` are worked out by the table. With `now` itself as a prop, memo would be of no
   * use, as each new moment would redraw all rows.
   */
  standing: ReturnType<typeof standingOf>;
  left: string;
}

/**
 * Memo compares props by identity, so `clock` and `onShare` must stay the same objects between
 * renders for a row to be skipped.
 */
const ReleaseRow = memo(function ReleaseRow({ release, clock, standing, left, onShare }: RowProps) {
  const { at } = release;
  const [time, elsewhere] = useMemo(() => {
    // The server's time is added only when the table runs on another clock; otherwise it would
    // repeat the row's main time.
    const server = clock.zone === "server" ? [] : [timeElsewhere(at, { ...clock, zone: "server" }, clock)];
    return [zoneClockText(at, clock.zone, clock.offset), [...indonesianTimes(at, clock), ...server].join(", ")];
  }, [at, clock]);
  return (
    <tr data-standing={standing}>
      <td title={elsewhere}>
        <div className="calendar-time">
          <b>{time}</b> <span className="calendar-left">{left}</span>
        </div>
        <small>{elsewhere}</small>
      </td>
      <ReleaseCells release={release} soon={standing === "soon"} onShare={onShare} />
    </tr>
  );
});

/** What doesn't change with the minute. */
const ReleaseCells = memo(function ReleaseCells(props: Pick<RowProps, "release" | "onShare"> & { soon: boolean }) {
  // A change of standing that has nothing to do with "soon" leaves this boolean as it was, so the
  // cells aren't drawn again.
  const { release, soon, onShare } = props;
  // Only the sign matters here: above 0 gives ▲, below 0 gives ▼, and 0 gives no mark.
  const vs = surpriseOf(release);
  return (
    <>
      <td className="calendar-name copyable">
        <CurrencyTag code={release.currency} /> {release.event}{" "}
        {soon && <span className="calendar-soon">{t("Segera")}</span>}
      </td>
      <td>
        <ImpactMark importance={release.importance} />
      </td>
      <td className="num calendar-actual">
        {figureText(release.actual)}
        {vs !== 0 && <span title={t(vs > 0 ? "di atas perkiraan" : "di bawah perkiraan")}>{vs > 0 ? " ▲" : " ▼"}</span>}
      </td>
      <td className="num">{figureText(release.forecast)}</td>
      <td className="num">{figureText(release.previous)}</td>
      <td className="num">
        <IconButton
          small
          label={t("Bagikan {event}", { event: release.event })}
          tip={t("Bagikan rilis ini")}
          onClick={() => onShare(release)}
        >
          <Icon name="share" size={16} />
        </IconButton>
      </td>
    </>
  );
});
