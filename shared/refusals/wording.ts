import { getLang, locale } from "../i18n/t.ts";
import { fill } from "../i18n/translator.ts";
import { recordOf } from "../is-record.ts";
import { quotable } from "../outside-ai.ts";

/** Why something was refused: a code, and what it is about. Each reader's words are made of these where they are read. */
export interface Reason {
  code: string;
  facts: object;
}

/** The words for a reason that another one holds. */
type Say = (reason: Reason) => string;

/**
 * A text with the facts' names in braces, or a function that makes the text of the facts. A fact that is a list is
 * written out: names with commas, and reasons in their reader's words. What others have written, such as a title of news,
 * belongs between quotes, which it can't end.
 */
type Text<Facts> = string | ((facts: Facts, say: Say) => string);

/** How a reason is said to each of its readers. */
export interface Wording<Facts extends object> {
  /** To an AI, in English: what is wrong, and which tool to call next where one helps. */
  ai: Text<Facts>;
  /** To the user, in Indonesian and in English: what is wrong, and what to do in the window. */
  id: Text<Facts>;
  en: Text<Facts>;
}

/** Gives the facts of a reason their type. */
export const wording = <Facts extends object = Record<never, never>>(words: Wording<Facts>): Wording<Facts> => words;

/** A number with the reader's decimal sign, and every digit that it has. */
export const number = (value: number): string =>
  value.toLocaleString(locale(), { maximumFractionDigits: 20, useGrouping: false });

/** An amount in the account's currency, of which rupiah run into millions. */
export const money = (value: number): string =>
  value
    .toLocaleString(locale(), {
      minimumFractionDigits: 2,
      maximumFractionDigits: 2,
      trailingZeroDisplay: "stripIfInteger",
    })
    .replace("-", "−");

/** A time by the reader's own clock, written as the window writes times. */
export const moment = (at: string): string =>
  new Date(at).toLocaleString(locale(), {
    day: "numeric",
    month: "short",
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
  });

let mask = (text: string): string => text;

/** For a window that may hide logins and brokers: `masked` answers a text as it may be read there. */
export function maskAccounts(masked: typeof mask): void {
  mask = masked;
}

/** A text of the main process, which doesn't know whether numbers are hidden, as the user may read it. */
export const asShown = (text: string): string => mask(text);

/** An account's key as a person knows it: the login first. */
export function accountName(key: string): string {
  const colon = key.lastIndexOf(":");
  return colon < 0 ? key : `${key.slice(colon + 1)} @ ${key.slice(0, colon)}`;
}

interface Reader {
  say: Say;
  plain(value: number): string;
  /** What stands between two reasons. */
  joint: string;
}

function written(value: unknown, { say, plain, joint }: Reader): string {
  if (typeof value === "number") return plain(value);
  if (!Array.isArray(value)) return String(value);
  const isReasons = typeof value[0] === "object";
  return isReasons ? value.map(say).join(joint) : value.join(", ");
}

function made<Facts extends object>(text: Text<Facts>, facts: Facts, reader: Reader): string {
  if (typeof text === "function") return text(facts, reader.say);
  const told = Object.entries(facts).map(([name, value]) => {
    const words = written(value, reader);
    return [name, text.includes(`"{${name}}"`) ? quotable(words) : words];
  });
  return fill(text, Object.fromEntries(told));
}

export const aiText = <Facts extends object>({ ai }: Wording<Facts>, facts: Facts, say: Say): string =>
  made(ai, facts, { say, plain: String, joint: "; " });

const AMOUNT = /\{(\w+)\}(?= (?:\{currency\}|USD))/g;

/**
 * The user's texts are whole sentences, so reasons within a reason follow each other with a blank. A number that stands
 * before a currency is money.
 */
export function userText<Facts extends object>(words: Wording<Facts>, facts: Facts, say: Say): string {
  const amount = (place: string, name: string) => {
    const value = recordOf(facts)[name];
    return typeof value === "number" ? money(value) : place;
  };
  const text = words[getLang()];
  return made(typeof text === "string" ? text.replace(AMOUNT, amount) : text, facts, {
    say,
    plain: number,
    joint: " ",
  });
}

const FIRST = 5;
/** The first ones stand for many. */
export const firstOf = (tickets: readonly number[]): string =>
  `#${tickets.slice(0, FIRST).join(", #")}${tickets.length > FIRST ? ` … (${tickets.length})` : ""}`;
