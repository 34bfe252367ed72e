const ANALYSIS = "anal(?:ysis|y[sz]e|isa|isis)";
const ORDER = "(?:orders?|ordernya|trades?|trading|execut(?:e|ion)|eksekusi)";
/** An order block is a zone of the chart, and who says which orders they don't want does want others. */
const SOME =
  "(?:blocks?|flow|books?|zones?|if|when|during|above|below|against|kalau|jika|bila|saat(?! ini)|selama|melawan|di atas|di bawah|(?:without|tanpa)(?: an?)? (?:stop|sl))";

const NO_ORDER = [
  `(?:only|just|hanya|cuma|cukup)(?: an?)? ${ANALYSIS}`,
  `${ANALYSIS} (?:only|saja|aja|doang)`,
  `(?:no|without|tanpa)(?: (?:an?|any|new|real))* ${ORDER}(?! ${SOME}\\b)`,
  `(?:not|don't|dont|never|jangan|(?:tidak|tak|nggak|gak|ga) (?:usah|perlu|mau|ingin))(?: (?:want|you|to|send|place|open|make|an?|any|new|ada|kirim|pasang|buka|buat))* ${ORDER}(?! ${SOME}\\b)`,
].map((words) => new RegExp(`\\b${words}\\b`));

/**
 * Whether a request to the team says that no order is wanted, in Indonesian or English. Where that is in doubt it does: an
 * order that waits for its user's press costs less than one that they didn't want.
 */
export function wantsNoOrder(request: string): boolean {
  const words = request
    .toLowerCase()
    .replaceAll("’", "'")
    .replace(/[\s"*_-]+/g, " ");
  return NO_ORDER.some((said) => said.test(words));
}
