/** What somebody's words say of the size of orders. */
export interface AskedSize {
  /** The smallest risk that they name, in percent of the equity. */
  percent?: number;
  /** The smallest lot that they name. */
  lot?: number;
  /** They say what no figure tells here: an amount of money, "half the size", "smaller". */
  isVague: boolean;
}

const NUMBER = "(?<!\\d|\\d[.,])(?:\\d{1,9}(?:[.,]\\d+)?|[.,]\\d+)";
const PERCENT = "(?:%|percent\\b|persen\\b)";
const FIGURE = `(${NUMBER}) ?${PERCENT}`;
const EACH = "(?:each|every|per|tiap|setiap|trade|order|position|entry|posisi)";
const MOST =
  "(?:only|just|up to|at most|(?:no|not|never)(?: \\w+)? (?:more than|over|above)|max(?:imum|imal)?|maks(?:imal|imum)?|hanya|cuma|paling (?:banyak|besar)|(?:tidak|jangan) (?:lebih|melebihi)(?: dari)?)";
const LINK = `(?:${MOST}|${EACH}|of|at|to|is|be|a|an|the|my|about|more than|less than|under|below|should|must|stay|sebesar|total|di bawah|sekitar)`;
/** A ratio to the reward says nothing of the size, nor does the distance of a stop. */
const RISK =
  "(?:(?<!reward(?: to|/)? ?)(?:risk(?:ing)?|r[ei]siko(?:nya)?)(?! ?(?:to |and |dan |/ ?)?(?:reward|free|off)))";
const LOSS = `(?:${RISK}|(?<!stop )los(?:s|e|ing)|(?:ke)?rugi(?:an)?(?:nya)?)`;

/** What the market does, and its levels: "a pullback of 1%", "max 2 dollars spread", "half of the range". */
const MARKET =
  "(?:retrac\\w*|fib\\w*|pull ?backs?|correction|mov(?:e[sd]?|ing)|drop(?:s|ped)?|f[ae]ll(?:s|en)?|dips?|ris(?:e[sn]?|ing)|rose|rall(?:y|ies)|gains?|spread|ranges?|atr|candles?|bod(?:y|ies)|wicks?|volume|legs?|swings?|tp\\d?|sl|targets?|stops?|stop loss|take profit|profit|price|harga(?:nya)?|jarak|naik|turun|bergerak|koreksi|ekor|badan)";
const OF_MARKET = `(?<!\\b${MARKET}(?: (?:${LINK}|by|least|than|minimal|lebih|dari|ke)){0,4} ?)`;
const NOT_MARKET = `(?! ?(?:(?:of|from|dari)(?: (?:the|its|a|an|last|previous|daily))* )?(?:${MARKET}|days?|high|low|levels?|support|resistance|ema\\d*|above|below|from|away|higher|lower|di atas|di bawah|dari|pips?|points?|poin)\\b)`;
const END =
  "(?= ?(?:$|[^\\w ])| (?:and|then|from now|please|for|on|in|now|today|dan|mulai|untuk|di|ya|saja|aja|dulu|sekarang)\\b)";

const CAPITAL = "(?:(?:of|dari) )?(?:(?:the|my) )*(?:account|equity|balance|capital|funds|akun|ekuitas|saldo|modal)";
const USE = `(?:${MOST}|use|using|with|size|pakai|gunakan|dengan|sebesar|ukuran)`;

/** A plain risk in percent. */
const RISKS = new RegExp(
  [
    `\\b${LOSS}(?: ${LINK})* (?:${NUMBER} (?:(?:to|or|sampai|hingga) )?)?${FIGURE}`,
    `${FIGURE}(?: ${LINK})* ${LOSS}`,
    `${FIGURE} (?:${CAPITAL}|(?:per|each|every|tiap|setiap) ?${EACH}?)\\b`,
    `${OF_MARKET}\\b${USE} ${FIGURE}${NOT_MARKET}`,
    `(?<=(?:^|[,;.(]) ?)${FIGURE}(?:${END}| ${MOST}\\b)`,
  ].join("|"),
  "g",
);
const LOTS = new RegExp(`(${NUMBER}) ?lots?\\b|\\blots?(?: sizes?)?(?: ${LINK})* (${NUMBER})(?! ?${PERCENT})`, "g");

/** Parts that are closed: "take half at the first target", "close 50% at 1R". */
const PART = `(?:half|(?:a|one) (?:half|third|quarter)|part(?:ial)?s?|some|${NUMBER} ?${PERCENT}|setengah(?:nya)?|separuh(?:nya)?|sebagian|seperempat)`;
const CLOSED = new RegExp(
  `\\b(?:(?:clos(?:e|ing)|exit|bank|secure|lock(?: in)?|trim|scale out|tutup|amankan|cairkan)(?: (?:of|off|out))* ${PART}[^,;.!?]*|(?:take|sell|ambil|jual) ${PART}(?: (?:of|off|the|my|it|position|posisi|profits?|untung|cuan))*(?<!\\b(?:take|ambil) \\w+ (?:position|posisi)) (?:off|out|at|when|di|saat|pada|profits?|untung|cuan)\\b[^,;.!?]*)`,
  "g",
);

const MONEY = `(?:(?:us)?[$€£] ?${NUMBER}|(?:rp|usd|idr|eur) ?${NUMBER}|${NUMBER} ?(?:k|rb|ribu|jt|juta)? ?(?:[$€£]|(?:usd|usc|dollars?|dolar|bucks|cents?|eur|euros?|gbp|pounds?|yen|jpy|idr|rupiah|rb|ribu|jt|juta)\\b))`;
const PARTS =
  "(?:1/[2-5]|half|halves|halve|a (?:third|quarter|tenth)|quarter|double|triple|twice|setengah|separuh|separo|sepertiga|seperempat|dua kali|dobel|gandakan)";
const SMALLER =
  "(?:smaller|smallest|tiny|bigger|larger|lighter|less|reduced?|lower|cut|increase|raise|kurangi|kecilkan|perkecil|turunkan|besarkan|perbesar|naikkan|lebih (?:kecil|besar|sedikit))";
const OF = "(?: (?:of|the|my|your|an?|usual|normal|its|that|this|in|down))*";
const SIZE = `(?:(?<!${MARKET} )sizes?(?! of (?:the|a|its) ${MARKET})|stakes?|exposure|positions?|ukuran(?:nya)?|posisi(?:nya)?|modal|${RISK})`;
const SETUPS = "(?! (?:setups?|entr(?:y|ies)|trades?|zones?|areas?|levels?|ideas?))";

/** Whatever else is about the size. Plain figures stand as "#" by now. */
const VAGUE = new RegExp(
  [
    // Lots without a figure; "a lot" and "lots of" are none.
    "\\b(?:(?<!\\ba )lot|lotnya|lot sizes?|(?<=\\b(?:micro|mini|small|smaller|fewer|less|big|bigger) )lots)\\b(?! of\\b)",
    `\\b${PARTS}(?: of)? a lot\\b`,
    // Money.
    `\\b${LOSS}(?: ${LINK})* (?:${MONEY}|${NUMBER}(?![\\d.,]*(?: ?(?:pips?|points?|poin|atr|r|x|bars?|candles?|in a row|times|kali|/|-|menit|jam|\\d)\\b|:)))`,
    `\\b${LOSS}(?: \\w+){1,4} (?:dollars?|dolar|bucks|euros?|rupiah|ribu|juta)\\b`,
    `\\b(?:ten|twenty|thirty|fifty|hundred|puluh|ratus|seratus) (?:dollars?|dolar|bucks|ribu) (?:${MOST}|${EACH}|tops|saja)\\b`,
    `${OF_MARKET}\\b(?:${USE}|stake|spend|invest|modal) ${MONEY}${NOT_MARKET}`,
    `${MONEY}(?: (?:of|in|at))? (?:${MOST}|${EACH}|tops|saja|${LOSS})\\b${NOT_MARKET}`,
    // Percentages in words, and what changes a plain figure.
    `${OF_MARKET}\\b(?:1/[2-5]|half|quarter|third|tenth|one|two|three|setengah|separuh|seperempat|sepersepuluh|satu|dua|tiga)(?: (?:of|an?|dari))* (?:${PERCENT}|#|${FIGURE})${NOT_MARKET}`,
    "# (?:per|for (?:each|every)|untuk (?:tiap|setiap)) ?[$\\d]",
    "# (?:in )?total|\\btotal(?: of)? #",
    // A part of the size, or another one.
    `\\b(?:${PARTS}|${SMALLER})${OF} ${SIZE}\\b${SETUPS}`,
    `\\b(?:${PARTS}|smaller|bigger|small)${OF} (?:orders?|trades|entries|positions)\\b`,
    `\\b(?:${SIZE}|orders?(?:nya)?|trades?|entr(?:y|ies)|entri(?:nya)?)(?: (?:is|are|be|should|to|in|by|yang|jadi|much|a bit))* (?:smaller|bigger|larger|half|double|small|tiny|too (?:big|large|much)|(?:lebih|terlalu) (?:kecil|besar)|setengah(?:nya)?|separuh(?:nya)?|di(?:kurangi|kecilkan|perkecil|gandakan))${END}`,
    `\\b${RISK}(?: ${LINK})* (?:bit less|much less|less|little|bit|${PARTS})\\b`,
    `${OF_MARKET}\\b(?:${PARTS}|${NUMBER} ?${PERCENT})(?: (?:of|the|my|dari))* (?:usual|normal|sizes?|ukuran|biasa(?:nya)?)\\b`,
    "\\bsmall sizes?\\b|\\bkeep (?:it|them) (?:small|tiny|light)\\b",
    `\\bkeep${OF} (?:\\w+ )?(?:${SIZE}|orders|trades|entries)(?: \\w+)? (?:low|small|tiny|light)\\b`,
    `\\b(?:go|trade|start|enter|buy|beli|masuk|main)(?: (?:in|it|gold|emas|with|dengan))* (?:${PARTS}|small(?:er)?|big(?:ger)?|light(?:er)?|kecil|lebih kecil)${END}`,
    `(?:^|[,;.!?]) ?(?:(?:only|just|much|a bit|jauh|sedikit|hanya|cuma) )*(?:smaller|bigger|half|too (?:big|large|much)|(?:lebih|terlalu) besar|lebih kecil|setengah(?:nya)?|separuh(?:nya)?)${END}(?! di (?:tp|target))`,
    `\\b(?:make (?:it|them) (?:smaller|bigger|half)|halve (?:it|them)|(?:kecilkan|perkecil|kurangi)(?: (?:order|entri)(?:nya)?)?${END})`,
    `(?:^|[,;.!?]|\\b(?:trade|buy|sell|risk|use|with|only|just)) ?(?:${PARTS} as much|less money)\\b`,
    "\\b(?:position|order|trade|entry) siz(?:e|es|ing)\\b|\\bsize (?:up|down)\\b|\\bukuran (?:posisi|order|entr[yi])",
    // "Only 0.01 from now on."
    `${OF_MARKET}\\b(?:${USE}|buy|sell|trade|volume|beli|jual) 0?[.,]0\\d+${END}`,
    `(?:^|[,;.!?]|\\b(?:from now on|make it|mulai sekarang|jadi)) ?0?[.,]0\\d+(?:${END}| (?:${MOST}|each)\\b)`,
  ].join("|"),
);

const least = (named: readonly string[]): number | undefined =>
  named.length > 0 ? Math.min(...named.map((text) => Number(text.replace(",", ".")))) : undefined;

/**
 * What a text says of the size of orders, in Indonesian or English; nothing where it says none. In doubt it is vague: an order
 * that waits for its user's press costs less than one that is larger than they wanted.
 */
export function askedSize(text: string): AskedSize | undefined {
  const named = { percent: [] as string[], lot: [] as string[] };
  const noted =
    (kind: keyof typeof named) =>
    (_: string, ...found: unknown[]) => {
      named[kind].push(...found.slice(0, -2).filter((one) => typeof one === "string"));
      return " # ";
    };
  const rest = text
    .toLowerCase()
    .replaceAll("’", "'")
    .replaceAll("\n", "; ")
    .replace(/(?<!\d):|:(?!\d)|[\s="*_-]+/g, " ")
    .replace(/ +/g, " ")
    .replace(CLOSED, ";")
    .replace(RISKS, noted("percent"))
    .replace(LOTS, noted("lot"))
    .replace(/ +/g, " ");
  const asked = { percent: least(named.percent), lot: least(named.lot), isVague: VAGUE.test(rest) };
  return asked.isVague || asked.percent !== undefined || asked.lot !== undefined ? asked : undefined;
}
