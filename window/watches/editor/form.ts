import { z } from "zod";
import type { WatchBoardWatch } from "../../../shared/desks.ts";
import { t } from "../../../shared/i18n/t.ts";
import { wantsNoOrder } from "../../../shared/no-order.ts";
import {
  MAX_WATCH_BRIEF,
  MAX_WATCH_NAME,
  MAX_WATCH_SYMBOLS,
  MIN_EVERY_MIN,
  WATCH_ENTRIES,
  WATCH_TIMEFRAMES,
  type WatchConfig,
  type WatchSizing,
  watchConfig,
} from "../../../shared/watch.ts";
import { nextRound, roundsPerWeek, type WatchSchedule, watchSlot } from "../../../shared/watch-schedule.ts";
import { weekdayShort } from "../../base/format.ts";
import { numberText, typedNumber } from "../../base/numbers.ts";
import { tooLong } from "../../base/widgets/limited-text.tsx";
import { filledDays, type Week } from "./week.ts";

/** The editor's fields, as they are typed. */
export const watchForm = z.object({
  name: z.string(),
  symbols: z.array(z.string()),
  typedSymbol: z.string(),
  /** Whether the broker has the typed symbol; none while that isn't known. */
  symbolKnown: z.boolean().optional(),
  timeframe: z.enum(WATCH_TIMEFRAMES),
  every: z.string(),
  /** None: the first of the list. */
  model: z.string().optional(),
  typesModel: z.boolean(),
  typedModel: z.string(),
  hours: z.enum(["all_day", "range", "weekly"]),
  from: z.string(),
  to: z.string(),
  days: z.array(z.number()),
  /** Empty until it is changed there: see `weekOf`. */
  week: z.record(z.string(), z.array(watchSlot)),
  /** The day to which a time is being added. */
  addingTo: z.number().optional(),
  brief: z.string(),
  entry: z.enum(WATCH_ENTRIES),
  /** The brief that wants no order, and over which automatic entry was chosen all the same; empty for none. */
  enteredOver: z.string(),
  dailyLimit: z.string(),
  sizeMode: z.enum(["risk", "lot"]),
  size: z.string(),
  /** The size that the watch came with. The team sizes by its own rules, so with it this one stays. */
  firstSizing: watchConfig.shape.sizing.unwrap(),
  manage: z.boolean(),
  manualExits: z.boolean(),
  skip_closed: z.boolean(),
  skip_quiet: z.boolean(),
});
export type WatchForm = z.infer<typeof watchForm>;

export interface FormProps {
  form: WatchForm;
  change(fields: Partial<WatchForm>): void;
}

const FIRST_HOURS = { from: "13:00", to: "22:00", days: [1, 2, 3, 4, 5] };

/** The fields of a size mode: with the given size if it has that mode, else with a usual one. */
export function sizeFields(sizeMode: WatchSizing["mode"], sizing: WatchSizing) {
  const own = sizing.mode === "risk" ? sizing.percent : sizing.lot;
  return { sizeMode, size: numberText(sizing.mode === sizeMode ? own : { risk: 1, lot: 0.01 }[sizeMode]) };
}

function hoursFields(schedule: WatchSchedule | undefined): Pick<WatchForm, "hours" | "from" | "to" | "days" | "week"> {
  if (schedule?.kind === "weekly") return { ...FIRST_HOURS, hours: "weekly", week: schedule.days };
  const { all_day = false, from = FIRST_HOURS.from, to = FIRST_HOURS.to, days = FIRST_HOURS.days } = schedule ?? {};
  return { hours: all_day ? "all_day" : "range", from, to, days, week: {} };
}

/** The fields of a chosen entry, which counts against the words that stand there now, and no others. */
export const entryFields = (entry: WatchConfig["entry"], brief: string): Pick<WatchForm, "entry" | "enteredOver"> => ({
  entry,
  enteredOver: entry === "auto" && wantsNoOrder(brief) ? brief.trim() : "",
});

export function firstForm(watch: Pick<WatchBoardWatch, "name" | "config"> | undefined, usual: WatchSizing): WatchForm {
  const config = watch?.config;
  const sizing = config?.sizing ?? usual;
  return {
    name: watch?.name ?? "",
    symbols: config?.symbols ?? [],
    typedSymbol: "",
    timeframe: config?.timeframe ?? "M15",
    every: String(config?.every_min ?? 15),
    model: config?.model,
    typesModel: false,
    typedModel: config?.model ?? "",
    ...hoursFields(config?.schedule),
    brief: config?.brief ?? "",
    ...entryFields(config?.entry ?? "auto", config?.brief ?? ""),
    dailyLimit: String(config?.max_entries_day ?? ""),
    ...sizeFields(sizing.mode, sizing),
    firstSizing: sizing,
    manage: config?.manage ?? true,
    manualExits: config?.exits === "manual",
    skip_closed: config?.skip_closed ?? false,
    skip_quiet: config?.skip_quiet ?? false,
  };
}

/** NaN for an empty field, too. */
function wholeNumber(text: string): number {
  const value = typedNumber(text) ?? Number.NaN;
  return Number.isInteger(value) ? value : Number.NaN;
}

export function withSymbol(symbols: string[], typed: string): string[] {
  const symbol = typed.trim();
  const there = symbols.some((other) => other.toLowerCase() === symbol.toLowerCase());
  return symbol && !there && symbols.length < MAX_WATCH_SYMBOLS ? [...symbols, symbol] : symbols;
}

/** The hours of each day: those that were typed for all of them, until one is changed. */
export function weekOf({ week, days, from, to }: WatchForm): Week {
  const isSet = Object.keys(week).length > 0 || !from || !to;
  return isSet ? week : Object.fromEntries(days.map((day) => [day, [{ from, to }]]));
}

function scheduleOf(form: WatchForm): WatchSchedule {
  const { hours, days, from, to } = form;
  if (hours === "weekly") return { kind: "weekly", days: filledDays(weekOf(form)) };
  return { kind: "simple", days, all_day: hours === "all_day", ...(hours === "range" && { from, to }) };
}

/** The interval that rounds are counted with, also while none is typed. */
export const countedEvery = (form: WatchForm): number => Math.max(MIN_EVERY_MIN, wholeNumber(form.every) || 0);

export const weeklyRounds = (form: WatchForm): number => roundsPerWeek(scheduleOf(form), countedEvery(form));

export function nextRounds(form: WatchForm, after: number, count: number): number[] {
  const next = count > 0 ? nextRound(scheduleOf(form), countedEvery(form), after) : null;
  return next === null ? [] : [next, ...nextRounds(form, next, count - 1)];
}

/** NaN while the field holds no number. */
export const sizeOf = (form: WatchForm): number => typedNumber(form.size) ?? Number.NaN;

/** Of a watch, or of those to come. */
export function sizeProblem(mode: WatchSizing["mode"], size: number): string | undefined {
  if (mode === "risk")
    return size >= 0.01 && size <= 99 ? undefined : t("Isi risiko per entry dari 0,01 sampai 99 persen.");
  if (size > 100) return t("Isi lot per entry, paling besar 100.");
  return size >= 0.01 ? undefined : t("Isi lot per entry, paling kecil 0,01.");
}

/** Automatic entry gives way to a brief that wants no order, unless it was chosen with those words in sight. */
export const entryOf = ({ entry, enteredOver, brief }: WatchForm): WatchConfig["entry"] =>
  entry === "auto" && brief.trim() !== enteredOver && wantsNoOrder(brief) ? "ask" : entry;

/** The name as the store compares it. */
const folded = (name: string) => name.trim().replace(/\s+/g, " ").toLowerCase();

/** The first thing that keeps it from being saved. Saving under a taken name would replace that other watch. */
export function formProblem(form: WatchForm, takenNames: readonly string[]): string | undefined {
  const symbol = form.typedSymbol.trim();
  const team = form.entry === "team";
  if (symbol && form.symbolKnown === false) {
    return t("Simbol {symbol} tidak ada di broker akun ini. Pilih dari daftar.", { symbol });
  }
  if (!form.name.trim()) return t("Beri pantauan ini nama.");
  if (takenNames.map(folded).includes(folded(form.name))) return t("Nama itu sudah dipakai. Pilih nama lain.");
  if (withSymbol(form.symbols, symbol).length === 0) return t("Isi paling sedikit satu simbol.");
  if (!(wholeNumber(form.every) >= MIN_EVERY_MIN)) return t("Jarak antar putaran paling cepat 5 menit.");
  if (form.brief.trim().length < 5) return t("Tulis apa yang dicari, dengan kata-kata Anda sendiri.");
  const long = tooLong(form.name, MAX_WATCH_NAME) ?? tooLong(form.brief, MAX_WATCH_BRIEF);
  if (long) return long;
  if (form.hours === "weekly" && form.addingTo !== undefined) {
    const day = weekdayShort(form.addingTo);
    return t("Jam baru untuk {day} belum dipakai: tekan Tambah atau Batal di sebelahnya.", { day });
  }
  if (weeklyRounds(form) === 0) return t("Jadwalnya belum punya jam: pilih paling sedikit satu hari atau satu jam.");
  const wrongSize = team ? undefined : sizeProblem(form.sizeMode, sizeOf(form));
  if (wrongSize) return wrongSize;
  if (form.dailyLimit.trim() && !(wholeNumber(form.dailyLimit) >= 1)) {
    return team
      ? t("Batas peluang sehari diisi angka, atau dikosongkan untuk tanpa batas.")
      : t("Batas entry sehari diisi angka, atau dikosongkan untuk tanpa batas.");
  }
  return undefined;
}

function sizingOf(form: WatchForm): WatchSizing {
  if (form.entry === "team") return form.firstSizing;
  return form.sizeMode === "risk" ? { mode: "risk", percent: sizeOf(form) } : { mode: "lot", lot: sizeOf(form) };
}

export const sizeRuleOf = (form: WatchForm): Pick<WatchConfig, "sizing" | "exits"> => ({
  exits: form.entry !== "team" && form.manualExits ? "manual" : "ai",
  sizing: sizingOf(form),
});

export function configOf(form: WatchForm, model: string): WatchConfig {
  const { timeframe, manage, skip_closed, skip_quiet } = form;
  const entry = entryOf(form);
  return {
    ...{ timeframe, entry, manage, skip_closed, skip_quiet, model },
    symbols: withSymbol(form.symbols, form.typedSymbol),
    every_min: wholeNumber(form.every),
    schedule: scheduleOf(form),
    brief: form.brief.trim(),
    max_entries_day: form.dailyLimit.trim() ? wholeNumber(form.dailyLimit) : null,
    ...sizeRuleOf(form),
  };
}
