const FIGURE = "(\\d+(?:[.,]\\d+)?) ?(?:%|percent|persen)";
const RISK = "(?:risk(?:ing)?|r[ei]siko)";
const MOST = "(?:of|at|to|is|only|just|up|most|max(?:imum)?|maks(?:imal)?|sebesar|hanya|cuma|per|trade|order|posisi)";
const BESIDE = new RegExp(`\\b${RISK}(?: ${MOST})* ${FIGURE}|\\b${FIGURE}(?: ${MOST})* ${RISK}\\b`, "g");

/** The risk in percent that a request names, in Indonesian or English; none where it names several. */
export function askedRisk(request: string): number | undefined {
  const said = request.toLowerCase().replace(/[\s:="*_]+/g, " ");
  const named = [...said.matchAll(BESIDE)].map(([, after, before]) => Number((after ?? before).replace(",", ".")));
  return new Set(named).size === 1 && named[0] > 0 ? named[0] : undefined;
}
