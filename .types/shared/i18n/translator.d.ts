export type Lang = "id" | "en";
/** What stands in the text for `{name}`. Numbers go in as plain digits: format them with `locale()` first where people read them. */
export type Values = Record<string, string | number>;
/** The texts that a table holds, or any of several. */
export type PhraseOf<Table> = Table extends unknown ? keyof Table : never;
/**
 * A translator over one dictionary, with a language of its own. Texts are written in Indonesian where they are used;
 * that text is the key of its English.
 */
export declare function makeTranslator<Phrase extends string>(
  tables: readonly Record<string, string>[],
): {
  t: (text: Phrase, values?: Values) => string;
  tText: (text: string, values?: Values) => string;
  setLang(next: unknown): void;
  getLang: () => Lang;
  /** For `Intl` and `toLocaleString`. */
  locale: () => "en-US" | "id-ID";
};
