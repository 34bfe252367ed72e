import { withFigures } from "./worded-figures.ts";

export const NUMBER = "(?<!\\d|\\d[.,])(?:\\d{1,9}(?:[.,]\\d+)?|[.,]\\d+)";
export const PERCENT = "(?:%|per ?cent\\b|persen\\b)";
export const FIGURE = `(${NUMBER}) ?${PERCENT}`;
export const EACH = "(?:each|every|per|tiap|setiap|trade|order|position|entry|posisi)";
const NOT = "(?:no|not|never|nothing|don't|can't|(?:tidak|jangan)(?: (?:boleh|sampai|mau|ingin|usah|bisa))?)";
export const MOST = `(?:only(?: have)?|just|up to|at most|max(?:imum|imal)?|maks(?:imal|imum)?|hanya(?: punya)?|cukup|saja|paling (?:banyak|besar)|${NOT}(?: (?:be|go|lose|risk|use|spend))? (?:more than|over|above|exceed)|${NOT} (?:lebih|melebihi|di atas|lewat)(?: dari)?)`;
export const LINK = `(?:${MOST}|${EACH}|of|at|to|is|be|a|an|the|my|about|more than|less than|lebih(?: dari)?|exceed|under|below|should|must|stay|sebesar|total|di bawah|sekitar)`;
/** A ratio to the reward says nothing of the size, nor does the distance of a stop. */
export const RISK = "(?:(?<!reward(?: to|/)? ?)(?:risk(?:ing)?|risiko)(?! ?(?:to |and |dan |/ ?)?(?:reward|free|off)))";
export const LOSS = `(?:${RISK}|(?<!stop )los(?:s|ses|e|ing)|(?:ke)?rugi(?:an)?|kehilangan)`;

/** What the market does, and its levels: "a pullback of 1%", "max 2 dollars spread", "half of the range". */
export const MARKET =
  "(?:retrac\\w{0,8}|fib\\w{0,8}|pull ?backs?|correction|mov(?:e[sd]?|ing)|drop(?:s|ped)?|f[ae]ll(?:s|en)?|dips?|ris(?:e[sn]?|ing)|rose|rall(?:y|ies)|gains?|spread|ranges?|atr|candles?|bod(?:y|ies)|wicks?|volume|legs?|swings?|tp\\d?|sl|targets?|stops?|stop loss|take profit|profit|price|harga|jarak|naik|turun|bergerak|koreksi|ekor|badan)";
export const OF_MARKET = `(?<!\\b${MARKET}(?: (?:${LINK}|by|least|than|minimal|dari|ke)){0,4} ?)`;
export const NOT_MARKET = `(?! ?(?:(?:of|from|dari)(?: (?:the|its|a|an|last|previous|daily)){0,3} )?(?:${MARKET}|days?|high|low|levels?|support|resistance|ema\\d*|above|below|from|away|higher|lower|di atas|di bawah|dari|pips?|points?|poin)\\b)`;

export const CURRENCY =
  "(?:[$€£]|(?:usd|usc|dollars?|dolar|bucks|cents?|eur|euros?|gbp|pounds?|yen|jpy|idr|rupiah|rb|ribu|jt|juta)\\b)";
export const inFigures = withFigures(`${PERCENT}|lots?\\b|${CURRENCY}`);
/** A plain amount of money. */
export const AMOUNT = `(?:[$€] ?${NUMBER}(?!\\d| ?(?:k|rb|ribu|jt|juta)\\b)|(?:usd|eur) ${NUMBER}(?!\\d| ?(?:k|rb|ribu|jt|juta)\\b)|${NUMBER} ?(?:[$€]|(?:usd|dollars?|dolar|bucks|eur|euros?)\\b))`;
export const MONEY = `(?:(?:us)?[$€£] ?${NUMBER}|(?:rp|usd|idr|eur) ?${NUMBER}|${NUMBER} ?(?:k|rb|ribu|jt|juta)? ?${CURRENCY})`;
