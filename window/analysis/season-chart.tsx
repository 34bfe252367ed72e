/*
 * Draws each year's cumulative gain as a line over the days of the year, with the average beside
 * them, and reads off the values of the day under the pointer. `seasonLayout` turns the data into
 * paths, grid and labels in the units of a fixed box, which the SVG scales to the room it gets.
 * The pointer's place is turned back into a day in those same units, and that day, the only state,
 * drives both the cross line and the readout.
 */
import { type PointerEvent, useMemo, useState } from "react";
import type { SeasonPoint } from "../../core/analysis/seasonality.ts";
import { t } from "../../shared/i18n/t.ts";
import { monthShort } from "../base/format.ts";
import {
  dayAt,
  MONTH_START_DAYS,
  pathValueAt,
  percentText,
  SEASON_BOX,
  type SeasonLine,
  seasonDayLabel,
  seasonLayout,
  xOfDay,
} from "./season-layout.ts";
import "../figures/plot.css";

const { width, height, left, right, top, bottom } = SEASON_BOX;

/**
 * A line's position in `lines` picks its colour in the readout, so the order matters beyond the
 * drawing.
 */
interface SeasonChartProps {
  /** Newest first. */
  lines: readonly SeasonLine[];
  /**
   * May be empty: the readout then leaves out its row.
   */
  average: readonly SeasonPoint[];
  /**
   * Used only as the title of the average's path; the readout has its own word for it.
   */
  averageLabel: string;
}

/** The short stroke that says which line is meant: a year's by its place, or the average's. */
export const SeasonKey = ({ of }: { of: number | "average" }) => <i className="season-key" data-line={of} />;

/**
 * Lists every year, also one whose line has no value on this day, so that the rows don't jump as
 * the pointer moves.
 */
function DayReadout({ day, lines, average }: { day: number } & Omit<SeasonChartProps, "averageLabel">) {
  const share = xOfDay(day) / width;
  // Placed in percent, because the chart is scaled and box units aren't pixels. Towards the right
  // it hangs from the other edge so as not to run out of the chart: a share of 0.4 gives left 40%,
  // and 0.75 gives right 25%.
  const place = share > 0.62 ? { right: `${(1 - share) * 100}%` } : { left: `${share * 100}%` };
  return (
    <div className="plot-readout" style={place}>
      <b>{seasonDayLabel(day)}</b>
      <dl>
        {lines.map(({ year, points }, colour) => (
          <div key={year}>
            <dt>
              <SeasonKey of={colour} /> {year}
            </dt>
            <dd>{percentText(pathValueAt(points, day))}</dd>
          </div>
        ))}
        {average.length > 0 && (
          <div>
            <dt>
              <SeasonKey of="average" /> {t("Rata-rata")}
            </dt>
            <dd>{percentText(pathValueAt(average, day))}</dd>
          </div>
        )}
      </dl>
    </div>
  );
}

export function SeasonChart({ lines, average, averageLabel }: SeasonChartProps) {
  // Each change of day renders again, and the layout is kept meanwhile. That works only while the
  // parent passes the same arrays, as they are compared by identity.
  const { years, labels, grid, averagePath, yOf } = useMemo(() => seasonLayout(lines, average), [lines, average]);
  // Undefined while no day is pointed at. Day 0 is 1 January, so it must be compared with
  // undefined and not tested for truth.
  const [day, setDay] = useState<number>();

  function point({ clientX, currentTarget }: PointerEvent): void {
    const box = currentTarget.getBoundingClientRect();
    // From screen pixels to box units: 150 pixels into a chart 600 wide is a quarter of `width`.
    // Beside the plot `dayAt` gives undefined, which clears the cross line and readout.
    // `currentTarget` is the SVG itself, whichever line or label lies under the pointer.
    setDay(dayAt(((clientX - box.left) / box.width) * width));
  }

  // SVG paints in document order, so the average comes before the years, and the years are drawn
  // in reverse to leave the newest on top. `toReversed` copies, which keeps the memoised list in
  // order for the dots and the readout.
  return (
    <div className="plot season-chart">
      <svg
        viewBox={`0 0 ${width} ${height}`}
        role="img"
        aria-label={t("Kenaikan kumulatif per tahun sejak 1 Januari; angkanya ada di tabel di bawah")}
        onPointerMove={point}
        onPointerLeave={() => setDay(undefined)}
      >
        {grid.map(({ pct, y, label }) => (
          <g key={pct}>
            <line className={pct === 0 ? "plot-zero" : "plot-grid"} x1={left} x2={right} y1={y} y2={y} />
            <text x={left - 8} y={y + 4} textAnchor="end">
              {label}
            </text>
          </g>
        ))}
        {MONTH_START_DAYS.map((start, month) => (
          <text key={start} x={xOfDay(start + 15)} y={bottom + 20} textAnchor="middle">
            {monthShort(month)}
          </text>
        ))}
        {averagePath && (
          <path d={averagePath} data-line="average">
            <title>{averageLabel}</title>
          </path>
        )}
        {years.toReversed().map(({ year, colour, path }) => (
          <path key={year} d={path} data-line={colour} />
        ))}
        {years.map(({ year, colour, x, y }) => (
          <circle key={year} cx={x} cy={y} r={3.5} data-line={colour} />
        ))}
        {labels.map(({ year, colour, pct, y }) => (
          <text key={year} className="season-end" x={right + 10} y={y}>
            <tspan data-line={colour}>●</tspan> {year} {percentText(pct)}
          </text>
        ))}
        {day !== undefined && (
          <>
            <line className="plot-cross" x1={xOfDay(day)} x2={xOfDay(day)} y1={top} y2={bottom} />
            {years.map(({ year, colour, points }) => {
              // Undefined where the year's line doesn't reach this day, as for a year still
              // running: it then gets no dot. A gain of 0 does get one, hence the comparison with
              // undefined.
              const pct = pathValueAt(points, day);
              return pct !== undefined && <circle key={year} cx={xOfDay(day)} cy={yOf(pct)} r={4} data-line={colour} />;
            })}
          </>
        )}
      </svg>
      {day !== undefined && <DayReadout day={day} lines={lines} average={average} />}
    </div>
  );
}
