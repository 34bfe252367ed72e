/*
 * Builds the equity and balance block of a risk report. `equitySection` returns a short empty
 * block when there are no points, and otherwise hands the whole report on to `equityChart`. That
 * puts the live point behind the stored ones and runs the joined curve through one time scale and
 * one value scale. Lines, shaded area, marks, axis labels and readings all take their places from
 * these, so the same index means the same moment in each of them.
 */
import type { EquityPoint } from "../analysis/equity.ts";
import { DAY, dayKey } from "../analysis/performance/days.ts";
import { ct } from "../text/ct.ts";
import { empty, section } from "./page/blocks.ts";
import { fmt, NONE, shortDate, signed, timeText } from "./page/format.ts";
import type { Html } from "./page/html.ts";
import { area, endLabels, line, lineChart } from "./page/lines.ts";
import { callout, dot, legend, type Point, type Tip } from "./page/marks.ts";
import { extent, linear, valueScale } from "./page/scale.ts";
import type { RiskReportData } from "./records.ts";

/** Beyond so many days the axis names months. */
const MOST_DAYS_BY_DAY = 400;
/** For the label under the lowest point, as a share of the range. */
const ROOM_BELOW = 0.15;

/** The point of this very moment has no candle, and so no low. */
type CurvePoint = Pick<EquityPoint, "time" | "balance" | "equity" | "floating"> & { equity_low?: number };

export function equitySection(data: RiskReportData): Html {
  const { points, timeframe } = data.equity;
  const title = ct("Equity dan saldo");
  // Has to return before the sentence below, which reads the time of `points[0]`.
  if (points.length === 0) return section("eq", title, ct("Belum ada data."), empty(ct("Belum ada transaksi.")));
  return section(
    "eq",
    title,
    ct(
      "Dari {from} sampai sekarang, per candle {timeframe}. Equity masa lalu diperkirakan dari history deal dan harga candle; titik terakhir adalah equity saat ini.",
      { from: timeText(points[0].time), timeframe },
    ),
    equityChart(data),
    legend(["stroke gain", ct("Equity (perkiraan)")], ["dash plain", ct("Saldo")], ["deep loss", ct("Floating rugi")]),
  );
}

function equityChart({ equity: { points, stats }, now, currency }: RiskReportData): Html {
  // A stored point at or after the live moment gives way to it, so the curve ends at `now` and
  // holds at least that one point. The stored points must come oldest first, as `curve[0]` starts
  // the time axis.
  const curve: CurvePoint[] = [...points.filter(({ time }) => time < now.time), now];
  // The lowest equity within a candle can lie under both lines, so it is passed along to keep its
  // mark on the chart. With 900 to 1000 the axis starts at 900 - 100 * 0.15 = 885; with 400 to
  // 1000 it starts at 0.
  const [low, high] = extent(
    curve.flatMap(({ balance, equity }) => [balance, equity]),
    stats.min_equity ?? now.equity,
  );
  // Drawn from 0 up, an account that stayed far above it would be a flat line over an empty chart.
  const scale = valueScale([low, high], low > high / 2 ? low - (high - low) * ROOM_BELOW : 0);
  const x = linear(curve[0].time, now.time);
  const trace = (value: (point: CurvePoint) => number) =>
    curve.map((point) => ({ x: x(point.time), y: scale.y(value(point)) }));
  const [balances, equities] = [trace((point) => point.balance), trace((point) => point.equity)];
  // Shades floating loss alone: at balance 1000 and equity 950 the area reaches down to 950, while
  // at equity 1040 it stays on 1000 and has no height.
  const underWater = trace((point) => Math.min(point.balance, point.equity));
  const dateLength = now.time - curve[0].time > MOST_DAYS_BY_DAY * DAY ? 7 : 10;
  const last = curve.length - 1;
  // Of several candles with the same low the first is marked. Without a match there is no mark.
  const lowest = points.find(({ equity_low }) => equity_low === stats.min_equity);
  return lineChart({
    label: ct("Equity dan saldo dari waktu ke waktu"),
    hint: ct("Geser untuk membaca equity dan saldo"),
    scale,
    labels: curve.map(({ time }) => ({ x: x(time), text: shortDate(dayKey(time).slice(0, dateLength)) })),
    shapes: [area(balances, underWater, "deep loss"), line(balances, "dash plain"), line(equities, "gain")],
    marks: [
      lowest &&
        lowestMark({ x: x(lowest.time), y: scale.y(lowest.equity_low) }, `≈ ${fmt(lowest.equity_low)} ${currency}`),
      dot(equities[last], "gain"),
      endLabels(
        { point: balances[last], name: ct("Saldo"), value: `${fmt(now.balance)} ${currency}` },
        { point: equities[last], name: ct("Equity sekarang"), value: `${fmt(now.equity)} ${currency}` },
      ),
    ],
    readings: curve.map((point, i) => ({ ...equities[i], tip: tipOf(point) })),
  });
}

function lowestMark(point: Point, amount: string): Html[] {
  // Both words can apply together: x 80 and y 90 give "under before floor".
  const look = `under${point.x > 70 ? " before" : ""}${point.y > 85 ? " floor" : ""}`;
  return [dot(point, "hollow loss"), callout(point, look, ct("Terendah"), amount)];
}

function tipOf({ time, balance, equity, floating, equity_low: low }: CurvePoint): Tip {
  // Compared with undefined and not by truth, so that a candle whose low is 0 still reads as a
  // candle.
  const isNow = low === undefined;
  return [
    timeText(time) + (isNow ? ct(" (sekarang)") : ""),
    [`equity${isNow ? "" : ct(" (perkiraan)")}`, fmt(equity), "gain"],
    [ct("saldo"), fmt(balance), "plain"],
    ["floating", signed(floating)],
    [ct("terendah di candle ini"), isNow ? NONE : fmt(low)],
  ];
}
