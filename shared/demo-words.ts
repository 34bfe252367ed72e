/**
 * Builds two patterns for one answer: refusals of a demo are cut from the text first, then what
 * remains is searched for a demo or a refused real account.
 */
const DEMO =
  "(?:demo(?:nya)?|paper trad(?:e|es|ing)|(?:practice|virtual|play|fake) (?:account|money)|akun (?:latihan|virtual|simulasi)|uang (?:virtual|mainan))";
const REAL = "(?:real|live|asli|sungguhan|beneran|nyata)";
const NOT =
  "(?:not|don't|dont|no|never|without|instead of|rather than|isn't|bukan(?:nya)?|jangan|jgn|tanpa|tidak|tak|nggak|gak|ga|selain)";
const USE =
  "(?: (?:on|in|with|for|use|using|trade|a|an|my|the|this|it|is|di|ke|pada|untuk|dengan|pakai|memakai|(?:meng)?gunakan|akun|ini))*";
/**
 * Lets a bare "real" count only where the phrase ends, so "in real consolidation" is passed over.
 */
const END = "(?=$|[^\\w' ]| (?:yet|now|please|until|first|but|dulu|saja|aja|ya|tapi|sebelum|sampai)\\b)";

/**
 * Takes the negation out too: "bukan di akun demo, di akun real saja" keeps only ", di akun real
 * saja", which no longer refuses anything.
 */
const NOT_DEMO = new RegExp(`\\b${NOT}${USE} ${DEMO}\\b`, "g");
const FOR_DEMO = new RegExp(
  `\\b(?:${DEMO}\\b|${NOT}(?: [\\w']+){0,6}? (?:${REAL} (?:accounts?|one)\\b|akun(?: yang)? ${REAL}\\b|(?:di|ke|on|in|pakai|go|trade)(?: (?:the|my|yang))* ${REAL}${END}))`,
);

/** Whether somebody speaks of a demo account, or wants no real one, in Indonesian or English. In doubt they do. */
export const speaksOfDemo = (text: string): boolean =>
  FOR_DEMO.test(
    text
      .toLowerCase()
      .replaceAll("’", "'")
      .replace(/[\s"*_-]+/g, " ")
      .replace(NOT_DEMO, " "),
  );
