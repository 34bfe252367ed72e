/*
 * Lists the ways a chart can draw its prices, with the labels, groups and hints to offer them by,
 * and answers questions about an id. The list is the one source for checking an id and for finding
 * its label, while two sets mark the kinds that are treated differently. Labels are translated
 * once, when the module loads.
 */
import { t } from "../../../shared/i18n/t.ts";

/**
 * The one place where these ids are written: the type and the set below both come from it. Without
 * "as const" the type would widen to any string.
 */
const PRICE_KIND_IDS = ["renko", "linebreak", "kagi", "pnf", "range"] as const;

export type PriceChartKindId = (typeof PRICE_KIND_IDS)[number];

/**
 * A new id needs an entry in CHART_KINDS too: until then isChartKind refuses it and its label is
 * the bare id.
 */
export type ChartKindId =
  | ("bars" | "candles" | "hollow" | "volume")
  | ("line" | "markers" | "step")
  | ("area" | "hlc" | "baseline")
  | ("columns" | "highlow")
  | ("heikin" | PriceChartKindId);

export interface ChartKind {
  id: ChartKindId;
  label: string;
  group: string;
  about?: string;
}

/**
 * Writes the group's name into each entry, so that the finished list is flat and can be searched
 * by id in one pass.
 */
const grouped = (group: string, kinds: Omit<ChartKind, "group">[]): ChartKind[] =>
  kinds.map((kind) => ({ ...kind, group }));

/** In the order in which they are offered. */
export const CHART_KINDS: readonly ChartKind[] = [
  ...grouped(t("Bar dan candle"), [
    { id: "bars", label: t("Bar") },
    { id: "candles", label: t("Candle") },
    {
      id: "hollow",
      label: t("Candle berongga"),
      about: t("Berongga bila tutup di atas buka; warna menurut penutupan sebelumnya"),
    },
    { id: "volume", label: t("Candle volume"), about: t("Lebar badan mengikuti tick volume") },
  ]),
  ...grouped(t("Garis"), [
    { id: "line", label: t("Garis") },
    { id: "markers", label: t("Garis dengan titik") },
    { id: "step", label: t("Garis tangga") },
  ]),
  ...grouped("Area", [
    { id: "area", label: "Area" },
    { id: "hlc", label: t("Area HLC"), about: t("Tertinggi, terendah, dan penutupan") },
    { id: "baseline", label: t("Garis dasar"), about: t("Di atas dan di bawah satu garis yang bisa digeser") },
  ]),
  ...grouped(t("Kolom"), [
    { id: "columns", label: t("Kolom") },
    { id: "highlow", label: t("Tertinggi-terendah") },
  ]),
  ...grouped(t("Turunan harga"), [
    { id: "heikin", label: "Heikin Ashi", about: t("Candle hasil hitungan; garis harga tetap harga asli") },
    {
      id: "renko",
      label: "Renko",
      about: t("Satu bata tiap harga bergerak sejauh ukuran kotak; waktu tidak seragam"),
    },
    { id: "linebreak", label: "Line break", about: t("Garis baru saat penutupan menembus garis sebelumnya") },
    { id: "kagi", label: "Kagi", about: t("Garis berbelok saat harga berbalik sejauh ukuran kotak") },
    { id: "pnf", label: "Point & figure", about: t("Kolom X dan O; berbalik setelah tiga kotak") },
    { id: "range", label: "Range", about: t("Tiap bar setinggi ukuran kotak") },
  ]),
];

/** Built from the price's movement alone, whatever time it took. Only these have options. */
export const PRICE_CHART_KINDS: ReadonlySet<string> = new Set(PRICE_KIND_IDS);

/** They show closes only, so that the price scale is fitted to those. */
export const LINE_LIKE_KINDS: ReadonlySet<ChartKindId> = new Set([
  "line",
  "markers",
  "step",
  "area",
  "baseline",
  "columns",
]);

/**
 * Takes any value, so that one of unknown origin can be checked before it is used as a kind.
 */
export const isChartKind = (id: unknown): id is ChartKindId => CHART_KINDS.some((kind) => kind.id === id);

export const isPriceChartKind = (kind: string): kind is PriceChartKindId => PRICE_CHART_KINDS.has(kind);

/**
 * An id that isn't in the list comes back as its own label, so there is always something to show.
 */
export const chartKindLabel = (id: string): string => CHART_KINDS.find((kind) => kind.id === id)?.label ?? id;
