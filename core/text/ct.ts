import { makeTranslator, type Values } from "../../shared/i18n/translator.ts";
import { CORE_TABLES, type CorePhrase } from "./en/index.ts";

/**
 * The core's own translator: for what the core itself writes to the user (reports, warnings, the desks' notes). Its
 * dictionary is apart from the window's, where the same Indonesian word may need another English one.
 */
const core = makeTranslator<CorePhrase>(CORE_TABLES);

export const setCoreLang = core.setLang;
export const coreLang = core.getLang;

/**
 * A number for a sentence, with the reader's decimal sign. A price or an amount is given its decimals, and is written as
 * the window writes it: 4.750,00.
 */
export function figure(value: number, decimals?: number): string {
  if (decimals === undefined) return coreLang() === "en" ? String(value) : String(value).replace(".", ",");
  const exact = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return value.toLocaleString(coreLang(), exact).replace("-", "−");
}

const readable = (values: Values): Values =>
  Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, typeof value === "number" ? figure(value) : value]),
  );

/** Numbers among the values are written as the reader writes them. */
export const ct = (text: CorePhrase, values?: Values): string => core.t(text, values && readable(values));
