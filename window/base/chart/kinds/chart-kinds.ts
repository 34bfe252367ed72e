/*
 * Keeps the table of chart kinds that a user can pick, and answers questions about their ids. One
 * list of price-built ids yields both a type and a runtime set, so the compiler and
 * `isPriceChartKind` agree. The table's texts are looked up at each read, and `chartKindLabel`
 * reads them through the table, so it follows a change of language.
 */
import { type Phrase, tText } from "../../../../shared/i18n/t.ts";

/**
 * `as const` keeps the literal ids, without which the type below would be plain `string`. An id
 * added here also makes the `RULES` record in price-chart.ts demand a rule for it.
 */
const PRICE_KIND_IDS = ["renko", "linebreak", "kagi", "pnf", "range"] as const;

export type PriceChartKindId = (typeof PRICE_KIND_IDS)[number];

/**
 * A new id needs an entry in `CHART_KINDS` too. The compiler does not ask for it, and
 * `isChartKind` goes by the table.
 */
export type ChartKindId =
  | ("bars" | "candles" | "hollow" | "volume")
  | ("line" | "markers" | "step")
  | ("area" | "hlc" | "baseline")
  | ("columns" | "highlow")
  | ("heikin" | PriceChartKindId);

interface ChartKind {
  id: ChartKindId;
  label: string;
  group: string;
  about?: string;
}

/** Names that are the same in every language. */
type Name = Phrase | "Area" | "Heikin Ashi" | "Renko" | "Line break" | "Kagi" | "Point & figure" | "Range";

// Translated when read: this table may be made before the window knows its language.
const grouped = (group: Name, kinds: { id: ChartKindId; label: Name; about?: Phrase }[]): ChartKind[] =>
  kinds.map(({ id, label, about }) => ({
    id,
    // A getter, so copying a kind with a spread would fix its text in the language of that moment.
    get label() {
      return tText(label);
    },
    get group() {
      return tText(group);
    },
    // Kinds without an explanation give undefined here, and nothing is looked up.
    get about() {
      return about && tText(about);
    },
  }));

/** In the order in which they are offered. */
export const CHART_KINDS: readonly ChartKind[] = [
  ...grouped("Bar dan candle", [
    { id: "bars", label: "Bar" },
    { id: "candles", label: "Candle" },
    {
      id: "hollow",
      label: "Candle berongga",
      about: "Berongga bila tutup di atas buka; warna menurut penutupan sebelumnya",
    },
    { id: "volume", label: "Candle volume", about: "Lebar badan mengikuti tick volume" },
  ]),
  ...grouped("Garis", [
    { id: "line", label: "Garis" },
    { id: "markers", label: "Garis dengan titik" },
    { id: "step", label: "Garis tangga" },
  ]),
  ...grouped("Area", [
    { id: "area", label: "Area" },
    { id: "hlc", label: "Area HLC", about: "Tertinggi, terendah, dan penutupan" },
    { id: "baseline", label: "Garis dasar", about: "Di atas dan di bawah satu garis yang bisa digeser" },
  ]),
  ...grouped("Kolom", [
    { id: "columns", label: "Kolom" },
    { id: "highlow", label: "Tertinggi-terendah" },
  ]),
  ...grouped("Turunan harga", [
    { id: "heikin", label: "Heikin Ashi", about: "Candle hasil hitungan; garis harga tetap harga asli" },
    {
      id: "renko",
      label: "Renko",
      about: "Satu bata tiap harga bergerak sejauh ukuran kotak; waktu tidak seragam",
    },
    { id: "linebreak", label: "Line break", about: "Garis baru saat penutupan menembus garis sebelumnya" },
    { id: "kagi", label: "Kagi", about: "Garis berbelok saat harga berbalik sejauh ukuran kotak" },
    { id: "pnf", label: "Point & figure", about: "Kolom X dan O; berbalik setelah tiga kotak" },
    { id: "range", label: "Range", about: "Tiap bar setinggi ukuran kotak" },
  ]),
];

/** Built from the price's movement alone, whatever time it took. Only these have options. */
const PRICE_CHART_KINDS: ReadonlySet<string> = new Set(PRICE_KIND_IDS);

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
 * Takes any value: undefined or a number equals no id and gives false.
 */
export const isChartKind = (id: unknown): id is ChartKindId => CHART_KINDS.some((kind) => kind.id === id);

export const isPriceChartKind = (kind: string): kind is PriceChartKindId => PRICE_CHART_KINDS.has(kind);

/**
 * An id that no kind has comes back as it is, so "other" is labelled "other".
 */
export const chartKindLabel = (id: string): string => CHART_KINDS.find((kind) => kind.id === id)?.label ?? id;
