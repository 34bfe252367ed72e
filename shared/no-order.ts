const ANALYSIS = "anal(?:ysis|y[sz]e|isa|isis)";
const ORDER = "(?:orders?|ordernya|trades?|trading|execut(?:ed?|ion)|(?:di ?)?eksekusi)";
/** Says when or where in the market: "no trades in the Asian session", "jangan order sebelum candle menutup". */
const AT =
  "(?:(?:in|at|after|near|around|di|pada|setelah|sesudah|dekat|sekitar)(?: (?:the|sesi))* (?:asian?|london|new york|range|middle|tengah|news|berita|(?:jam|pukul) \\d+|\\d+[:.]\\d+)|(?:before|sebelum)(?: (?:the|an?|m\\d+|h\\d|d1))* candles?)";
/** An order block is a zone of the chart, and who says which orders they don't want does want others. */
const SOME = `(?:${AT}|blocks?|flow|books?|zones?|pending|limit|stop|if|when|during|above|below|against|kalau|jika|bila|saat(?! ini)|selama|melawan|di atas|di bawah|(?:without|tanpa)(?: an?)? (?:stop|sl))`;
const NOT =
  "(?:not|don't|dont|never|jangan|jgn|(?:tidak|tak|nggak|gak|ga) (?:usah|perlu|mau|ingin)|belum (?:usah|perlu|boleh))";
const PUT = "(?: (?:want|you|to|send|place|open|make|an?|any|new|ada|kirim|pasang|buka|buat))*";

const END = "(?=$|[^\\w ])";
const NO = `(?:no|without|tanpa)(?: (?:an?|any|new|real|placing|sending|opening|taking|(?:mem)?buka|(?:me)?masang|pasang|(?:me)?ngirim|kirim))*`;
/** "Hanya pantau sesi London" says when to trade. */
const REPORT = `(?:report|notify me|tell me|observe|monitor|watch${END}|lapor(?:kan|an)?|kabari|beri ?tahu|(?:pantau|memantau)(?! (?:sesi|jam)\\b))`;

const NO_ORDER = [
  `(?:only|just|hanya|cuma|cukup)(?: an?)? ${ANALYSIS}`,
  `(?<!${NOT} )(?:only|just|hanya|cuma|cukup)(?: an?)? ${REPORT}`,
  `(?:${ANALYSIS}|lapor(?:kan|an)?|notifikasi|beri ?tahu|kabari(?: (?:saya|aku))?|pantau) (?:only|saja|aja|doang)`,
  `(?:report|notify|alerts?|observe|monitor|watch|read) only${END}`,
  `(?:plan|rencana) (?:only|saja|aja|doang)(?! ${SOME}\\b)`,
  `${NO} ${ORDER}(?! ${SOME}\\b)`,
  `${NOT}${PUT} ${ORDER}(?! ${SOME}\\b)`,
  // Whoever wants to be asked first.
  `(?<!(?:${NOT}(?: (?:need|have) to)?|no need to|tanpa) )(?:ask me (?:first|before)|wait for my (?:approval|ok|okay|yes)|tanya(?:kan)?(?: (?:ke|kepada|pada))?(?: (?:saya|aku))? (?:dulu|sebelum)|tunggu (?:persetujuan|izin) (?:saya|aku))`,
  "(?:before|until|unless) i (?:say|agree|approve|confirm)|(?:sebelum|sampai|kecuali) (?:saya|aku) (?:setuju|izinkan|bilang)",
].map((words) => new RegExp(`\\b(?:${words})\\b`));

const ENTRY =
  "(?:(?:take|enter|ambil|masuk)(?: (?:an?|any|the))* )?(?:posisi(?: baru)?|positions?|trades?|pasar|market|entry|entri|masuk|enter|(?:buy|beli)(?:/| (?:or|and|atau|dan) )(?:sell|jual))";
const IF = "(?:kalau|jika|bila|apabila|saat(?! ini)|selama|if|when|while)";
const NO_NEW = `(?=no|without|tanpa)(?<!\\b(?:are|have|has|with|${IF}\\b[^,.:;!?]*) )${NO} (?:entry|entries|entri|entering(?: the market)?|positions?|posisi)(?: baru)?`;
const SAID = `(?:${END}| (?:dulu|sekarang|saat ini|apa ?pun|now|yet|please|anything)\\b| (?:lagi|hari ini|ya|any ?more|at all|for now|today)${END})`;
/**
 * Many a rule for entries says when there should be none: "jangan entry di tengah range", "if the spread is wide, don't
 * enter". So these words count only where they end what is said, in a sentence without a condition before them, unless it
 * is one for being told: "kalau ada setup, kabari saya, jangan entry".
 */
const NO_ENTRY = new RegExp(
  `\\b(?:${NOT}${PUT} ${ENTRY}|${NO_NEW})(?=${SAID})(?<!(?:^|[^\\w ] ?|\\b(?:dan|tapi|and|but) )${IF}\\b(?![^.;!?]*\\b${REPORT}\\b)[^.;!?]*)`,
);

const plain = (text: string) => text.replace(/[\s"*_-]+/g, " ").trim();

/**
 * Whether a request says that no order is wanted, or none without its user's yes, in Indonesian or English. Where that is in
 * doubt it does: an order that waits for its user's press costs less than one that they didn't want.
 */
export function wantsNoOrder(request: string): boolean {
  const said = request.toLowerCase().replaceAll("’", "'");
  const whole = plain(said);
  const lines = said.split("\n").map(plain);
  return (
    [whole, ...lines].some((text) => NO_ORDER.some((words) => words.test(text))) ||
    lines.some((line) => NO_ENTRY.test(line))
  );
}
