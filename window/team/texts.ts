/*
 * Puts the figures and labels of the team's plans and cases into words. Prices, lots and profits
 * all go through one number formatter, so decimals and the minus sign look alike wherever they are
 * joined into a sentence. The label tables hold untranslated phrases, while the functions
 * translate when they are called and so follow the language in force. Nothing is stored here, and
 * a value that isn't there mostly becomes an empty string.
 */
import type { TeamBoardData } from "../../shared/desks.ts";
import { locale, type Phrase, t } from "../../shared/i18n/t.ts";
import type { TeamMode, TeamPlan } from "../../shared/team.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import { clockDigits } from "../base/format.ts";
import { joined } from "../base/joined.ts";

/**
 * The check against the record makes a mode without a label a type error, while the literal
 * phrases are kept.
 */
export const MODE_LABELS = { advisor: "Penasihat", auto: "Otomatis" } as const satisfies Record<TeamMode, Phrase>;

/**
 * A function rather than a constant, so that the labels are translated at each call and not once
 * on loading.
 */
export const modeOptions = () =>
  (["advisor", "auto"] as const).map((value) => ({ value, label: t(MODE_LABELS[value]) }));

export const CONFIDENCE_LABELS = {
  low: "Keyakinan rendah",
  medium: "Keyakinan sedang",
  high: "Keyakinan tinggi",
} as const satisfies Record<string, Phrase>;

export const SEVERITY_LABELS = {
  low: "Keparahan rendah",
  medium: "Keparahan sedang",
  high: "Keparahan tinggi",
} as const satisfies Record<string, Phrase>;

export const GRADE_LABELS = {
  right: "Tepat",
  partly: "Sebagian",
  wrong: "Keliru",
} as const satisfies Record<string, Phrase>;

export const TEAM_REQUEST_EXAMPLES: readonly Phrase[] = [
  "Cari setup sesi ini, eksekusi bila layak dengan risiko 1%",
  "Hanya analisa, tanpa order",
  "Buy limit di support terdekat bila tren H4 naik",
];

/** With as few decimals as it needs: a case doesn't know its symbol's digits. */
export const numberText = (value: number, maxDecimals = 5): string =>
  value.toLocaleString(locale(), { maximumFractionDigits: maxDecimals }).replace("-", "−");

/**
 * Zero counts as a gain, "+0". The sign is written apart from the absolute value, so a loss of 60
 * has one minus: "−60".
 */
export const signedText = (value: number): string => (value >= 0 ? "+" : "−") + numberText(Math.abs(value), 2);

/** What the team's result doesn't tell; nothing when that is nothing. */
export const leftOutText = ({ takenOver: n }: Pick<TeamBoardData["summary"], "takenOver">): string | false =>
  n > 0 && t("Tidak ikut dihitung, untung atau rugi: {n} peluang yang diambil alih dari tim.", { n });

/** The values of "Hasil {profit}{r}". */
export const resultValues = (profit: number, currency: string, r: number | null | undefined) => ({
  profit: `${signedText(profit)} ${currency}`.trimEnd(),
  r: typeof r === "number" ? ` (${signedText(r)}R)` : "",
});

/** "3.07", and "3:07" in English; the minutes never become hours. */
export function minutesSecondsText(ms: number): string {
  // Rounded before it is split: 59,600 ms become 60 seconds and read "1.00", never "0.60".
  const seconds = Math.max(0, Math.round(ms / 1000));
  return clockDigits(`${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`);
}

export const entryRangeText = ({ entry_from: from, entry_to: to }: TeamPlan): string =>
  from === to ? numberText(from) : `${numberText(from)}–${numberText(to)}`;

/**
 * The space belongs to the suffix, so a market order leaves no double space behind its side.
 */
export const orderTypeSuffix = ({ order_type }: TeamPlan): string => (order_type === "market" ? "" : ` ${order_type}`);

/**
 * The arrow function matters: given to map directly, the formatter would take the index as its
 * number of decimals and round the first target to a whole number.
 */
export const targetsText = ({ tps }: TeamPlan): string => tps.map((price) => numberText(price)).join(" / ");

/** How the expert is to move the stop, by name. */
export function ruleFigures({ breakeven_at: gained, trail_distance: distance }: TeamPlan): [string, string][] {
  const rows: [string, string][] = [];
  // Zero counts as not set, just like a missing value, and gives no row.
  if (gained) rows.push(["Break-even", t("SL ke entry di +{x}", { x: numberText(gained) })]);
  if (distance) rows.push(["Trailing stop", t("{distance} di belakang harga", { distance: numberText(distance) })]);
  return rows;
}

export const splitText = (lots: readonly number[]): string => lots.map((lot) => numberText(lot)).join(" + ");

/** The values of "SL {sl}, TP {tp}". */
export const levelValues = (plan: TeamPlan | null) => ({
  sl: plan ? numberText(plan.sl) : "",
  tp: plan ? targetsText(plan) : "",
});

type Planned = { plan: TeamPlan | null; symbol: string };

/** "BUY limit 0,1 XAUUSD". */
export function orderText({ plan, symbol }: Planned, lot: number): string {
  const name = stripSymbolSuffix(symbol);
  // Without a plan there is no side to tell, so the lot is dropped too and the bare symbol
  // remains.
  return plan ? `${plan.side}${orderTypeSuffix(plan)} ${numberText(lot)} ${name}` : name;
}

/** "BUY 0,1 XAUUSD": what has filled is no limit order any more. */
export function positionText({ plan, symbol }: Planned, lot: number): string {
  const name = stripSymbolSuffix(symbol);
  return plan ? `${plan.side} ${numberText(lot)} ${name}` : name;
}

/** How a role's session ended, from the last line of its log. */
export function runOutcomeText(line: string): string {
  const ending = line.startsWith("success") ? t("Selesai") : t("Berhenti sebelum selesai");
  // Takes the digits right before " USD": "success, 3 turns, 0.0123 USD" gives 0.0123. No match
  // leaves the cost undefined.
  const cost = /([\d.]+) USD/.exec(line)?.[1];
  // The cost is still a string in this test, so a cost of "0" is told as well.
  return cost ? `${ending}, ${t("setara {usd} USD", { usd: numberText(Number(cost), 4) })}` : ending;
}

export const oneLine = (text: string): string => text.replace(/\s+/g, " ");

/**
 * The ellipsis comes on top, so a shortened text is one character longer than the limit.
 */
export const shortened = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most)}…` : text;

export const sentences = (...parts: (string | false)[]): string => joined(" ", ...parts);
