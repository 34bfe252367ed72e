export type Lang = "id" | "en";

/** What stands in the text for `{name}`. Numbers go in as plain digits: format them with `locale()` first where people read them. */
export type Values = Record<string, string | number>;

/** In an English text, the ending of what `{n}` counts: "{n} order{+s}", "{n} entr{+ies}". */
const endings = (n: unknown) => (Number(n) === 1 ? { "+s": "", "+ies": "y" } : { "+s": "s", "+ies": "ies" });

/** Where one Indonesian text has two meanings, the second is keyed with its sense, which is never shown: "Jam{@time}". */
const SENSE = "{@";

function withoutSense(text: string): string {
  const at = text.indexOf(SENSE);
  return at < 0 ? text : text.slice(0, at);
}

/** The texts that a table holds, or any of several. */
export type PhraseOf<Table> = Table extends unknown ? keyof Table : never;

/**
 * A translator over one dictionary, with a language of its own. Texts are written in Indonesian where they are used;
 * that text is the key of its English.
 */
export function makeTranslator<Phrase extends string>(tables: readonly Record<string, string>[]) {
  const english = new Map(tables.flatMap((table) => Object.entries(table)));
  let lang: Lang = "id";

  /** For texts that are not fixed in the code. One without an entry stays Indonesian. */
  function tText(text: string, values?: Values): string {
    const entry = english.get(text);
    const translated = entry === undefined ? text : lang === "en" ? entry : withoutSense(text);
    if (!values) return translated;
    return fill(translated, translated.includes("{+") ? { ...values, ...endings(values.n) } : values);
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

/** Once from left to right, so that a value that itself holds braces stays as it is. */
export function fill(text: string, values: Values): string {
  let filled = "";
  let from = 0;
  for (let open = text.indexOf("{"); open >= 0; open = text.indexOf("{", open + 1)) {
    const close = text.indexOf("}", open);
    const name = text.slice(open + 1, close);
    if (close < 0 || !Object.hasOwn(values, name)) continue;
    filled += text.slice(from, open) + values[name];
    from = close + 1;
    open = close;
  }
  return filled + text.slice(from);
}
