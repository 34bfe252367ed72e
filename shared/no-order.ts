const ANALYSIS = "anal(?:ysis|y[sz]e|isa|isis)";
const ORDER = "(?:orders?|ordernya|trades?|trading|execut(?:ed?|ion)|(?:di ?)?eksekusi)";
/** Says when or where in the market: "no trades in the Asian session", "jangan order sebelum candle menutup". */
const AT =
  "(?:(?:in|at|after|near|around|di|pada|setelah|sesudah|dekat|sekitar)(?: (?:the|sesi))* (?:asian?|london|new york|range|middle|tengah|news|berita|(?:jam|pukul) \\d+|\\d+[:.]\\d+)|(?:before|sebelum)(?: (?:the|an?|m\\d+|h\\d|d1))* candles?)";
/** An order block is a zone of the chart, and who says which orders they don't want does want others. */
const SOME = `(?:${AT}|blocks?|flow|books?|zones?|pending|limit|stop|if|when|during|above|below|against|kalau|jika|bila|saat(?! ini)|selama|melawan|di atas|di bawah|without|tanpa|than|on \\w+days?|hari (?!ini)|the (?:first|last|open|close|news))`;
const NOT =
  "(?:not|don't|dont|never|jangan|jgn|(?:tidak|tak|nggak|gak|ga) (?:usah|perlu|mau|ingin)|belum (?:usah|perlu|boleh))";
const PUT = "(?: (?:want|you|to|send|place|open|make|an?|any|more|new|ada|kirim|pasang|buka|buat))*";

const END = "(?=$|[^\\w' ])";
const GOLD = "(?:gold|emas|\\w*usd\\w*)";
const NO = `(?:no|without|tanpa)(?: (?:an?|any|more|further|new|real|${GOLD}|placing|sending|opening|taking|(?:mem)?buka|(?:me)?masang|pasang|(?:me)?ngirim|kirim))*`;
/** "Hanya pantau sesi London" says when to trade. */
const REPORT = `(?:report|notify me|tell me|observe|monitor|(?:watch|look)(?: (?:at )?${GOLD})?${END}|lapor(?:kan|an)?|kabari|beri ?tahu|(?:pantau|memantau)(?! (?:sesi|jam)\\b))`;

const NO_ORDER = [
  `(?:only|just|hanya|cuma|cukup)(?: an?)? ${ANALYSIS}`,
  `(?<!${NOT} )(?:only|just|hanya|cuma|cukup)(?: an?)? ${REPORT}`,
  `(?:${ANALYSIS}|lapor(?:kan|an)?|notifikasi|beri ?tahu|kabari(?: (?:saya|aku))?|pantau|lihat) (?:only|saja|aja|doang)`,
  `(?:report|notify|alerts?|observe|monitor|watch|read) only${END}`,
  `(?:plan|rencana) (?:only|saja|aja|doang)(?! ${SOME}\\b)`,
  `${NO} ${ORDER}(?! ${SOME}\\b)`,
  `${NOT}${PUT} ${ORDER}(?! ${SOME}\\b)`,
  `${NOT} (?:touch|sentuh)(?: (?:my|the|any))* (?:accounts?|money|funds|akun|uang|saldo|dana)\\b(?!'| lain)`,
  `(?:${NOT}|no|without|tanpa|bukan|belum)(?: (?:with|for|use|using|risk|spend|trade|any|my|dengan|untuk|pakai|(?:meng)?gunakan))* (?:real money|uang (?:asli|sungguhan|beneran|nyata))`,
].map((words) => new RegExp(`\\b(?:${words})\\b`));

/** For how long, as no rule for entries ends: those say in which market there should be none. */
const NOW =
  "(?:dulu|sekarang|saat ini|lagi|yet|any ?more|again|(?:(?:for|untuk) )?(?:now|today|hari ini|(?:this|the(?: rest of the)?) (?:day|week)|minggu ini)|(?:until|sampai) (?:tomorrow|\\w+day|besok|senin))";
const SAID = `(?:(?: ${NOW})*(?: (?:ya|please|at all))?${END}| (?:dulu|sekarang|saat ini|apa ?pun|now|yet|please|anything)\\b)`;
const ANYTHING = "(?:anything(?: else)?|apa ?(?:pun|apa))";
const ENTRY = `(?:(?:take|enter|ambil|masuk)(?: (?:an?|any|more|the))* )?(?:posisi(?: baru)?|positions?|trades?|trading|pasar|market|entry|entri|entries|masuk|enter(?:ing)?|${ANYTHING}|it|them|di(?:buka|kirim|pasang)|(?:buy|beli)(?:/| (?:or|and|atau|dan) )(?:sell|jual))`;
const SIDE = `(?:buy(?:s|ing)?|sell(?:s|ing)?|beli|jual)(?: (?:${ANYTHING}|${GOLD}))?`;
const IF = "(?:kalau|jika|bila|apabila|saat(?! ini)|selama|if|when|while)";
const NO_NEW = `(?=no|without|tanpa)(?<!\\b(?:are|have|has|with|${IF}\\b[^,.:;!?]*) )${NO} (?:entry|entries|entri|entering(?: the market)?|positions?|posisi)(?: baru)?`;
/** No "buy stop". */
const STOP =
  "(?<!\\b(?:buy|sell|an?|the|limit) )(?:stop|pause|berhenti|hentikan)(?: (?:opening|placing|taking|buka|any|more|new))*";
/** Unlike "don't buy", which leaves the other side, whoever stops that wants none. */
const NO_MORE = `(?:${STOP}(?: all)? (?:buying|selling|trading|enter(?:ing)?|entr(?:ies|y)|beli|jual)(?: ${GOLD})?|stay out(?: of (?:${GOLD}|the market))?|${NOT} (?:touch|sentuh) ${GOLD}|hands off(?: my)?(?: money| account| ${GOLD})?)`;
/**
 * Many a rule for entries says when there should be none: "jangan entry di tengah range", "if the spread is wide, don't
 * enter". So these words count only where they end what is said, in a sentence without a condition before them, unless it
 * is one for being told: "kalau ada setup, kabari saya, jangan entry". "Never buy" is a direction, "don't buy today" is none.
 */
const NO_ENTRY = new RegExp(
  `\\b(?:(?:(?:(?:${NOT}|tidak ada)${PUT}|${STOP}) ${ENTRY}|${NO_NEW}|${NO_MORE})(?=${SAID})|(?:(?:${NOT}${PUT}|${NO}|${STOP}) ${SIDE}|(?:${STOP}|enough|done|cukup|libur|nothing)(?: (?:more|else))?(?: ${ENTRY})?)(?= ${NOW}${SAID}))(?<!(?:^|[^\\w ] ?|\\b(?:dan|tapi|and|but) )${IF}\\b(?![^.;!?]*\\b${REPORT}\\b)[^.;!?]*)`,
);

const ME = "(?:me|saya|aku|gue)";
const NONE = `(?:${NOT}|no|none|nothing|can't|cannot|stop(?! otomatis)|(?:turn|switch) off|tidak|tak|nggak|gak|ga|dilarang|matikan)`;
const FEW = `(?: (?!${NONE}\\b)[\\w']+){0,4}?`;
const I = `(?:i(?:'\\w+)?|let me|saya|aku|gue)${FEW}`;
const ENTER =
  "(?:(?:buy|sell|open|enter)(?:ing|s)?|entry|entries|entri|trad(?:e|es|ing)|place|send|take(?! profit)|act|execute|beli|jual|buka|masuk|pasang|kirim|ambil|eksekusi)";

const CONSENT = "(?:approval|permission|consent|(?:se)?i[zj]in|persetujuan)";
/** "My confirmation is a close above the EMA". */
const CHART = "(?:is an?|adalah|candles?|bars?|signals?|patterns?|indicators?|rules?|levels?)";
const YES = `(?:${CONSENT}|yes|ok(?:ay|e)?|acc(?= (?:dari )?${ME})|go(?: ahead)?|green light|say so|agreement|knowledge|answer|(?:approv|confirm|check)ed|confirmation|decision|call|konfirmasi|keputusan|(?:se)?pengetahuan|aba aba)\\b(?! ${CHART}\\b)`;
const DECIDE =
  "(?:decides?|decision|(?:final|last) (?:say|word|call)|choose|approve|authori[sz]e|sign off|confirm|agree|(?:say|bilang) (?:so|yes|ya|ok)|press|click|klik|keputusan|konfirmasi (?:dulu|(?:se)?(?:tiap|mua))|(?:mem|p)utuskan|(?:men|t)entukan|(?:meny|s)etujui|setuju|i[zj]inkan)";
const TELL = `(?:ask(?:ed)?|show|tell|report|notify|inform|propose|suggest|tanya(?:kan)?|tunjuk(?:kan|in)|perlihatkan|lapor(?:kan)?|kabari|i[zj]in|beri ?tahu|kasih (?:tahu|tau|lihat)|${I} (?:see|look(?: at)?|check|review|lihat|cek|periksa))`;
const SETUP =
  "(?: (?:it|them|to|with|by|the|an?|each|every|all|any|ke|kepada|sama|tiap|setiap|semua|(?:setup|trade|order|signal|position)s?|entry|entries|peluang(?:nya)?|posisi|sinyal|anal(?:ysis|isa|isis)(?:nya)?|me|saya|aku))*";
const FIRST = `(?:(?<!\\bthe )first(?=${END}| (?:and|then|before)\\b)|before|sebelum|dulu|dahulu)`;

const USER_FIRST = new RegExp(
  `\\b(?:${[
    // Whose yes it takes.
    `my(?: \\w+)? ${YES}`,
    `${YES}(?: (?:from|by|is|stays|with|dari|ada|di|tangan))+ (?:mine|${ME})\\b`,
    `(?:(?!ok|go)${YES} ${ME}|(?:i[zj]in|persetujuan)ku)\\b(?! ${CHART}\\b)`,
    `(?<=\\b(?:ask|get|needs?|requires?|with|without|wait|for|minta|butuh|perlu|dengan|tanpa|tunggu) )${CONSENT}\\b`,
    `(?<=\\b(?:wait for|hear from|without|through|tunggu|tanpa|lewat) )${ME}\\b`,
    `(?:before|until|unless|sebelum|sampai|kecuali) (?:i|${ME})\\b`,
    // Who decides, or enters.
    `${I} ${DECIDE}\\b`,
    `let me(?! (?:know|explain|tell|say|be|add|keep)\\b)|biar(?:kan|lah)? ${ME} (?:yang|cek|lihat|periksa|pilih)\\b`,
    `${I} ${ENTER}${FEW} (?:myself|manually|sendiri|manual)\\b|manual ${ENTER}|${ME} yang ${ENTER}\\b`,
    `(?:leave|serahkan)${FEW} (?:to|ke|kepada|pada) ${ME}\\b|up to me\\b|terserah ${ME}\\b`,
    // Who is asked, told or shown first.
    `ask(?:ed|ing)? me\\b|(?:please|always) ask\\b|tanya(?:kan)?(?: (?:ke|kepada|pada))? ${ME}\\b`,
    `(?:${TELL}${SETUP}|${ME}) ${FIRST}|(?:first|dulu) (?:to|with|ke|kepada|sama) ${ME}\\b`,
  ].join("|")})`,
  "g",
);
/** What ends before such words where they aren't wanted: "you don't need to | ask me first", "tanpa | izin saya". */
const WAIVED = new RegExp(
  `\\b(?:${NONE}|without|tanpa)(?: (?:have|need|to|wait|waiting|for|until|get|ask|asking|perlu|usah|harus|(?:me)?nunggu|tunggu|sampai|minta))*$`,
);
const FORBIDS = new RegExp(`\\b${NONE}\\b(?! (?:need|wait|ask|perlu|usah|tunggu|tanya))`);

const BY_ITSELF =
  "(?:on your own|yourself|automatic(?:ally)?|auto|otomatis|sendiri|(?:without|tanpa) (?:asking|telling|\\w+ing with me|(?:ber)?tanya|lapor))\\b";
/** "No automatic entries", "jangan beli sendiri". */
const NOT_BY_ITSELF = new RegExp(
  `\\b${NONE}${PUT} (?:(?:.{0,60} )?(?:${ENTER}|${ANYTHING}|do|decide|gerak|bertindak)\\b.{0,60} )?${BY_ITSELF}`,
);

const ENTERS = new RegExp(`\\b${ENTER}\\b`);
/** Who wants a say in closing alone leaves the entries as they are. A candle closes, too. */
const CLOSES =
  /(?<!\bthe |\b(?:candles?|bars?)\b.*)\b(?:clos(?:e|es|ing)|exit(?:s|ing)?|mov(?:e|ing)|trail(?:ing)?|cancel|(?:men|di)?tutup|geser)\b/;

/** Whether a sentence leaves entries to its user: "do not open anything without my yes" does, "buy without my yes" doesn't. */
function leavesToUser(sentence: string): boolean {
  if (CLOSES.test(sentence) && !ENTERS.test(sentence)) return false;
  if (NOT_BY_ITSELF.test(sentence)) return true;
  return [...sentence.matchAll(USER_FIRST)].some(({ index }) => {
    const before = sentence.slice(0, index).trim();
    const unwaived = before.replace(WAIVED, "");
    return unwaived === before || FORBIDS.test(`${unwaived} ${sentence.slice(index)}`);
  });
}

const NEWS = "(?:message|alert|notification|notif(?:ikasi)?|notice|reminder|signal|heads up|pesan|kabar|sinyal|info)s?";
/** Who wants to be told, reminded, shown or sent a message. */
const TOLD = `(?:(?:tell|remind|notify|alert|inform|ping|warn|message|text|update|show|call|wake) me|let me know|keep me (?:posted|informed|updated)|i(?:'d| would)?(?: (?:just|only))? (?:want|like) to (?:know|be (?:told|notified|alerted|informed))|(?:send|give me|kirim(?:kan|i|in)?|beri|kasih)(?: (?:an?|the|${ME}|ke))* ${NEWS}|kabar(?:i|in|kan)|(?:beri|kasih)(?: ${ME})? ?(?:tahu|tau|lihat)(?:kan)?|ing[ae]t(?:kan|in)|info(?:kan|in)|tunjuk(?:kan|in)|perlihatkan|laporkan|hubungi ${ME}|${ME}(?: (?:cuma|hanya))? (?:mau|ingin) (?:tahu|tau))\\b`;
/** What somebody is told of orders that are sent all the same: why, what came of them, or that they are there or end. */
const OF_ORDERS =
  "(?: (?:me|saya|aku))?(?: (?:why|the (?:reason|result)s?|kenapa|mengapa|alasan(?:nya)?|hasil(?:nya)?)\\b|[^,.:;!?]* (?:(?:after|once|when)(?: you(?:'ve| have)?)? (?:bought|sold|entered|entering)|(?:setelah|sesudah|(?:kalau|jika|bila) sudah) (?:entry|beli|jual|eksekusi)|(?:before|after|when|if|to|sebelum|setelah|kalau|saat|untuk)(?: (?:you|kamu|mau))* (?:clos(?:e|ing)|exit(?:ing)?|(?:men)?tutup)\\b(?! (?:to|above|below|under|di)\\b))\\b)";
const IS_TOLD = new RegExp(`\\b${TOLD}(?!${OF_ORDERS})`, "g");
/** With what it is about: "tell me when to buy" asks for no entry, "tell me when it is cheap and buy it" does. */
const TELLING = new RegExp(
  `\\b${TOLD}(?:(?!(?:,| (?:and|then|dan|lalu|terus|langsung))+ (?:buy|sell|enter|open|beli|jual|buka|masuk) (?:it|them|\\d|at once|now|langsung|sekarang))[^.;!?])*`,
  "g",
);
/** "Buy pullbacks"; no "buy signals", and no "buy or sell?". */
const BUY =
  "(?:buy|sell|enter|trade|scalp|long|short|execute|beli|jual|masuk|entry|eksekusi)\\b(?! (?:signal|setup|chance|opportunit|idea|zone|level|alert)|[^,.:;!]*\\?)";
const OPEN_ONE =
  "(?:open|place|send|take|set|put|buka|pasang|kirim|ambil)(?: [\\w.]+){0,3}? (?:order(?:s|nya)?|positions?|trades?|entry|entries|buys?|sells?|longs?|shorts?|posisi)\\b";
/** Where somebody begins to ask for something: "buy pullbacks", "when it falls, sell", "di bawah 1990 beli". */
const ASKS_ENTRY = new RegExp(
  `(?:^|[,.:;!?]|\\b(?:and|then|dan|lalu|terus|you to|\\d+))(?: (?:and|then|just|please|always|only|you|can|may|go|dan|lalu|langsung|tolong|boleh|hanya))* ?\\b(?:${BUY}|${OPEN_ONE})`,
);

/** Who asks to be told of something, and for no entry beside it, wants to hear of it and no more. */
function onlyToBeTold(text: string): boolean {
  const told = [...text.matchAll(IS_TOLD)].some(({ index }) => !WAIVED.test(text.slice(0, index).trim()));
  return told && !ASKS_ENTRY.test(text.replace(TELLING, ""));
}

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
    onlyToBeTold(lines.join(". ")) ||
    lines.some((line) => NO_ENTRY.test(line) || line.split(/[.;!?](?= |$)/).some(leavesToUser))
  );
}
