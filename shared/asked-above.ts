import { aimOf } from "./aims.ts";
import { FIGURE, LINK, LOSS, MONEY, NOT_MARKET, NUMBER, OF_MARKET } from "./size-figures.ts";

/** From which sizes on somebody wants to be asked: "ask me above 20 dollars". */
export interface AskedAbove {
  /** Each as it is written, in figures: "20 dollars", "0.05 lots", "1%". None where the words can't be told apart. */
  sizes: readonly string[];
  /** Those that may as well be a price. */
  prices: readonly string[];
}

const AMOUNT = `(?:${MONEY}|${FIGURE}|${NUMBER} ?lots?\\b)`.replaceAll(`(${NUMBER})`, NUMBER);
const ABOUT = "(?: (?:about|an?|the|total|of|sekitar|sebesar|dari))*";
const OVER = `(?:(?:more|greater|bigger|larger|higher) than|over|above|beyond|past|exceed(?:s|ing)?|at least|>=?|lebih(?: (?:besar|tinggi|banyak))?(?: dari(?:pada)?)?|di ?atas|melebihi|melewati|lewat|minimal)${ABOUT}`;
const UNDER = `(?:(?:less|smaller|lower) than|under|below|up to|at most|max(?:imum)?|<=?|kurang dari|di ?bawah|sampai|hingga|maks(?:imal|imum)?)${ABOUT}`;
const OR_MORE = "(?: ?\\+| (?:or|and|atau) (?:more|above|over|up|lebih)\\b| ke atas\\b| plus\\b)";
const IF = "(?:if|when(?:ever)?|once|as soon as|kalau|saat|begitu)";

const FROM = new RegExp(`(?<![\\w.])${OVER} ?(${AMOUNT})${NOT_MARKET}|(${AMOUNT})${OR_MORE}|^(?:or|atau) (${AMOUNT})`);
const UP_TO = new RegExp(`(?<![\\w.])${UNDER} ?(${AMOUNT})${NOT_MARKET}`);
/** "If it could lose 20 dollars." */
const AT_RISK = new RegExp(
  `\\b${IF}\\b.*\\b(?:${LOSS}(?: ${LINK}){0,6} (${AMOUNT})${NOT_MARKET}|(${AMOUNT})(?: (?:is|are|${LINK})){0,6} ${LOSS}\\b)`,
);
const SPEAKS_OF_LOSS = new RegExp(`\\b${LOSS}\\b`);
const SPEAKS_OF_SIZE = new RegExp(AMOUNT);
const RISES =
  /\b(?:goes|gets|breaks?|reach(?:es)?|hits?|climbs?|closes?|opens|jumps?|tembus|tutup|sentuh|capai|mencapai) ?$/;
const NO_MARKET = new RegExp(`${OF_MARKET}$`);
/** "Gold is above $2000" tells a price, "gold orders above $20" a size. */
const LAST_WORDS = /(?:\S+ ){0,2}(?!(?:orders?|positions?|posisi) ?$)\S+ ?$/;

const NEGATED = /\b(?:no|not|none|nothing|never|don't|can't|jangan|tidak|dilarang)\b/;
/** "Never more than 20 dollars without asking me." */
const WITHOUT = /\b(?:without|unless|before|until|tanpa|kecuali|sebelum|sampai)\b/;
const UNASKED =
  /\b(?:without|no need|(?:don't|not) (?:need|have)|tanpa|tidak (?:usah|perlu))(?: (?:to|my|you|minta|harus))* ?(?:ask|check|confirm|approv|permission|(?:ber)?tanya|izin|konfirmasi|persetujuan)/;
const CLOSES = /\b(?:clos(?:e|ing)|exit|mov(?:e|ing)|trail|cancel|stop|berhenti|(?:men|di)?tutup|geser)\b/;
const ENTERS =
  /\b(?:buy|sell|open|enter|trade|send|go|beli|jual|buka|masuk|kirim|lanjut|jalan|eksekusi|langsung(?= saja| ?$))\b/;

const CLAUSES =
  /,(?!\d) ?| (?=(?:otherwise|else|because|since|karena|but|then|tapi|selain itu|kalau tidak|lalu|terus)\b)| (?=(?:and|or|dan|atau)\b(?! (?:more|above|over|up|lebih)(?: ?$|,| (?!than|dari|\d|[$€]))))/;
const AND = "(?:(?:and|or|but|also|dan|atau|tapi|juga) )";
/** What only says when: "if the risk is above $20", "anything over $20". */
const SAYS_WHEN = new RegExp(
  `^${AND}*(?:only )?(?:${IF}|on|before|after|during|in|at|around|for|with|every|each|all|any(?:thing)?|orders?|trades?|positions?|over|above|more than|from|risks?|loss(?:es)?|pada|selama|sebelum|setelah|di|hari|untuk|dengan|setiap|tiap|semua|apapun|yang|posisi|lebih|risiko|rugi|[$€\\d])(?=\\W|$)`,
);
/** "More than 20 dollars is too much" says no time to ask. */
const JUDGES = new RegExp(
  `^(?!${AND}*(?:only )?${IF}\\b).*${AMOUNT}.*\\b(?:is|are|was|would|too|enough|terlalu|cukup|sudah)\\b`,
);
/** Who asks to be asked "on Fridays" has said when. */
const SAYS_ELSE_WHEN = new RegExp(
  `\\b(?:${IF}|on|during|around|pada|selama|hari|(?:before|sebelum)(?: the)? (?:news|berita|open|close|london|new york|asian?|\\w+day|\\d))\\b`,
);
const JOINED = new RegExp(`^${AND}`);
const ELSE =
  /^(?:but |tapi )?(?:otherwise|else|(?:above|over|beyond|more than) (?:that|this|it)|anything (?:more|above|over|else)|selain itu|kalau tidak|(?:di ?atas|lebih dari|lebih) itu|lebih(?! (?:dari|besar|tinggi|banyak|\d)))\b/;

/** What begins to tell of the other orders: "otherwise | go ahead", "if it is less | go ahead". */
const OF_OTHERS = new RegExp(
  `${ELSE.source}|^${AND}*${IF} (?:(?:it|it's|is|the|risk|loss|rugi|risiko) )*(?:less|lower|smaller|below|under|not|kurang|di ?bawah|lebih kecil)\\b(?:(?: than| dari)? (?:that|this|it|itu|segitu)\\b)?`,
);

interface Clause {
  said: string;
  asks: boolean;
  /** It speaks of more than some amount, of whatever. */
  isAbove: boolean;
  /** That amount, where it may be an order's. */
  size?: string;
  isPrice: boolean;
}

function readClause(said: string, asks: boolean): Clause {
  const isLoss = SPEAKS_OF_LOSS.test(said);
  const found = FROM.exec(said) ?? AT_RISK.exec(said);
  const before = said.slice(0, found?.index);
  const isAbove = found !== null && (!NEGATED.test(before) || WITHOUT.test(said.slice(found.index)));
  const isMarket =
    !isLoss &&
    (RISES.test(before) || !NO_MARKET.test(before) || aimOf(LAST_WORDS.exec(before)?.[0] ?? "").instruments.length > 0);
  const size = isAbove && !isMarket && !CLOSES.test(said) ? found.slice(1).find((one) => one) : undefined;
  return { said, asks, isAbove, size, isPrice: !isLoss };
}

/** The clause that says from which size on another one asks. */
function conditionOf(clauses: readonly Clause[], at: number): Clause | undefined {
  const [last, clause, next, after] = [clauses[at - 1], ...clauses.slice(at)] as const;
  if (clause.size) return clause;
  const free = last && ELSE.test(clause.said) ? UP_TO.exec(last.said)?.[1] : undefined;
  if (free) return { ...last, size: free };
  if (SAYS_ELSE_WHEN.test(clause.said)) return undefined;
  const saysWhen = (one?: Clause) => one?.size && !one.asks && SAYS_WHEN.test(one.said) && !JUDGES.test(one.said);
  if (saysWhen(last)) return last;
  return saysWhen(next) && !JOINED.test(next.said) && (!after || ELSE.test(after.said)) ? next : undefined;
}

/**
 * From which sizes on a sentence, with its amounts in figures, wants its user to be asked; nothing where it names none. `asks`:
 * whether words want that at all. Whoever wants to be asked for another reason, too, is in doubt.
 */
export function askedAbove(sentence: string, asks: (said: string) => boolean): AskedAbove | undefined {
  const text = sentence.trim();
  if (!SPEAKS_OF_SIZE.test(text)) return undefined;
  const told = (found: readonly Clause[]) => ({
    sizes: found.flatMap(({ size }) => size ?? []),
    prices: found.flatMap(({ size, isPrice }) => (size && isPrice ? [size] : [])),
  });
  if (!asks(text)) {
    const free = UNASKED.test(text) ? UP_TO.exec(text)?.[1] : undefined;
    return free ? told([{ ...readClause(text, false), size: free }]) : undefined;
  }
  const clauses = text.split(CLAUSES).map((said) => readClause(said.trim(), asks(said)));
  const conditions = clauses.flatMap((clause, at) => (clause.asks ? [conditionOf(clauses, at)] : []));
  const isElse = clauses.some(({ said, asks, size }, at) => {
    const isOfOthers = OF_OTHERS.test(said);
    const told = isOfOthers ? said.replace(OF_OTHERS, "").trim() || (clauses[at + 1]?.said ?? "") : said;
    if (isOfOthers && UNASKED.test(told)) return false;
    return (
      (isOfOthers && NEGATED.test(told)) ||
      (!asks &&
        !conditions.some((one) => one?.said === said) &&
        !size &&
        (clauses[at - 1]?.asks || clauses[at + 1]?.asks) &&
        SAYS_WHEN.test(said) &&
        !ENTERS.test(told))
    );
  });
  const found = conditions.filter((one) => one !== undefined);
  if (found.length > 0 && found.length === conditions.length && !isElse) {
    const others = clauses.filter((one, at) => one.size && clauses[at - 1]?.asks && JOINED.test(one.said));
    return told([...found, ...others]);
  }
  return clauses.some(({ isAbove }) => isAbove) ? told([]) : undefined;
}
