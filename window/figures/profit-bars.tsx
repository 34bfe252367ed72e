/*
 * Draws one bar per period and lets a reader go through them by pointer or arrow keys. The
 * measured width goes into barsLayout, whose slot width then turns a pointer position back into a
 * bar. The chosen index drives both the fading of the other bars and the readout. Rows and bars
 * share their index, so neither may be sorted or filtered alone.
 */
import { useId } from "react";
import { t } from "../../shared/i18n/t.ts";
import { formatSigned } from "../base/format.ts";
import { BARS_HEIGHT, barsLayout } from "./bars-layout.ts";
import { GridLine, Readout } from "./plot-parts.tsx";
import { useChosenMark, usePlotWidth } from "./use-plot.ts";

const READOUT_WIDTH = 160;

export function ProfitBars({
  rows,
  currency,
}: {
  /**
   * Labels serve as React keys for the bars, so no two rows may have the same one.
   */
  rows: readonly { label: string; value: number }[];
  currency: string;
}) {
  const hint = useId();
  const { box, width } = usePlotWidth(700, 300);
  const values = rows.map(({ value }) => value);
  const { plotWidth, slot, barWidth, grid, bars } = barsLayout(values, width);
  // With a slot of 20, a pointer at 45 gives bar 2. At the far right edge the division gives one
  // bar too many, which the hook brings back to the last.
  const { chosen, keys, pointer } = useChosenMark(rows.length, (x) => Math.floor(x / slot));
  const spoken = t("Profit per periode, {n} batang", { n: rows.length });

  /** Beside the bar; on its left where the right has no room. */
  function readoutLeft(index: number): number {
    const right = (index + 1) * slot;
    // With a plot of 600 and slots of 50, bar 7 ends at 400 and the readout fits there. Bar 8 ends
    // at 450, past 440, so with its middle at 425 and a width of 30 the readout starts at 425 - 30
    // - 160 = 235. In a narrow plot it stops at 0.
    return right > plotWidth - READOUT_WIDTH ? Math.max(0, bars[index].middle - barWidth - READOUT_WIDTH) : right;
  }

  // The transparent rectangle is drawn last so that it lies over the bars and catches the pointer
  // between them too. It starts at the plot's left edge, from which the hook measures.
  return (
    <div ref={box} className="plot">
      <svg width={width} height={BARS_HEIGHT} role="img" aria-label={spoken} aria-describedby={hint} {...keys}>
        {grid.map((line) => (
          <GridLine key={line.y} width={plotWidth} {...line} />
        ))}
        {bars.map(({ middle, top, height, named, extreme, figureMiddle }, i) => {
          const { label, value } = rows[i];
          return (
            <g key={label} className={value < 0 ? "loss" : value > 0 ? "gain" : "muted"}>
              <rect
                x={middle - barWidth / 2}
                y={top}
                width={barWidth}
                height={height}
                rx={3}
                fill="currentColor"
                opacity={(chosen ?? i) === i ? 1 : 0.5}
              />
              {extreme && (
                <text
                  className="plot-figure"
                  x={figureMiddle}
                  y={value < 0 ? top + height + 13 : top - 5}
                  textAnchor="middle"
                >
                  {formatSigned(value)}
                </text>
              )}
              {named && (
                <text x={middle} y={BARS_HEIGHT - 8} textAnchor="middle">
                  {label}
                </text>
              )}
            </g>
          );
        })}
        <rect width={plotWidth} height={BARS_HEIGHT} fill="transparent" {...pointer} />
      </svg>
      <p id={hint} hidden>
        {t("Gunakan panah kiri dan kanan untuk membaca tiap batang.")}
      </p>
      <Readout
        of={
          chosen === undefined
            ? undefined
            : {
                title: rows[chosen].label,
                values: { Profit: `${formatSigned(rows[chosen].value)} ${currency}` },
                place: { top: 4, left: readoutLeft(chosen) },
              }
        }
      />
    </div>
  );
}
