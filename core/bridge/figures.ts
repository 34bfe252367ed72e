import { z } from "zod";
import { isRecord } from "../../shared/is-record.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";

const amount = z.number();
const size = z.number().nonnegative();
const positive = z.number().positive();
/** No terminal has deals from before 2000: a smaller figure is no time. */
export const EARLIEST_TIME = Date.UTC(2000, 0) / 1000;
/** Epoch seconds of this century: neither the 0 of a terminal without a clock nor milliseconds. */
const time = z
  .number()
  .min(EARLIEST_TIME)
  .max(Date.UTC(2100, 0) / 1000);
const entry = { ticket: positive, volume: positive, price_open: positive, sl: size };

/** A record that tells whose it is: by `own`, or from older experts by its magic number. */
const owned = (shape: z.ZodRawShape) =>
  z
    .object({ ...shape, own: z.boolean().optional(), magic: z.unknown().optional() })
    .refine(({ own, magic }) => own !== undefined || Number.isFinite(magic), { path: ["magic"] });

/** What the risk checks lean on in the expert's records. What older experts leave out is optional. */
const FIGURES = {
  account: z.object({ currency: z.string().min(1), server_time: time }),
  position: owned({ ...entry, type: z.enum(["BUY", "SELL"]), profit: amount, swap: amount }),
  order: owned(entry),
  deal: owned({
    position_id: size,
    time,
    profit: amount,
    swap: amount,
    commission: amount,
    fee: amount.optional(),
  }),
  symbol: z.object({
    bid: positive,
    ask: positive,
    spread: size,
    digits: z.int().min(0).max(20),
    point: positive,
    // 0 while the broker has none yet; the checks that need them say so.
    tick_size: size,
    tick_value: size,
    volume_min: size,
    volume_step: size,
    stops_level: size,
    trade_allowed: z.boolean(),
  }),
};

export type RecordKind = keyof typeof FIGURES;

/** The terminal gave an impossible figure, so no limit can be judged by it. */
export class UnreadableFigureError extends Refusal {
  /** `of`: the ticket or the symbol that it belongs to. */
  constructor(figure: string, value: unknown, of?: string) {
    const isNone = value === undefined || value === null || Number.isNaN(value);
    const given = isNone ? "no value" : JSON.stringify(value).slice(0, 40);
    super([because("figure_unreadable", { figure, of, value: given })]);
  }
}

export const isSound = (kind: RecordKind, record: unknown): boolean => FIGURES[kind].safeParse(record).success;

/** Answers the record as it is, or fails with its first impossible figure. With `fields`, only those are checked. */
export function sound<T>(kind: RecordKind, record: T, fields?: readonly (keyof T)[]): T {
  if (!isRecord(record)) throw new UnreadableFigureError(kind, record);
  const names = FIGURES[kind].safeParse(record).error?.issues.map(({ path }) => String(path[0]));
  const name = names?.find((each) => fields?.some((field) => field === each) ?? true);
  if (name === undefined) return record;
  const { ticket, symbol } = record;
  const which = [ticket, symbol].find((id) => typeof id === "string" || Number.isFinite(id));
  throw new UnreadableFigureError(
    `${kind}.${name}`,
    record[name],
    which === undefined ? undefined : String(which).slice(0, 40),
  );
}

const NUMBERS = new Map(
  Object.entries(FIGURES).map(([kind, { shape }]) => [
    kind,
    Object.keys(shape).filter((name) => Reflect.get(shape, name) instanceof z.ZodNumber),
  ]),
);

/**
 * For work that can go on without some figure, such as a close. Whatever stands in a number's place becomes NaN: null
 * would count as a price or a profit of 0.
 */
export function tolerated<T extends object>(kind: RecordKind, record: T): T {
  const wrong = NUMBERS.get(kind)?.filter((name) => name in record && typeof Reflect.get(record, name) !== "number");
  return wrong?.length ? { ...record, ...Object.fromEntries(wrong.map((name) => [name, Number.NaN])) } : record;
}
