export type Lang = "id" | "en";

/** What stands in the text for `{name}`. Numbers go in as plain digits: format them with `locale()` first where people read them. */
export type Values = Record<string, string | number>;

/**
 * A translator over one dictionary, with a language of its own. Texts are written in Indonesian where they are used;
 * that text is the key of its English.
 */
export function makeTranslator<Phrase extends string>(tables: readonly Record<string, string | null>[]) {
  const english = new Map<string, string>();
  for (const table of tables) {
    for (const [text, translation] of Object.entries(table)) if (translation !== null) english.set(text, translation);
  }
  let lang: Lang = "id";

  /** For texts that are not fixed in the code. One without an entry stays Indonesian. */
  function tText(text: string, values?: Values): string {
    const translated = lang === "en" ? (english.get(text) ?? text) : text;
    return values ? fill(translated, values) : translated;
  }

  const t: (text: Phrase, values?: Values) => string = tText;

  return {
    t,
    tText,
    setLang(next: unknown): void {
      lang = next === "en" ? "en" : "id";
    },
    getLang: (): Lang => lang,
    /** For `Intl` and `toLocaleString`. */
    locale: (): "en-US" | "id-ID" => (lang === "en" ? "en-US" : "id-ID"),
  };
}

function fill(text: string, values: Values): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}
