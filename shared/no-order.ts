const ANALYSIS = "anal(?:ysis|y[sz]e|isa|isis)";
const ORDER = "(?:orders?|ordernya|trades?|trading|execut(?:ed?|ion)|(?:di ?)?eksekusi)";
/** An order block is a zone of the chart, and who says which orders they don't want does want others. */
const SOME =
  "(?:blocks?|flow|books?|zones?|pending|limit|stop|if|when|during|above|below|against|kalau|jika|bila|saat(?! ini)|selama|melawan|di atas|di bawah|(?:without|tanpa)(?: an?)? (?:stop|sl))";
const NOT = "(?:not|don't|dont|never|jangan|(?:tidak|tak|nggak|gak|ga) (?:usah|perlu|mau|ingin))";
const PUT = "(?: (?:want|you|to|send|place|open|make|an?|any|new|ada|kirim|pasang|buka|buat))*";

const NO_ORDER = [
  `(?:only|just|hanya|cuma|cukup)(?: an?)? ${ANALYSIS}`,
  `${ANALYSIS} (?:only|saja|aja|doang)`,
  `(?:plan|rencana) (?:only|saja|aja|doang)(?! ${SOME}\\b)`,
  `(?:no|without|tanpa)(?: (?:an?|any|new|real))* ${ORDER}(?! ${SOME}\\b)`,
  `${NOT}${PUT} ${ORDER}(?! ${SOME}\\b)`,
  // Whoever wants to be asked first.
  `(?<!(?:${NOT}(?: (?:need|have) to)?|no need to|tanpa) )(?:ask me (?:first|before)|wait for my (?:approval|ok|okay|yes)|tanya(?:kan)?(?: (?:ke|kepada|pada))?(?: (?:saya|aku))? (?:dulu|sebelum)|tunggu (?:persetujuan|izin) (?:saya|aku))`,
  "(?:before|until|unless) i (?:say|agree|approve|confirm)|(?:sebelum|sampai|kecuali) (?:saya|aku) (?:setuju|izinkan|bilang)",
].map((words) => new RegExp(`\\b(?:${words})\\b`));

const ENTRY =
  "(?:(?:take|enter|ambil|masuk)(?: (?:an?|any|the))* )?(?:posisi(?: baru)?|positions?|trades?|pasar|market|entry|entri|masuk|enter|(?:buy|beli)(?:/| (?:or|and|atau|dan) )(?:sell|jual))";
const IF = "(?:kalau|jika|bila|apabila|saat(?! ini)|selama|if|when|while)";
/**
 * Many a rule for entries says when there should be none: "jangan entry di tengah range", "if the spread is wide, don't
 * enter". So these words count only where they end what is said, in a sentence without a condition before them.
 */
const NO_ENTRY = new RegExp(
  `\\b${NOT}${PUT} ${ENTRY}(?=$|[^\\w ]| (?:dulu|sekarang|saat ini|apa ?pun|now|yet|please|anything)\\b)(?<!(?:^|[^\\w ] ?|\\b(?:dan|tapi|and|but) )${IF}\\b[^.;!?]*)`,
);

const plain = (text: string) => text.replace(/[\s"*_-]+/g, " ").trim();

/**
 * Whether a request says that no order is wanted, or none without its user's yes, in Indonesian or English. Where that is in
 * doubt it does: an order that waits for its user's press costs less than one that they didn't want.
 */
export function wantsNoOrder(request: string): boolean {
  const said = request.toLowerCase().replaceAll("’", "'");
  const whole = plain(said);
  return NO_ORDER.some((words) => words.test(whole)) || said.split("\n").some((line) => NO_ENTRY.test(plain(line)));
}
