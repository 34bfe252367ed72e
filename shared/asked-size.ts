import { leftAbove } from "./no-order.ts";
import {
  AMOUNT,
  CURRENCY,
  EACH,
  FIGURE,
  inFigures,
  LINK,
  LOSS,
  MARKET,
  MONEY,
  MOST,
  NOT_MARKET,
  NUMBER,
  OF_MARKET,
  PERCENT,
  RISK,
} from "./size-figures.ts";
import { spelled } from "./spelled.ts";

/** Those that people write as plain figures. */
type Currency = "USD" | "EUR";

/** What somebody's words say of the size of orders. */
export interface AskedSize {
  /** The smallest risk that they name, in percent of the equity. */
  percent?: number;
  /** The smallest lot that they name. */
  lot?: number;
  /** The smallest loss that they name in each currency. */
  money?: Partial<Record<Currency, number>>;
  /** They want the smallest lot that there is. */
  isLeast?: true;
  /** They want to be asked above a size, which is among those here. */
  asksAbove?: true;
  /** What they name so in money, where that may be a price as well. */
  prices?: readonly number[];
  /** A figure is meant for all that is open together. */
  isTotal?: true;
  /** They say what no figure tells here: "half the size", "smaller". */
  isVague: boolean;
}

const END =
  "(?= ?(?:$|[^\\w ])| (?:and|then|from now|please|for|on|in|now|today|dan|mulai|untuk|di|saja|dulu|sekarang)\\b)";

const CAPITAL =
  "(?:(?:of|dari) )?(?:(?:the|my) ){0,2}(?:account|equity|balance|capital|funds|akun|ekuitas|saldo|modal)";
const USE = `(?:${MOST}|use|using|with|size|keep it (?:under|below)|pakai|dengan|sebesar|ukuran)`;

const ENTER = "(?:go|trade|start|enter|buy|beli|masuk|main)";
const TAKE = `(?:${ENTER}|take|open|order|sell|use|jual|ambil|buka|pasang|coba|mulai|pakai)`;

/** A plain risk in percent. */
const RISKS = new RegExp(
  [
    `\\b${LOSS}(?: ${LINK}){0,6} (?:${NUMBER} (?:(?:to|or|sampai|hingga) )?)?${FIGURE}`,
    `${FIGURE}(?: ${LINK}){0,6} ${LOSS}`,
    `${FIGURE} (?:${CAPITAL}|(?:per|each|every|tiap|setiap) ?${EACH}?)\\b`,
    `\\b${OF_MARKET}${USE} ${FIGURE}${NOT_MARKET}`,
    `(?<=(?:^|[,;.(]) ?)${FIGURE}(?:${END}| ${MOST}\\b)`,
  ].join("|"),
  "g",
);
const NO_LOT = `(?![.,]?\\d| ?(?:${PERCENT}|${CURRENCY}))`;
const LOTS = new RegExp(
  [
    `(${NUMBER}) ?lots?\\b`,
    `\\blots?(?: sizes?)?(?: (?:${LINK}|min(?:imum|imal)?)){0,6} (${NUMBER})${NO_LOT}`,
    // "No big lots, 0.01 only."
    `(?<=\\b(?:(?:small|tiny|big) lots?|lots? (?:yang |jangan (?:terlalu )?)?(?:kecil|besar))(?: saja)?[,:(]? ?)(0?[.,]\\d+)${NO_LOT}(?:${END}|(?= ${MOST}\\b))`,
    // So small a figure alone is one of lots: "only 0.01 from now on", "buy pullbacks, 0.01 each".
    `\\b${OF_MARKET}(?:${USE}|${TAKE}|(?:stay|keep(?: it)?) (?:under|below|at)|volume|sizes?(?: is)?) (0?[.,]0\\d+)${NO_LOT}${END}`,
    `(?:^|[,;.!?]|\\b(?:from now on|make it|mulai sekarang|jadi|masing)) ?(0?[.,]0\\d+)${NO_LOT}(?:${END}|(?= (?:${MOST}|${EACH}|is enough|will do)\\b))`,
    `(?<![\\d.,])${OF_MARKET}(0?[.,]0\\d+)(?= each${END})`,
  ].join("|"),
  "g",
);

/** A plain loss in money. */
const LOSSES = new RegExp(
  `\\b${LOSS}(?: ${LINK}){0,6} ${AMOUNT}${NOT_MARKET}|${AMOUNT}(?: ${LINK}){0,6} ${LOSS}\\b`,
  "g",
);

/** Parts that are closed: "take half at the first target", "close 50% at 1R". */
const PART = `(?:half|(?:a|one) (?:half|third|quarter)|part(?:ial)?s?|some|${NUMBER} ?${PERCENT}|setengah|separuh|sebagian|seperempat)`;
const CLOSED = new RegExp(
  `\\b(?:(?:clos(?:e|ing)|exit|bank|secure|lock(?: in)?|trim|scale out|tutup|amankan|cairkan)(?: (?:of|off|out)){0,2} ${PART}[^,;.!?]*|(?:take|sell|ambil|jual) ${PART}(?: (?:of|off|the|my|it|position|posisi|profits?|untung|cuan)){0,5}(?<!\\b(?:take|ambil) \\w+ (?:position|posisi)) (?:off|out|at|when|di|saat|pada|profits?|untung|cuan)\\b[^,;.!?]*)`,
  "g",
);

const PARTS =
  "(?:1/[2-5]|half|halves|halve|a (?:third|quarter|tenth)|quarter|double|triple|twice|setengah|separuh|separo|sepertiga|seperempat|dua kali|dobel|gandakan)";
const SMALLER =
  "(?:smaller|smallest|minimum|tiny|bigger|larger|lighter|less|reduced?|lower|cut|increase|raise|kurangi|kecilkan|perkecil|turunkan|besarkan|perbesar|naikkan|lebih (?:kecil|besar|sedikit))";
const OF = "(?: (?:of|the|my|your|an?|usual|normal|its|that|this|in|down)){0,5}";
const SIZE = `(?:(?<!${MARKET} )sizes?(?! of (?:the|a|its) ${MARKET})|stakes?|exposure|positions?|ukuran|posisi|modal|${RISK})`;
const SMALL = "(?:small|tiny|(?:a )?little|a bit|kecil|terkecil|sedikit)";
const BIG = "(?:big|large|huge|heavy|besar)";
const MUCH = "(?:all|much|little|a lot of|semua|banyak|habiskan)";
/** "Buy a little above the high". */
const NOT_WHERE = "(?! (?:di (?:atas|bawah)|above|below|under|over|higher|lower)\\b)";
const IN = "(?: (?:in|it|gold|emas|with|dengan|dari|just|only|hanya|posisi|order)){0,3}";
/** Where words end that say no more than this: no "small, clean pullbacks". */
const ALONE = "(?=(?:,? (?:please|saja|dulu|now|sekarang))+\\b| ?(?:$|[.;!?]))";
const SETUPS = "(?! (?:setups?|entr(?:y|ies)|trades?|zones?|areas?|levels?|ideas?))";

const WHOLE = "(?:lots?|sizes?|positions?|stakes?|amounts?|ukuran|posisi)";
const POSSIBLE = "(?: (?:possible|available|allowed|trade|trading)){0,2}";
/** The smallest lot that there is, with its figure where that is told besides: "the smallest lot (0.01)". */
const LEAST = new RegExp(
  `\\b${OF_MARKET}(?:(?:smallest|tiniest)${POSSIBLE} (?:${WHOLE}|order|trade)|min(?:imum|imal)?${POSSIBLE} ${WHOLE}|lowest${POSSIBLE} lots?|${WHOLE}(?: sizes?)? (?:yang |at the )?(?:paling (?:kecil|minimal)|terkecil|min(?:imum|imal)?)|order (?:yang )?(?:paling kecil|terkecil)|lot (?:terendah|paling rendah)|(?:${WHOLE} ){0,2}(?:as small as possible|sekecil mungkin))\\b(?: sizes?\\b)?(?! (?:of|dari) (?:(?:the|a|an|its) )?(?:\\d|${MARKET}\\b))(?:[ ,:(]+(0?[.,]\\d+)(?!\\d)(?: ?lots?\\b)?)?(?! ?\\d)`,
  "g",
);

/** A small size, as whoever adds its figure has told it: "keep it small, 0.02 lots is plenty". */
const LITTLE = [
  "\\b(?:small|tiny) (?:orders?|trades?|entries|positions?|amounts?|ones|buys|sells)\\b|(?:^|[,;.!?]) ?yang kecil (?:saja|dulu)\\b",
  "\\bsmall sizes?\\b|\\bkeep (?:it|them) (?:small|tiny|light)\\b",
  `\\bkeep${OF} (?:\\w+ )?(?:${SIZE}|orders|trades|entries)(?: \\w+)? (?:low|small|tiny|light)\\b`,
  "\\b(?:small|tiny) lots?\\b|\\blots? (?:yang )?kecil\\b",
  `\\b${TAKE}${IN} ${SMALL}${NOT_WHERE}${END}`,
  `\\b${OF_MARKET}(?:ukuran|posisi|orders?|entri|modal)(?: (?:yang|paling)){0,2} kecil${END}`,
  `\\b(?:${RISK}|volume) (?:kecil|rendah|sedikit) (?:saja|dulu)\\b|\\b(?:low|small) risk (?:only|please)\\b`,
  `(?:\\b${OF_MARKET}(?:lots? )?(?:jangan(?: sampai)?|don't|never|nothing)|(?:^|[,;.!?]|\\b(?:${SIZE}|orders?|lot)) ?(?:not?|tidak(?: boleh| usah)?))(?: (?:an?|${TAKE}|${SIZE}|terlalu|too|so|that|be|put in|orders?|lot|gold|emas)){0,4} (?:${BIG}(?: (?:positions?|posisi|orders?|risiko|lots?))?|much|banyak)${END}`,
  `(?:^|[,;.!?]) ?(?:(?:only|just|jauh|sedikit|hanya) ){0,3}${SMALL}${ALONE}(?! di (?:tp|target))`,
];
const LITTLE_BEFORE = `(?:${LITTLE.join("|")})(?: (?:saja|dulu|only|please))*[,.:(]? ?(?:(?:${LINK}|with|at|so|dengan|jadi|pakai) ){0,3}`;
const LITTLE_BEHIND = `(?: (?:${LINK}|enough|plenty)){0,3} ?(?:[,.]? |(?=[,.]))(?:(?:and|so|please|just|dan|jadi) )?(?:${LITTLE.join("|")})(?:${ALONE}|(?=,))`;
const IN_FIGURES = new RegExp(`${LITTLE_BEFORE}#(?:${LITTLE_BEHIND})?|#${LITTLE_BEHIND}`, "g");
const TOTAL = /\btotal\b/;

/** What a price or a gain stands behind: any other money is what somebody puts in. */
const NO_STAKE =
  "(?:at|by|up|down|above|below|over|under|within|every|tiap|setiap|near|around|to|from|between|and|past|after|until|if|entry|(?:buy|sell) (?:limit|stop)|aim for|reach\\w*|hits?|touch\\w*|breaks?|make|earn|win|lock in|di|ke|atas|bawah|dari|sekitar|sampai|setelah|dan|sentuh|tembus|capai|cuan|untung)";

/** Whatever else is about the size. Plain figures stand as "#" by now. */
const VAGUE = [
  ...LITTLE,
  // Lots without a figure; "a lot" and "lots of" are none.
  "\\b(?:(?<!\\ba )lot|lot sizes?|(?<=\\b(?:micro|mini|small|smaller|fewer|less|big|bigger) )lots)\\b(?! of\\b)",
  `\\b${PARTS}(?: of)? a lot\\b`,
  // Money.
  `\\b${LOSS}(?: ${LINK}){0,6} (?:${MONEY}|${NUMBER}(?![\\d.,]*(?: ?(?:pips?|points?|poin|atr|r|x|bars?|candles?|in a row|times|kali|/|-|menit|jam|\\d)\\b|:)))`,
  `\\b${LOSS}(?: \\w+){1,4} (?:dollars?|dolar|bucks|euros?|rupiah|ribu|juta)\\b`,
  `\\b${OF_MARKET}${USE} ${MONEY}${NOT_MARKET}`,
  `(?=${MONEY}(?![.,]?\\d| (?:minutes?|menit|hours?|jam|news|pairs?)\\b)${NOT_MARKET})(?<!\\b${NO_STAKE} ?|[\\w/:+@]|[\\d@] )${OF_MARKET}`,
  `${MONEY} (?:${MOST}|${EACH})\\b${NOT_MARKET}`,
  // What changes a plain figure.
  "# (?:(?:of|the|my|dari) )*(?:usual|normal|biasa)\\b",
  "# (?:per|for (?:each|every)|untuk (?:tiap|setiap)) ?[$#\\d]",
  // A part of the size, or another one.
  `\\b(?:${PARTS}|${SMALLER})${OF} ${SIZE}\\b${SETUPS}`,
  `\\b(?:(?:${PARTS}|smaller|bigger)${OF} (?:orders?|trades|entries|positions))\\b`,
  `\\b(?:${SIZE}|orders?|trades?|entr(?:y|ies)|entri)(?: (?:is|are|be|should|to|in|by|yang|jadi|much|a bit)){0,4} (?:smaller|bigger|larger|half|double|small|tiny|too (?:big|large|much)|(?:lebih|terlalu) (?:kecil|besar)|setengah|separuh|di(?:kurangi|kecilkan|perkecil|gandakan))${END}`,
  `\\b${RISK}(?: ${LINK}){0,6} (?:bit less|much less|less|(?:very )?little|bit|${PARTS})\\b`,
  `\\b${OF_MARKET}(?:${PARTS}|${NUMBER} ?${PERCENT})(?: (?:of|the|my|dari))* (?:usual|normal|sizes?|ukuran|biasa)\\b`,
  `\\b${ENTER}${IN} (?:(?!twice|dua kali)${PARTS}|smaller|big(?:ger)?|light(?:er)?|lebih kecil)${END}`,
  `\\b${MUCH}(?: (?:of|my|the)){0,2} (?:money|uang|modal)\\b|\\b(?:uang|modal|akun saya) (?:kecil|sedikit)\\b|\\baccount is small\\b|\\b(?:hemat|boros|overdo)\\b`,
  `(?:^|[,;.!?]) ?(?:(?:only|just|much|a bit|jauh|sedikit|hanya) ){0,3}(?:smaller|bigger|half|too (?:big|large|much)|(?:lebih|terlalu) besar|lebih kecil|setengah|separuh)${END}(?! di (?:tp|target))`,
  `\\b(?:make (?:it|them) (?:smaller|bigger|half)|halve (?:it|them)|(?:kecilkan|perkecil|kurangi)(?: (?:order|entri))?${END})`,
  `(?:^|[,;.!?]|\\b(?:trade|buy|sell|risk|use|with|only|just)) ?(?:${PARTS} as much|less money)\\b`,
  "\\b(?:position|order|trade|entry) siz(?:e|es|ing)\\b|\\bsize (?:up|down)\\b|\\bukuran (?:posisi|order|entr[yi])",
].map((words) => new RegExp(words));

const IN_PERCENT = new RegExp(PERCENT);
const IN_LOTS = /lots?$/;
const IN_MONEY = new RegExp(`^${AMOUNT}$`);

const least = (named: readonly string[]): number | undefined =>
  named.length > 0 ? Math.min(...named.map((text) => Number(text.replace(",", ".")))) : undefined;

/**
 * What a text says of the size of orders, in Indonesian or English; nothing where it says none. In doubt it is vague: an order
 * that waits for its user's press costs less than one that is larger than they wanted.
 */
export function askedSize(text: string): AskedSize | undefined {
  const named = { percent: [] as string[], lot: [] as string[] };
  let [isLeast, isTotal] = [false, false];
  const noted =
    (kind: keyof typeof named) =>
    (said: string, ...found: unknown[]) => {
      isTotal ||= TOTAL.test(said);
      named[kind].push(...found.slice(0, -2).filter((one) => typeof one === "string"));
      return " # ";
    };
  const money: NonNullable<AskedSize["money"]> = {};
  const notedLoss = (said: string) => {
    isTotal ||= TOTAL.test(said);
    const currency = /€|eur/.test(said) ? "EUR" : "USD";
    const amount = least(said.match(new RegExp(NUMBER, "g")) ?? []) ?? 0;
    money[currency] = Math.min(amount, money[currency] ?? amount);
    return " # ";
  };
  const notedLeast = (said: string, ...found: unknown[]) => {
    isLeast = true;
    return noted("lot")(said, ...found);
  };
  const plain = spelled(text)
    .replaceAll("\n", "; ")
    .replace(/(?<!\d):|:(?!\d)|[\s="*_-]+/g, " ")
    .replace(/ +/g, " ");
  const above = { asks: false, isUnread: false, prices: [] as number[] };
  /** Takes the sizes from which on they want to be asked out of a sentence. */
  const withoutAbove = (sentence: string) => {
    const found = leftAbove(sentence);
    if (!found) return sentence;
    above.asks = true;
    above.isUnread ||= found.sizes.length === 0;
    return found.sizes.reduce((left, size) => {
      const figure = least(size.match(new RegExp(NUMBER, "g")) ?? []) ?? 0;
      if (IN_PERCENT.test(size)) named.percent.push(`${figure}`);
      else if (IN_LOTS.test(size)) named.lot.push(`${figure}`);
      else if (IN_MONEY.test(size)) notedLoss(size);
      else above.isUnread = true;
      if (found.prices.includes(size) && IN_MONEY.test(size)) above.prices.push(figure);
      return left.replace(size, "#");
    }, sentence);
  };
  const figured = inFigures(plain)
    .split(/(?<=[.;!?])(?= |$)/)
    .map(withoutAbove)
    .join("")
    .replace(CLOSED, ";")
    .replace(RISKS, noted("percent"))
    .replace(LOSSES, notedLoss)
    .replace(LEAST, notedLeast)
    .replace(LOTS, noted("lot"))
    .replace(/ +/g, " ");
  // A text without figures is spared the slowest look.
  const rest = figured.includes("#") ? figured.replace(IN_FIGURES, "#") : figured;
  const asked = {
    percent: least(named.percent),
    lot: least(named.lot),
    ...(Object.keys(money).length > 0 && { money }),
    ...(isLeast && { isLeast }),
    ...((isTotal || /# (?:in )?total\b|\btotal(?: of)? #/.test(rest)) && { isTotal: true as const }),
    ...(above.asks && { asksAbove: true as const }),
    ...(above.prices.length > 0 && { prices: above.prices }),
    isVague: above.isUnread || VAGUE.some((words) => words.test(rest)),
  };
  const { percent, lot, isVague } = asked;
  return isVague || isLeast || (percent ?? lot ?? asked.money) !== undefined ? asked : undefined;
}
