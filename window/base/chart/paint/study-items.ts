/*
 * Turns a study's view into the flat list of items that the painters take. `studyPlotItems`
 * gathers them from the areas, the fills, the plots and the signs, and their order in the list is
 * the order of painting. Tones become "@" references on the way, which are looked up in a theme
 * only later. Signs and spans are cut down to the visible bars, while a plot's values are passed
 * on whole, with the range of bars to paint.
 */
import type { ProfileRow, StudyDraw, StudyTone } from "../../../../core/studies/records.ts";
import type { StudyView, StudyViewPlot } from "../study-view.ts";
import type { BarColors, BarRange, PlotItem, VolumeRow } from "./plot-item.ts";
import { toneRef } from "./theme.ts";

/** Solid, dashed, dotted. */
const STUDY_DASHES: readonly (readonly number[])[] = [[], [6, 4], [1, 4]];

/**
 * An index outside the table gives a solid line, just as a missing one does.
 */
const dashOf = (dash = 0): readonly number[] => STUDY_DASHES[dash] ?? [];

/**
 * The tone at index 0 belongs to bar `shift`. With a shift of 26, bar 30 takes `tones[4]`, while
 * bar 10 looks up index -16, finds nothing and gets null, as does a bar past the end of the list.
 */
const colorsOf =
  (tones: readonly (StudyTone | null)[], shift = 0): BarColors =>
  (i) => {
    const tone = tones[i - shift] ?? null;
    return tone === null ? null : toneRef(tone);
  };

const rowsOf = (rows: readonly ProfileRow[]): VolumeRow[] =>
  rows.map(({ lo, hi, vol, tone }) => ({ lo, hi, vol, color: toneRef(tone) }));

/**
 * Rounded because it is subtracted from a bar's index to find its tone: a fraction would match no
 * entry of the list. A plot without a shift gets 0.
 */
const shiftOf = (draw: StudyDraw | undefined, key: string): number => Math.round(draw?.shift?.[key] ?? 0);

/** Of a study's signs and spans, only those that reach into the visible bars are handed on. */
const standsIn =
  ({ first, last }: BarRange) =>
  ({ i }: { i: number }) =>
    i >= first && i <= last;

/**
 * The ends may come in either order, hence the least and the most of the two. A null `i2` leaves
 * the span open to the right, so only its start is checked. With bars 100 to 200 in view, a span
 * from 250 back to 150 stays, as does an open one from 40, but one from 40 to 90 goes.
 */
const reachesInto =
  ({ first, last }: BarRange) =>
  ({ i1, i2 }: { i1: number; i2: number | null }) =>
    Math.min(i1, i2 ?? i1) <= last && (i2 === null || Math.max(i1, i2) >= first);

/** What there is to paint of a study on the bars `first` to `last`, from the back to the front. */
export function studyPlotItems(view: StudyView, first: number, last: number): PlotItem[] {
  if (view.hidden || view.error) return [];
  const range = { first, last };
  const plots = view.plots.filter((plot) => plot.show).map((plot) => plotItem(view, plot, range));
  // Lists can come out empty once cut to the visible bars, and those items are dropped here. Items
  // without a list, such as lines and backgrounds, pass.
  return [...areas(view, range), ...fills(view, range), ...plots, ...signs(view, range)].filter(
    (item) => !("items" in item) || item.items.length > 0,
  );
}

function* areas({ draw = {}, extra }: StudyView, range: BarRange): Generator<PlotItem> {
  const seen = reachesInto(range);
  if (extra?.bg) yield { type: "bg", ...range, values: colorsOf(extra.bg) };
  // Not an alternative to the background above: a study that has both yields two items, and this
  // one is painted later.
  if (draw.bg) yield { type: "bg", ...range, values: colorsOf(draw.bg) };
  if (draw.profile) yield { type: "profile", ...range, rows: rowsOf(draw.profile.rows), width: draw.profile.width };
  if (draw.profiles) {
    const items = draw.profiles.filter(seen).map((profile) => ({ ...profile, rows: rowsOf(profile.rows) }));
    yield { type: "vprofiles", ...range, items };
  }
  if (extra?.boxes) {
    const items = extra.boxes.filter(seen).map((box) => ({ ...box, color: toneRef(box.color) }));
    yield { type: "boxes", ...range, items };
  }
  if (draw.boxes) {
    const items = draw.boxes.filter(seen).map(({ i1, i2, top, bottom, tone, text, faded }) => ({
      i1,
      i2,
      v1: top,
      v2: bottom,
      color: toneRef(tone),
      text,
      faded,
    }));
    yield { type: "boxes", ...range, items };
  }
}

function* fills({ draw, fill, plots }: StudyView, { first, last }: BarRange): Generator<PlotItem> {
  for (const cloud of draw?.clouds ?? []) {
    const [a, b] = [cloud.a, cloud.b].map((key) => plots.find((plot) => plot.key === key));
    // Both plots must exist, but one of them being shown is enough: the hidden one still gives the
    // cloud its other edge.
    if (!a || !b || !(a.show || b.show)) continue;
    // A shifted plot runs on past the last visible bar, so the cloud follows the larger of the two
    // shifts. Shifts of 26 and 9 with a `last` of 200 give 226; a negative shift adds nothing.
    const ahead = Math.max(0, shiftOf(draw, a.key), shiftOf(draw, b.key));
    const [up, down] = [cloud.up, cloud.down].map(toneRef);
    yield { type: "cloud", first, last: last + ahead, a: a.values, b: b.values, up, down };
  }
  if (fill && plots.some((plot) => plot.show))
    yield { type: "band", first, last, upper: fill.upper, lower: fill.lower, color: toneRef(fill.color) };
}

function plotItem({ draw, tone }: StudyView, plot: StudyViewPlot, range: BarRange): PlotItem {
  const { key, values } = plot;
  const color = toneRef(plot.color);
  // Histograms and dots return before the shift is read, so their range stays that of the visible
  // bars. `plain` is set only for an unsigned histogram.
  if (plot.kind === "hist")
    return { type: "hist", ...range, values, up: "@up", down: "@down", tone, plain: plot.signed ? undefined : color };
  if (plot.kind === "dots") return { type: "dots", ...range, values, color };
  const shift = shiftOf(draw, key);
  const tones = draw?.lineTones?.[key];
  return {
    type: "line",
    first: range.first,
    last: range.last + Math.max(0, shift),
    values,
    color,
    width: plot.width,
    dash: dashOf(plot.dash),
    colors: tones && colorsOf(tones, shift),
  };
}

function* signs({ draw = {}, extra }: StudyView, range: BarRange): Generator<PlotItem> {
  if (draw.hlines) {
    const items = draw.hlines
      .filter(reachesInto(range))
      .map(({ v, i1, i2, tone, text, dash }) => ({ v, i1, i2, color: toneRef(tone), text, dash: dashOf(dash) }));
    yield { type: "hlines", ...range, items };
  }
  if (draw.marks) {
    const items = draw.marks
      .filter(standsIn(range))
      .map(({ i, v, dir, tone, text }) => ({ i, v, dir, color: toneRef(tone), text }));
    yield { type: "marks", ...range, items };
  }
  if (extra?.labels) {
    const items = extra.labels.filter(standsIn(range)).map((label) => ({ ...label, color: toneRef(label.color) }));
    yield { type: "labels", ...range, items };
  }
}
