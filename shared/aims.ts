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

const instrumentsIn = (text: string): string[] => [
  ...INSTRUMENTS.filter((names) => names.test(text)).map(({ source }) => source),
  ...[...text.matchAll(PAIR)].map(([, base, quote]) => `${base}${quote}`),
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

const isOther = (named: readonly string[], own: readonly string[]) =>
  named.length > 0 && own.length > 0 && !named.some((one) => own.includes(one));

/** Whether words may be about what is aimed at: they name no other instrument or side alone. */
export function concerns(said: string, aim: Aim): boolean {
  const { instruments, sides } = aimOf(said);
  return BEYOND.test(said) || !(isOther(instruments, aim.instruments) || isOther(sides, aim.sides));
}
