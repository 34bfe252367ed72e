import { z } from "zod";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { numberText, typedNumber } from "../base/numbers.ts";

interface NumberField {
  label: Phrase;
  /** Takes no fraction. */
  whole?: true;
  min: number;
  max?: number;
  /** Empty means no limit. */
  optional?: true;
  inUsd?: true;
}

/** In the order of the form, which has the trading hours before the news. */
const RISK_FIELDS = {
  max_lot_per_order: { label: "Lot per order", min: 0.01 },
  max_assistant_entries: { label: "Entry asisten maksimal", whole: true, min: 1 },
  confirm_ttl_seconds: { label: "Waktu konfirmasi (detik)", whole: true, min: 30 },
  max_daily_loss_usd: { label: "Rugi harian maks. (USD)", min: 0, optional: true, inUsd: true },
  max_risk_per_trade_usd: { label: "Risiko per order maks. (USD)", min: 0, optional: true, inUsd: true },
  max_spread_points: { label: "Spread maks. (point)", whole: true, min: 1, optional: true },
  max_deviation_points: { label: "Deviasi harga (point)", whole: true, min: 0 },
  news_block_minutes: { label: "Jeda sekitar berita besar (menit)", whole: true, min: 1, max: 720, optional: true },
  max_orders_per_hour: { label: "Order baru per jam maks.", whole: true, min: 1, optional: true },
} as const satisfies Partial<Record<keyof RiskLimits, NumberField>>;

type RiskField = keyof typeof RISK_FIELDS;
export const riskFields = Object.entries(RISK_FIELDS) as [RiskField, NumberField][];

/** What stands in the form's fields. */
export interface RiskForm {
  numbers: Record<RiskField, string>;
  /** The trading hours. */
  from: string;
  to: string;
  symbols: string[];
  foreign: boolean;
}

export function riskForm(limits: RiskLimits): RiskForm {
  const [from, to] = limits.trading_hours_wib?.split("-") ?? ["", ""];
  const numbers = riskFields.map(([field]) => [field, numberText(limits[field])]);
  return {
    numbers: Object.fromEntries(numbers),
    from,
    to,
    symbols: limits.allowed_symbols,
    foreign: limits.manage_foreign_positions,
  };
}

/** What was typed into the form. The other fields follow the saved limits, which may be changed elsewhere meanwhile. */
export type TypedLimits = Partial<Omit<RiskForm, "numbers">> & { numbers?: Partial<RiskForm["numbers"]> };

export const typedLimits: z.ZodType<TypedLimits> = z.object({
  numbers: z.partialRecord(z.enum(riskFields.map(([field]) => field)), z.string()).optional(),
  from: z.string().optional(),
  to: z.string().optional(),
  symbols: z.array(z.string()).optional(),
  foreign: z.boolean().optional(),
});

export const withTyped = <Form extends TypedLimits>(form: Form, typed: TypedLimits): Form => ({
  ...form,
  ...typed,
  numbers: { ...form.numbers, ...typed.numbers },
});

/** Where the order hours begin and end at it, they are the whole day. */
export const WHOLE_DAY = "00:00";

/** A number that the main process refuses for every limit. */
const REFUSED = -1;

/**
 * The limits as they are sent. For a field with an invalid text, a number is sent that the main process refuses, naming
 * the field: only an empty field may lift a limit. One trading hour without the other is refused too, and so are two that
 * are the same, which would be the whole day: only midnight reads like that.
 */
export function limitsOf({ numbers, from, to, symbols, foreign }: RiskForm): RiskLimits {
  const values = riskFields.map(([field, { whole, min, max = Number.POSITIVE_INFINITY, optional }]) => {
    const typed = typedNumber(numbers[field]);
    if (typed === undefined && optional) return [field, null];
    const possible =
      typed !== undefined && typed >= min && typed <= max && (whole ? Number.isInteger(typed) : typed > 0);
    return [field, possible ? typed : REFUSED];
  });
  const looksShort = from === to && from !== WHOLE_DAY;
  return {
    ...(Object.fromEntries(values) as Record<RiskField, number>),
    trading_hours_wib: from || to ? `${from}-${looksShort ? "" : to}` : null,
    allowed_symbols: symbols,
    manage_foreign_positions: foreign,
  };
}

/** Whether the main process will refuse them for what `limitsOf` couldn't make of the form. */
export const isRefused = (limits: RiskLimits): boolean =>
  riskFields.some(([field]) => limits[field] === REFUSED) ||
  limits.allowed_symbols.length === 0 ||
  /^-|-$/.test(limits.trading_hours_wib ?? "");

const LABELS: Record<string, Phrase | undefined> = {
  ...Object.fromEntries(riskFields.map(([field, { label }]) => [field, label])),
  allowed_symbols: "Simbol diizinkan",
  trading_hours_wib: "Jam order baru (WIB)",
};

/** Names the limits that `isMeant` picks as the form does. */
export function limitNames(isMeant: (limit: keyof RiskLimits) => boolean): string {
  const labels = { ...LABELS, manage_foreign_positions: "Kelola juga entry manual dan milik EA lain" as const };
  const named = Object.entries(labels) as [keyof RiskLimits, Phrase][];
  return named.flatMap(([limit, label]) => (isMeant(limit) ? [t(label)] : [])).join(", ");
}

/** Which limits the form would change, with the old and the new value of those that are a number. */
export function changesText(saved: RiskForm, form: RiskForm): string {
  const shown = (text: string) => text || t("Tanpa batas");
  const numbers = riskFields.flatMap(([field, { label }]) => {
    const [from, to] = [saved.numbers[field], form.numbers[field]];
    return from === to ? [] : [`${t(label)}: ${t("{from} menjadi {to}", { from: shown(from), to: shown(to) })}`];
  });
  const [before, after] = [limitsOf(saved), limitsOf(form)];
  const others = limitNames(
    (limit) => !(limit in RISK_FIELDS) && JSON.stringify(before[limit]) !== JSON.stringify(after[limit]),
  );
  return [...numbers, others].filter(Boolean).join(", ");
}

/** What the form takes for a limit. */
function allowedText(limit: string): string {
  if (limit === "allowed_symbols") return t("pilih minimal satu");
  if (limit === "trading_hours_wib") return t("isi dua jam yang berbeda");
  const { whole, min, max }: NumberField = RISK_FIELDS[limit as RiskField];
  if (max !== undefined) return t("{a} sampai {b}", { a: min, b: max });
  if (whole) return t("bilangan bulat, minimal {n}", { n: min });
  return min > 0 ? t("minimal {n}", { n: numberText(min) }) : t("di atas 0");
}

/**
 * Names the fields that the main process refused, each with what is wrong on a line or before a semicolon. `texts`: what
 * was typed, of which a "1.000" looks like a good number to who wrote it.
 */
export function riskErrorText(error: string, texts: readonly string[] = []): string {
  const items = error.split(/; |\n/).map((item) => {
    const limit = /^([a-z_]+)(?:\.\d+)?: /.exec(item)?.[1] ?? "";
    const label = LABELS[limit];
    return label ? t("{field}: nilai tidak valid ({allowed})", { field: t(label), allowed: allowedText(limit) }) : item;
  });
  const unread = texts.some((text) => Number.isNaN(typedNumber(text)));
  if (unread) items.push(t("Tulis angka tanpa pemisah ribuan, misalnya 1000."));
  return items.join(". ");
}
