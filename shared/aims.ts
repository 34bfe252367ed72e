/** By the names that people and brokers give them. */
const INSTRUMENTS = [
  "xau|gold(?!en)|emas",
  "xag|silver|perak",
  "btc|xbt|bitcoin",
  "eth(?:usd|ereum)?\\b",
  "(?:us|uk)?oil|minyak|crude|brent|wti|x(?:ti|br)usd",
  "(?:us|uk|ger?|de|eu|fra?|jp|hk|aus|nas)\\d{2,4}|ustec|nasdaq|dow\\b|spx|s&p|dax|ind(?:ex|ices|eks)",
].map((names) => new RegExp(`\\b(?:${names})`));
const CURRENCY = "(?:usd|eur|gbp|jpy|aud|nzd|cad|chf|sgd|hkd|cnh|sek|nok|dkk|pln|mxn|zar|try)";
const PAIR = new RegExp(`\\b(${CURRENCY})[/-]?(${CURRENCY})`, "g");

const TRADED =
  "\\b(?:buy(?:ing)?|sell(?:ing)?|trad(?:e|ing)|(?:mem)?beli|(?:men)?jual|order|entry|for|on|untuk|buat|soal|jangan|no)(?: (?:the|any|more))*";
const HELD =
  "(?:jangan|(?:tidak|belum) (?:usah|perlu|boleh)|stop|tanya|tunggu|konfirmasi|izin|never|don't|ask|wait)\\b";
/** Currencies that are traded by one name: "jangan beli euro", "euro jangan dulu". "20 euros" and "an account in euros" are money. */
const CURRENCIES = Object.entries({ eur: "eur(?:os?)?", gbp: "gbp|pounds?|(?:pound)?sterling", jpy: "jpy|yen" }).map(
  ([code, names]) => {
    const name = `(?:${names})\\b(?![/-]|[ ,.]*\\d| (?:accounts?|akun|news|data|zone|berita))`;
    return [
      code,
      new RegExp(`${TRADED} ${name}|(?:^|[,.:;!?] )(?:(?:the|yang|kalau|pasangan) )*${name}(?=[ ,:]+${HELD})`),
    ] as const;
  },
);

const instrumentsIn = (text: string): string[] => [
  ...INSTRUMENTS.filter((names) => names.test(text)).map(({ source }) => source),
  ...[...text.matchAll(PAIR)].map(([, base, quote]) => `${base}${quote}`),
  ...CURRENCIES.filter(([, words]) => words.test(text)).map(([code]) => code),
];

const SIDES = [
  ["BUY", /\b(?:buy(?:s|ing)?|(?:di|mem|pem)?beli(?:an)?)\b/],
  ["SELL", /\b(?:sell(?:s|ing)?|(?:di|men|pen)?jual(?:an)?)\b/],
] as const;

/** The instruments and sides that a text names. */
export interface Aim {
  instruments: readonly string[];
  sides: readonly (typeof SIDES)[number][0][];
}

export const aimOf = (said: string): Aim => ({
  instruments: instrumentsIn(said),
  sides: SIDES.filter(([, words]) => words.test(said)).map(([side]) => side),
});

/** "Ask me before every order, also on silver", "ask me first, except for EURUSD" */
const BEYOND =
  /\b(?:(?:any|every|each|all|setiap|tiap|semua) (?:new )?(?:orders?|trades?|positions?|entry|entries|posisi|transaksi)\b(?! (?:on|in|of|for|with|di|pada|untuk)\b)|everything|rest|others?|else|except|besides|apart from|all but|but not|(?:unless|kecuali)(?! (?:i|saya)\b)|selain|lain|sisa)\b/;

/** A currency is in each of its pairs. */
const isOther = (named: readonly string[], own: readonly string[]) =>
  named.length > 0 && own.length > 0 && !named.some((one) => own.some((it) => it.includes(one) || one.includes(it)));

/** Whether words may be about what is aimed at: they name no other instrument or side alone. */
export function concerns(said: string, aim: Aim): boolean {
  const { instruments, sides } = aimOf(said);
  return BEYOND.test(said) || !(isOther(instruments, aim.instruments) || isOther(sides, aim.sides));
}

const NAME = `(?:${INSTRUMENTS.map(({ source }) => source).join("|")}|\\b${CURRENCY}[/-]?${CURRENCY}|\\b(?:euros?|pounds?|yen)\\b)[\\w/]*`;
const NAMES = `${NAME}(?:(?:,? (?:and|or|dan|atau|&)|,|/)? ?${NAME})*`;
const TRADES =
  "(?: (?:want|to|buy(?:ing)?|sell(?:ing)?|trad(?:e|es|ing)|orders?|entry|positions?|on|in|for|the|mau|ingin|boleh|beli|jual|transaksi|posisi|main|di|untuk))*";
const FORBIDS = "(?:no|not|never|nothing|don't|jangan|tidak)";
/** "Only buy gold above the EMA 200" says how, and nothing of the rest. */
const AND_NO_MORE = `(?=(?: (?:(?:for )?now|please|today|dulu|sekarang|trades?|trading|orders?|at all))*(?:$|[^\\w' ]|,? (?:and |but |dan |tapi )?(?:${FORBIDS}|because|karena)\\b))`;
const ONLY = new RegExp(
  [
    `(?<!\\b${FORBIDS} )\\b(?:only|just|hanya)${TRADES} ${NAMES}`,
    `(?:^|[^\\w ] ?|\\b(?:buy|sell|trad(?:e|ing)|order|beli|jual|transaksi|main|fokus|untuk) )${NAMES} (?:only|saja)`,
    `\\b${FORBIDS}\\b[^,.:;!?]{0,40} (?:but|except|other than|apart from|besides|selain|kecuali)${TRADES} ${NAMES}`,
  ]
    .map((words) => `(?:${words})${AND_NO_MORE}`)
    .join("|"),
);

/**
 * What a wish says beside "I only trade gold" to what is aimed at; nothing where that is something else, and so ruled out.
 */
export function beyondOnly(said: string, aim: Aim): string | undefined {
  const [only = ""] = ONLY.exec(said) ?? [];
  const { instruments, sides } = aimOf(only);
  const isNamed = (one: string) => aim.instruments.some((own) => own.includes(one) || one.includes(own));
  if (instruments.length === 0) return said;
  return instruments.some(isNamed) && !isOther(sides, aim.sides) ? said.replace(only, " ") : undefined;
}
