import { type Phrase, TABLES } from "./en/index.ts";
import { type Lang, makeTranslator } from "./translator.ts";

export type { Phrase } from "./en/index.ts";
export type { Lang, Values } from "./translator.ts";

/** The translator of the window and of the main process; each has its own copy with its own language. */
export const { t, tText, setLang, getLang, locale } = makeTranslator<Phrase>(TABLES);

/** The choices of the language setting, never translated themselves. */
export const LANGUAGES: readonly { value: Lang; label: string }[] = [
  { value: "id", label: "Indonesia" },
  { value: "en", label: "English" },
];
