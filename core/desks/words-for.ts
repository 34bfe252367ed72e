import { spelled } from "../../shared/spelled.ts";
import type { TeamPlan } from "../../shared/team.ts";

/** What an order is to trade, and in which direction. */
export type AimedOrder = Pick<TeamPlan, "side"> & { symbol: string };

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
const sidesIn = (text: string) => SIDES.filter(([, words]) => words.test(text)).map(([side]) => side);

/** "Ask me before every order, also on silver", "ask me first, except for EURUSD" */
const BEYOND =
  /\b(?:(?:any|every|each|all|setiap|tiap|semua) (?:new )?(?:orders?|trades?|positions?|entry|entries|posisi|transaksi)\b(?! (?:on|in|of|for|with|di|pada|untuk)\b)|everything|rest|others?|else|except|besides|apart from|all but|but not|(?:unless|kecuali)(?! (?:i|saya)\b)|selain|lain|sisa)\b/;

const isOther = (named: readonly string[], own: readonly string[]) =>
  named.length > 0 && own.length > 0 && !named.some((one) => own.includes(one));

/** A text without its sentences about another instrument or side than the order's, if that has one. One in doubt stays. */
export function wordsFor({ symbol, side }: Pick<AimedOrder, "symbol"> & Partial<AimedOrder>, text: string): string {
  const own = instrumentsIn(symbol.toLowerCase());
  const concerns = (sentence: string) => {
    const said = spelled(sentence);
    return BEYOND.test(said) || !(isOther(instrumentsIn(said), own) || isOther(sidesIn(said), side ? [side] : []));
  };
  return text
    .split(/(?<=[.;!?])\s|\n/)
    .filter(concerns)
    .join("\n");
}
