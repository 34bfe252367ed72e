/*
 * Draws a price ladder: a row for each band that holds lots, with lines for the current price, the
 * breakeven and the stop-out over them. `ladderChart` makes one vertical scale from the band edges
 * and hands it to `levels`, so rows and lines agree on where a price stands. Hit areas and tips
 * are both mapped from `bands` in the same order, which is how a reading finds its row.
 */
import { ct } from "../text/ct.ts";
import type { Ladder, LadderBin } from "./ladder.ts";
import { fmt, lots, signed, tone } from "./page/format.ts";
import { type Content, type Html, html } from "./page/html.ts";
import { callout, chart, decoration, gridLine, hit, orShort, type Tip, xLabels } from "./page/marks.ts";
import { linear, percent, type Scale, spread, ticks } from "./page/scale.ts";
import type { GridReportData } from "./records.ts";

/** In pixels. */
const LABEL_HEIGHT = 34;

export const bandLabel = ({ from, to }: LadderBin, { bandDigits }: Ladder): string =>
  `${fmt(from, bandDigits)} – ${fmt(to, bandDigits)}`;

export function ladderChart(ladder: Ladder, { analysis, currency, digits }: GridReportData): Html {
  const { edges, bands, bandDigits } = ladder;
  const rows = edges.length - 1;
  // Shares out 540 px, within 14 to 26 px a row: 30 rows get 18 px each, while 18 rows would get
  // 30 and stop at 26.
  const rowHeight = Math.max(14, Math.min(26, Math.round(540 / rows)));
  const y = linear(edges[rows], edges[0]);
  // Needs at least one band, since the maximum of nothing is -Infinity.
  const lotTicks = ticks(0, Math.max(...bands.map(({ open, pend }) => open + pend)), 4);
  const most = lotTicks[lotTicks.length - 1];
  const x = linear(0, most);
  const lotText = (tick: number) => (most < 10 ? lots(tick) : fmt(tick, 0)) + (tick === most ? " lot" : "");
  // Edge labels want 16 px: at 14 px a row only every second edge is named, from 16 px on each one
  // is.
  const every = Math.ceil(16 / rowHeight);

  const band = (bin: LadderBin, i: number) => {
    const { open, pend, floating, from, to } = bin;
    const told = { label: bandLabel(bin, ladder), open: lots(open), pend: lots(pend) };
    // Pending lots begin where the open ones end; the widths add up because the scale starts at 0.
    const bars = [
      open > 0 && html`<i class="bar ${tone(floating)}" style="width:${x(open)}%"></i>`,
      pend > 0 && html`<i class="bar hollow" style="left:${x(open)}%;width:${x(pend)}%"></i>`,
    ];
    const place = `top:${y(to)}%;height:${percent(y(from) - y(to))}%`;
    return hit("band", i, ct("{label}: {open} lot terbuka, {pend} lot pending", told), bars, place);
  };
  // `levels` gets its label height as a share of the plot: 34 px of 20 rows at 26 px is about
  // 6.5%.
  const marks = [
    decoration(
      lotTicks.map((tick) => html`<i class="upright" style="left:${x(tick)}%"></i>`),
      xLabels(lotTicks.map((tick) => ({ x: x(tick), text: lotText(tick) }))),
      edges.map((price, i) => i % every === 0 && gridLine(y(price), fmt(price, bandDigits), "bare")),
    ),
    bands.map(band),
    levels(ladder, y, (LABEL_HEIGHT / (rows * rowHeight)) * 100, digits),
  ];
  return chart(
    "ladder",
    ct("Lot per level harga {symbol}", { symbol: analysis.symbol }),
    html`<div class="rungs" style="height:${rows * rowHeight}px">${marks}</div>`,
    bands.map((bin) => tipOf(bin, bandLabel(bin, ladder), currency)),
  );
}

/** Labels that would cover each other step aside, and a leader ties each to its line. */
function levels({ now, breakeven, stopOut, stopOutDrawn }: Ladder, y: Scale, gap: number, digits: number): Html[] {
  const lines: { price: number; name: Content; look: string; about: string }[] = [
    { price: now, name: orShort(ct("Harga sekarang"), ct("Harga")), look: "", about: "" },
  ];
  if (breakeven)
    lines.push({ price: breakeven, name: orShort(ct("Titik impas"), ct("Impas")), look: "dashed", about: "" });
  if (stopOut && stopOutDrawn) lines.push({ price: stopOut, name: "Stop-out", look: "dotted", about: "≈ " });
  // Must come before `spread`: the highest price stands at the top, and `places[i]` is read back
  // as the place of `lines[i]`.
  lines.sort((a, b) => b.price - a.price);
  const places = spread(
    lines.map(({ price }) => y(price)),
    gap,
    100 - gap / 3,
  );
  // The leader covers the way from line to label in either direction: a line at 40 with its label
  // at 46 gets one from 40, 6 high.
  return lines.flatMap(({ price, name, look, about }, i) => [
    html`<i class="level ${look}" style="top:${y(price)}%"></i>`,
    html`<i class="level leader" style="top:${Math.min(y(price), places[i])}%;height:${percent(Math.abs(places[i] - y(price)))}%"></i>`,
    callout({ x: 100, y: places[i] }, "end", name, about + fmt(price, digits)),
  ]);
}

function tipOf({ open, buy, sell, count, floating, pend, pendCount }: LadderBin, title: string, currency: string): Tip {
  const tip: Tip = [title];
  if (open > 0) {
    tip.push([ct("lot terbuka, {n} posisi", { n: count }), lots(open), tone(floating)]);
    tip.push(["floating", `${signed(floating)} ${currency}`]);
  }
  if (buy > 0 && sell > 0) tip.push([ct("BUY {buy} dan SELL {sell}", { buy: lots(buy), sell: lots(sell) }), ""]);
  if (pend > 0) tip.push([ct("lot pending, {n} order", { n: pendCount }), lots(pend)]);
  return tip;
}
