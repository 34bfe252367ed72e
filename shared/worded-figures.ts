/**
 * Rewrites amounts spelled out in English or Indonesian as figures where one of the given units
 * belongs to them. The word tables serve both halves of the work: their keys build the pattern
 * that finds an amount, and their values let amountOf work it out, so a word added to a table is
 * both found and counted. withFigures joins the two for one set of units.
 */
const numbered = (from: number, words: string) => words.split(" ").map((word, index) => [word, from + index] as const);

/**
 * A word's place in its string is its value, so the order must stay; the tens start at 2 and are
 * multiplied by 10.
 */
const COUNTS = new Map([
  ...numbered(0, "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen"),
  ...numbered(16, "sixteen seventeen eighteen nineteen"),
  ...numbered(0, "nol satu dua tiga empat lima enam tujuh delapan sembilan sepuluh sebelas"),
  ...numbered(2, "twenty thirty forty fifty sixty seventy eighty ninety").map(([word, n]) => [word, n * 10] as const),
]);
/** What they make of the count before them. */
const SCALES = new Map([
  ["belas", (count: number) => count + 10],
  ["puluh", (count: number) => count * 10],
  ...["hundred", "ratus", "seratus"].map((word) => [word, (count: number) => (count || 1) * 100] as const),
]);
const SHARES = new Map(
  Object.entries({
    2: "half 1/2 setengah separuh separo",
    3: "third thirds 1/3 sepertiga pertiga",
    4: "quarter quarters 1/4 seperempat perempat",
    5: "fifth fifths 1/5 seperlima perlima",
    10: "tenth tenths sepersepuluh persepuluh",
    100: "hundredth hundredths seperseratus perseratus",
  }).flatMap(([parts, words]) => words.split(" ").map((word) => [word, 1 / Number(parts)] as const)),
);
/** "One and a half", "satu setengah"; but "one half". */
const ADDED = /\b(?:and|setengah|seper(?:empat|tiga))\b/;
const POINT = /^(?:point|comma|koma)$/;

const SHARE = `(?:${[...SHARES.keys()].join("|")})`;
const WORD = `(?:${[...COUNTS.keys(), ...SCALES.keys()].join("|")}|${SHARE})`;
const AMOUNT = `${WORD}(?:[ -](?:(?:and|of|an?|dari|point|comma|koma) ){0,2}(?:${WORD}\\b|\\d+(?:[.,]\\d+)?)){0,6}`;

function amountOf(words: string): number {
  const counts: number[] = [];
  // Decides whether a share is added or multiplied: "two and a half" is 2 + 0.5 = 2.5, "three
  // quarters" is 3 * 0.25 = 0.75.
  const adds = ADDED.test(words);
  let [share, decimals] = [1, 0];
  // In "dua puluh lima", puluh takes the 2 off the list and puts back 20, then 5 joins it: 25.
  // "One point two five" gives 1 + 2/10 + 5/100 = 1.25. Joining words such as "of" match no branch
  // and are passed over.
  for (const word of words.split(/[ -]/)) {
    const scaled = SCALES.get(word);
    const part = SHARES.get(word);
    const count = COUNTS.get(word) ?? Number(word.replace(",", "."));
    if (POINT.test(word)) decimals = 1;
    else if (scaled) counts.push(scaled(counts.pop() ?? 0));
    else if (part && adds && counts.length > 0) counts.push(part);
    else if (part) share *= part;
    else if (!Number.isNaN(count)) counts.push(decimals > 0 ? count / 10 ** decimals++ : count);
  }
  // A share alone, like "half", has no count and is taken of 1.
  const sum = counts.length > 0 ? counts.reduce((all, one) => all + one, 0) : 1;
  // Six places cut off floating-point noise; a third becomes 0.333333.
  return Number((sum * share).toFixed(6));
}

/**
 * A text, in one spelling, with the amounts of these units in figures: "half a percent" is "0.5 percent". "Half lot" stays, as
 * that may be half of whatever is usual.
 */
export function withFigures(units: string): (text: string) => string {
  const unit = `(?:(?: of)?(?: an?)?| dari) ?(${units})`;
  // The lookahead serves the first end of a range, whose unit stands only behind the second: "one
  // to two percent" becomes "1 to 2 percent".
  const amounts = new RegExp(
    `\\b(?!${SHARE} lots?\\b)(?:an? )?(${AMOUNT})(?:${unit}|(?= (?:to|or|sampai|hingga|atau) (?:${AMOUNT}|[\\d.,]+) ?(?:${units})))`,
    "g",
  );
  return (text) =>
    text.replace(amounts, (_, words: string, of?: string) => `${amountOf(words)}${of === undefined ? "" : ` ${of}`}`);
}
