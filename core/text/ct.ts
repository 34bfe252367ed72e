import { makeTranslator } from "../../shared/i18n/translator.ts";
import { CORE_TABLES, type CorePhrase } from "./en/index.ts";

/**
 * The core's own translator: for what the core itself writes to the user (reports, warnings, the desks' notes). Its
 * dictionary is apart from the window's, where the same Indonesian word may need another English one.
 */
const core = makeTranslator<CorePhrase>(CORE_TABLES);

export const ct = core.t;
export const setCoreLang = core.setLang;
export const coreLang = core.getLang;
