/*
 * Draws equity and balance as an SVG chart, with the deepest drawdown beneath and a table on
 * demand. The answer is joined with a newer state of the account, if one is given: the later of
 * the two ends the curve, the least equity since the answer is remembered, and the drawdown is
 * worked out again from it. `EquityPlot` and `LatestPoints` get that same joined curve, which
 * holds at least one point. A point is known by its index throughout the plot, for pointer, keys
 * and read-out alike.
 */
import { useMemo, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { timeframeSeconds } from "../../shared/timeframes.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { formatAmount, formatTime, formatWithUnit, serverTimeText } from "../base/format.ts";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { deepestBy, latestOf } from "./deepest.ts";
import { EQUITY_CHART_HEIGHT, equityLayout, PLOT_BOTTOM, PLOT_TOP } from "./equity-layout.ts";
import { GridLine, Readout } from "./plot-parts.tsx";
import { TableLink } from "./table-link.tsx";
import { percentText } from "./texts.ts";
import { useChosenMark, usePlotWidth } from "./use-plot.ts";
import "./equity-chart.css";

export type EquityAnswer = ToolAnswer<"get_equity_curve">;

const TABLE_ROWS = 15;
/**
 * Only used to reckon whether the read-out fits beside its point; it does not set the width.
 */
const READOUT_WIDTH = 180;
/** A value of the scale that is nearer than this to the latest equity would run into it. */
const LABEL_HEIGHT = 14;

/** What the account holds at one moment. */
export type Held = Pick<EquityAnswer["now"], "time" | "balance" | "equity" | "floating">;

/**
 * The hooks come before the early return for an empty curve, so that each render calls the same
 * ones.
 */
export function EquityChart({ answer, now: held }: { answer: EquityAnswer; now?: Held }) {
  const [tableShown, showTable] = useState(false);
  // A state from the same moment as the answer, or from before it, is passed over for the answer's
  // own.
  const now = latestOf(answer.now, held);
  const { currency } = answer;
  // Say the answer has equity 950, a drawdown of 50 (5%) and a deepest one of 60, and equity has
  // since been down to 900. The drawdown is then 50 + 950 - 900 = 100, which is deeper, and its
  // share 100 - 95 × 900 / 950 = 10%.
  const stats = deepestBy(answer, useLowest(answer, now));
  // The curve ends with what the account holds now: the last candle may be days old, and its equity is an estimate. Of one
  // that was still open, the answer tells no more than that.
  const curve = useMemo(() => [...answer.curve.filter(({ time }) => time < answer.now.time), now], [answer, now]);
  // No symbols give an empty text, which makes `leftOut` falsy, so the warning is left out in both
  // places that use it.
  const symbols = answer.unvalued_symbols.join(", ");
  const leftOut = symbols && (
    <p className="warn">{t("Simbol tanpa data harga, tidak ikut dihitung di kurva equity: {symbols}.", { symbols })}</p>
  );
  // Looks at the answer's curve, since the joined one always has its last point. If symbols were
  // left out, their warning explains the empty chart better than a missing past would.
  if (answer.curve.length === 0) return leftOut || <EmptyLine>{t("Belum ada riwayat untuk digambar.")}</EmptyLine>;
  return (
    <div className="equity-chart">
      <div className="equity-legend">
        <span className="equity-key">Equity</span>
        <span className="equity-key equity-key-balance">Balance</span>
        <TableLink shown={tableShown} onChange={showTable} />
      </div>
      <EquityPlot curve={curve} currency={currency} />
      {leftOut}
      <p className="figures-note">
        {t("Drawdown terdalam")} <b>{formatWithUnit(stats.max_drawdown, currency)}</b>
        {stats.max_drawdown_pct !== null && ` (${percentText(stats.max_drawdown_pct)})`}
        {stats.min_equity !== null && t(", equity terendah {v}", { v: formatAmount(stats.min_equity) })}
        {t(". Kurva disusun ulang dari riwayat deal dan candle, jadi angkanya perkiraan.")}
        {t(
          " Harga terburuk tiap simbol dihitung seolah terjadi bersamaan, jadi drawdown bisa tampak lebih dalam dari yang terjadi. Rugi sementara yang berlangsung hingga {n} jam, juga karena spread melebar, bisa terlewat, kecuali sempat terekam.",
          {
            n: timeframeSeconds(answer.timeframe) / 3600,
          },
        )}
      </p>
      {tableShown && <LatestPoints curve={curve} />}
    </div>
  );
}

/** The least that the account was worth since the answer: the next one may be minutes away. */
function useLowest(answer: EquityAnswer, now: Held): number {
  // A ref, not state: it is changed while rendering and needs no further render, as a new `now`
  // has already caused this one. The answer is kept beside the figure to tell when it belongs to
  // an earlier one.
  const lowest = useRef({ answer, equity: answer.now.equity });
  // A new answer starts again from its own equity, as its stats cover what came before.
  if (lowest.current.answer !== answer) lowest.current = { answer, equity: answer.now.equity };
  // Once the balance has changed, money may have been paid out, which is no loss. The next answer is on its way then.
  const isTrading = now.balance === answer.now.balance;
  // From 1000, readings of 980 and then 990 leave 980. With a changed balance the figure stays
  // where it was instead of following the equity down.
  if (isTrading && now.equity < lowest.current.equity) lowest.current.equity = now.equity;
  return lowest.current.equity;
}

function EquityPlot({ curve, currency }: { curve: readonly Held[]; currency: string }) {
  const { box, width } = usePlotWidth(800, 320);
  // `x` takes the index of a point and `y` an amount. The layout depends on curve and width only,
  // so moving over the plot does not work it out again.
  const { plotWidth, x, y, ...drawn } = useMemo(() => equityLayout(curve, width), [curve, width]);
  const last = curve.length - 1;
  const latest = curve[last];
  // Turns a distance along the plot into the nearest index: with 71 points over 700 pixels, 356
  // gives 35.6 and so point 36. A lone point has `last` at 0, and each place gives index 0.
  const { chosen, keys, pointer } = useChosenMark(curve.length, (at) => Math.round((at / plotWidth) * last));
  // Index 0 is a point like the others, so the test is for undefined.
  const read = chosen === undefined ? undefined : { ...curve[chosen], x: x(chosen) };
  // The `img` role hides the texts within the SVG from screen readers, so the latest figures and
  // the use of the arrow keys are told here.
  const spoken = t(
    "Grafik equity dan balance, {n} titik. Terakhir equity {equity}, balance {balance} {currency}. Gunakan panah kiri dan kanan untuk membaca tiap titik.",
    { n: curve.length, equity: formatAmount(latest.equity), balance: formatAmount(latest.balance), currency },
  );
  // The transparent rectangle comes last because SVG paints in order: on top, it gets the pointer
  // wherever the lines are. A scale label too near the latest equity is blanked, but its line
  // stays. With a plot 700 wide, a point at 600 would put the read-out at 612, past 700 - 180 =
  // 520, so it goes to 420 instead.
  return (
    <div ref={box} className="plot">
      <svg width={width} height={EQUITY_CHART_HEIGHT} role="img" aria-label={spoken} {...keys}>
        {drawn.grid.map((line) => (
          <GridLine
            key={line.y}
            y={line.y}
            width={plotWidth}
            label={Math.abs(line.y - y(latest.equity)) < LABEL_HEIGHT ? "" : line.label}
          />
        ))}
        <path className="equity-area" d={drawn.area} />
        <path className="equity-line equity-line-balance" d={drawn.balance} />
        <path className="equity-line" d={drawn.equity} />
        <circle className="equity-dot" cx={x(last)} cy={y(latest.equity)} r={4} />
        <text className="plot-figure" x={plotWidth + 8} y={y(latest.equity)} dominantBaseline="central">
          {formatAmount(latest.equity)}
        </text>
        {drawn.dates.map((date) => (
          <text key={date.x} x={date.x} y={EQUITY_CHART_HEIGHT - 6} textAnchor={date.anchor}>
            {date.label}
          </text>
        ))}
        {read && (
          <g className="no-print">
            <line className="plot-cross" x1={read.x} x2={read.x} y1={PLOT_TOP} y2={PLOT_BOTTOM} />
            <circle className="equity-dot equity-dot-balance" cx={read.x} cy={y(read.balance)} r={4} />
            <circle className="equity-dot" cx={read.x} cy={y(read.equity)} r={4} />
          </g>
        )}
        <rect width={plotWidth} height={PLOT_BOTTOM} fill="transparent" {...pointer} />
      </svg>
      <Readout
        of={
          read && {
            title: serverTimeText(read.time),
            values: {
              Equity: formatAmount(read.equity),
              Balance: formatAmount(read.balance),
              Floating: formatAmount(read.floating),
            },
            // Near the right edge it changes sides, so as not to cover the point that it tells of.
            place: {
              top: 8,
              left: read.x + 12 > plotWidth - READOUT_WIDTH ? Math.max(0, read.x - READOUT_WIDTH) : read.x + 12,
            },
          }
        }
      />
    </div>
  );
}

/**
 * `slice` copies before `reverse` turns the order round, so the curve that the plot shares is left
 * as it is. The newest point comes first, and a shorter curve is shown whole. The time can be the
 * key because points at or after the answer's own moment gave way to the single last one.
 */
function LatestPoints({ curve }: { curve: readonly Held[] }) {
  return (
    <table className="figures-values copyable">
      <thead>
        <tr>
          <th>{t("Waktu server")}</th>
          <th className="num">Equity</th>
          <th className="num">Balance</th>
          <th className="num">Floating</th>
        </tr>
      </thead>
      <tbody>
        {curve
          .slice(-TABLE_ROWS)
          .reverse()
          .map(({ time, equity, balance, floating }) => (
            <tr key={time}>
              <td>{formatTime(time)}</td>
              <td className="num">{formatAmount(equity)}</td>
              <td className="num">{formatAmount(balance)}</td>
              <td className="num">{formatAmount(floating)}</td>
            </tr>
          ))}
      </tbody>
    </table>
  );
}
