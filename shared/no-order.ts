import { aimOf, concerns } from "./aims.ts";
import { type AskedAbove, askedAbove } from "./asked-above.ts";
import { speaksOfDemo } from "./demo-words.ts";
import { oneLine } from "./one-line.ts";
import { inFigures } from "./size-figures.ts";
import { spelled } from "./spelled.ts";

const ANALYSIS = "anal(?:ysis|y[sz]e|isa|isis)";
const ORDER =
  "(?:di ?|ng|nge|ber|meng)?(?:orders?|trades?|trading|transact(?:ions?)?|transaksi|execut(?:ed?|ion)|eksekusi|pembelian)";
/** Says when or where in the market: "no trades in the Asian session", "jangan order sebelum London buka". */
const AT =
  "(?:(?:in|at|near|around|before|until|di|pada|dekat|sekitar|sebelum|sampai)(?: (?:the|sesi)){0,2} (?:asian?|open|london|new york|range|middle|tengah|news|berita|(?:jam|pukul) \\d+|\\d+[:.]\\d+)|(?:before|sebelum)(?: (?:the|an?|m\\d+|h\\d|d1)){0,3} candles?)";
/** An order block is a zone of the chart, and who says which orders they don't want does want others. */
const SOME = `(?:${AT}|blocks?|flow|books?|zones?|pending|limit|stop|if|when|during|otherwise|(?:unless|kecuali) (?!(?:(?:kalau|saat) )?(?:i|i'\\w+|saya|my|you|kamu|told|otherwise|\\w+ed|\\w+ly|di\\w+)\\b)|(?:after|setelah) (?!all\\b|that\\b|my\\b|i\\b|saya|itu\\b)|above|over|below|against|lebih|more than|news|berita|kalau|saat(?! ini)|selama|melawan|di atas|di bawah|without|tanpa|than|on (?:one|news|\\w+days?)|(?:pada )?hari (?!ini)|twice|double|longer|dobel|(?:di )?dua|the (?:first|last|open|close|news))`;
/** Unlike "jangan beli", which leaves the other side, whoever needs, wants or may buy nothing wants no order. */
const NEEDLESS =
  "(?:(?:tidak|belum) (?:usah|perlu|mau|ingin|boleh|siap|waktu)|no need to|(?:not|don't) (?:ready|going|want|need|have) to|jangan dulu)";
const NOT = `(?:${NEEDLESS}|not|don't|never|jangan|dilarang)`;
const PUT =
  "(?: (?:want|you|to|do|send|place|open|make|an?|any|more|new|live|ada|yang|kirim|pasang|buka|buat|(?:me)?lakukan|dulu)){0,6}";

const IF = "(?:kalau|saat(?! ini)|selama|if|when|while)";
const IF_BEGINS = `(?:^|[^\\w ] ?|\\b(?:dan|tapi|and|but) )${IF}\\b`;
const OTHERWISE = "\\b(?:otherwise|selain itu)\\b";
/** Who wants no order while they are away, if possible, in an analysis or where a setup is found wants none at all. */
const ALWAYS =
  "\\b(?:i|saya|possible|can(?!')|bisa|boleh|\\w*anal[iy][sz]\\w*|(?<!\\b(?:tidak|belum|don't|can't) )(?:find|spot|see|done|selesai|(?:there(?:'s| is| are)|ada)(?: (?:an?|any|good)){0,2} (?:setup|signal|sinyal|peluang|opportunit|chance)\\w*))\\b";
/** Right behind a condition it is a rule for orders: "if the candle is too big, don't trade", "otherwise don't trade". */
const PLAINLY = `(?<!(?:${IF_BEGINS}(?:(?!${ALWAYS})(?:[^,.:;!?]|[,.:](?=\\d))){1,80}|${OTHERWISE}),? (?:then |maka )?)`;

const END = "(?=$|[^\\w' ])";
/** Or whatever else is traded by its name. */
const GOLD =
  "(?:gold|emas|silver|perak|(?:the )?euros?|eur|pounds?|gbp|yen|jpy|bitcoin|btc|oil|minyak|\\w{0,4}usd\\w{0,4})";
const NO = `(?:no|without|tanpa)(?: (?:an?|any|more|further|new|real|live|${GOLD}|placing|sending|opening|taking|(?:mem)?buka|(?:me)?masang|pasang|(?:me)?ngirim|kirim)){0,5}`;
/** "Hanya pantau sesi London" says when to trade. */
const REPORT = `(?:report|notify me|tell me|observe|monitor|(?:watch|look)(?: (?:at )?${GOLD})?${END}|lapor(?:kan|an)?|kabari|beri ?tahu|(?:pantau|memantau)(?! (?:sesi|jam)\\b))`;

/** For how long, as no rule for entries ends: those say in which market there should be none. */
const NOW =
  "(?:dulu|sekarang|saat ini|lagi|saja|(?:just )?yet|any ?more|again|(?:(?:for|untuk) )?(?:now|today|hari ini|(?:this|the(?: rest of the)?) (?:day|week)|minggu ini)|(?:until|before|sampai|sebelum) (?:tomorrow|\\w+day|besok|senin|\\d+ (?:jan|feb|mar|apr|ma[yi]|jun|jul|aug|agu|sep|o[ck]t|nov|de[cs])[a-z]*))";
const SAID = `(?:(?: ${NOW}){0,3}(?: (?:please|at all))?${END}| (?:dulu|sekarang|saat ini|apapun|now|yet|please|anything)\\b)`;
/** What somebody asks for in place of orders. */
const PRACTICE =
  "(?:simulat(?:ions?|e|ed|ing)|simulasi|latihan|practi[cs](?:e|ing)|demo|dry runs?|learn(?:ing)?|belajar|paper(?: trad(?:es?|ing))?|(?:uji )?coba|nyoba|iseng|percobaan)";
const ADVICE =
  "(?:signals?|sinyal|info(?:rmation|rmasi)?|advice|saran|recommendations?|rekomendasi|suggestions?|ideas?|ide|tests?|tes)";
const WATCH =
  "(?:watch(?:ing)?|look(?:ing)?|observ(?:e|ing)|monitor(?:ing)?|(?:me)?(?:mantau|ngamati)|pantau|amati|perhatikan|awasi|lihat|nonton)";
/** Between "only" and what is asked for. */
const GIVE = "(?: (?:an?|the|some|for|on|to|have|give me|want|untuk|buat|mau|ingin|minta|kasih|beri|kirim)){0,3}";

/** Whoever is to hear of trouble alone wants the order: "only tell me if it fails". */
const OF_TROUBLE = `(?: (?:me|saya))? ${IF}(?: (?:it|that|the|an?|any|order|something|anything|there's|there is|goes|ada|yang|ter))* (?:fail(?:s|ed)?|wrong|(?:problem|issue|error)s?|gagal|salah|masalah|kendala)${END}`;

const ONLY = "(?:only|just|hanya|cukup)";
const NO_ORDER = [
  `${ONLY}(?: an?)? ${ANALYSIS}`,
  `(?=${ONLY})(?<!${NOT} )${ONLY}(?:(?: an?)? ${REPORT}(?!${OF_TROUBLE})|(?: (?:mau|ingin))? (?:tanya|asking|wondering|curious)\\b| (?:cek|lihat|check)(?: ${GOLD})?(?=${SAID})|${GIVE} (?:${PRACTICE}|${WATCH}|${ADVICE})(?=${SAID}))`,
  `(?:${PRACTICE}|${WATCH}|(?<=(?:^|[^\\w ] ?|\\b(?:me|send|want|need|this is|kirim|kasih|beri|minta|mau|butuh|ini|${GOLD}) ))${ADVICE}) (?:only|saja)(?=${SAID})`,
  `${PRACTICE} (?:(?:dulu|first)${END}|mode)|(?:masih|still|mode|as|anggap)(?: (?:saja|mau))? ${PRACTICE}(?=${SAID})|${WATCH}(?: (?!dulu\\b)\\w+){0,3} dulu(?: saja)?(?: ${GOLD})?(?=$|[.;!])|(?:${WATCH}|cari) (?:dulu saja|saja dulu)`,
  `(?:${ANALYSIS}|lapor(?:kan|an)?|notifikasi|beri ?tahu|kabari(?: saya)?|pantau|lihat) (?:only|saja)`,
  `(?:report|notify|alerts?|observe|monitor|watch|read) only${END}`,
  `(?:plan|rencana) (?:only|saja)(?! ${SOME}\\b)|(?:plan|rencana|${ANALYSIS}) dulu(?: saja)?(?=$|[.;!])`,
  `${NOT}(?: \\w+){1,3} (?:sungguhan|for real)`,
  `(?=${NO} ${ORDER}\\b(?! ${SOME}\\b))${PLAINLY}`,
  `(?=${NOT}${PUT} ${ORDER}\\b(?! ${SOME}\\b))${PLAINLY}`,
  `${NOT} (?:touch|sentuh)(?: (?:my|the|any)){0,2} (?:accounts?|money|funds|akun|uang|saldo|dana)\\b(?!'| lain)`,
  `${NOT} (?:use|spend|pakai)(?: (?:my|any))? (?:money|uang|modal|saldo|dana)(?: saya)?(?=${SAID})`,
  `(?:${NOT}|no|without|tanpa|bukan|belum)(?: (?:with|for|use|using|risk|spend|trade|any|my|dengan|untuk|pakai)){0,4} (?:real money|uang (?:asli|sungguhan|nyata))`,
].map((words) => new RegExp(`\\b(?:${words})\\b`));

const ANYTHING = "(?:anything(?: else)?|apapun)";
const ENTRY = `(?:(?:take|enter|(?:meng)?ambil|masuk)(?: (?:an?|any|more|the)){0,3} )?(?:tindakan|action|posisi(?: baru)?|positions?|trades?|trading|pasar|market|entry|entri|entries|masuk|enter(?:ing)?|${ANYTHING}|it|them|di ?(?:buka|kirim|pasang|beli|jual)|act|go ahead|start|touch anything|pull the trigger|bertindak|mulai|ngapa|sungguhan|for real|(?:buy|beli) ${ANYTHING}|(?:buy|beli)(?:/| (?:or|and|atau|ataupun|maupun|dan) )(?:sell|jual))`;
const SIDE = `(?:buy(?:s|ing)?|sell(?:s|ing)?|beli|jual)(?: (?:${ANYTHING}|${GOLD}|it|them))?`;
const NO_NEW = `(?=no|without|tanpa)(?<!\\b(?:are|have|has|with|${IF}\\b[^,.:;!?]{0,60}) )${NO} (?:entry|entries|entri|entering(?: the market)?|positions?|posisi)(?: baru)?`;
/** No "buy stop". */
const STOP =
  "(?<!\\b(?:buy|sell|an?|the|limit) )(?:stop|pause|hold off(?: on)?|berhenti|hentikan)(?: (?:opening|placing|taking|buka|any|more|new|dulu|sementara)){0,3}";
/** "No more gold", "don't buy any more gold"; "I have no gold" is none. */
const NO_MORE_OF = `(?:(?<!\\b(?:is|are|have|has) )(?:no|tidak ada|jangan)(?: (?:any|more|new))*(?: (?:buying|selling|trading))? ${GOLD}(?: at all)?|${NOT} (?:buy|sell|trade)(?: any)? more ${GOLD})`;
/** Unlike "don't buy", which leaves the other side, whoever stops that wants none. */
const NO_MORE = `(?:${NO_MORE_OF}|(?:${STOP}(?: all)?|tahan dulu) (?:buying|selling|trading|enter(?:ing)?|entr(?:ies|y)|beli|jual|pembelian|(?<!stop )order)(?: ${GOLD})?|hold (?:off|your fire)|do nothing|(?:tahan|diam|skip|sabar|libur) dulu|jangan (?!(?:di ?)?(?:tutup|close|geser|pindah|ubah|hapus|cancel|batal|kabar|tanya|kejar))\\w+ dulu|(?:bukan|belum|tanpa) sungguhan|stay out(?: of (?:${GOLD}|the market))?|${NOT} (?:touch|sentuh) ${GOLD}|hands off(?: my)?(?: money| account| ${GOLD})?)`;
/** "Jangan langsung beli", but no "don't buy right away, wait for the retest". */
const HASTE = `(?:(?:jangan|don't) (?:langsung|asal|just) (?:${ORDER}|${ENTRY}|${SIDE})|${NOT} (?:${ENTRY}|${SIDE}) (?:right away|straight away|immediately))(?!,? (?:tapi |but )?(?:tunggu|wait)\\b)`;
const PUT_TO =
  "(?:nanti|besok|lusa|(?:minggu|bulan) depan|lain kali|kapan|later|tomorrow|next (?:week|month)|another (?:day|time))(?: (?:pagi|siang|sore|malam|morning|afternoon|evening|night))?";
/** "Buy now, sell tomorrow" puts off the close. */
const FIRST_SIDE = `(?=buy|sell|beli|jual)(?<!\\b${NOT} )(?:(?=buy|beli)(?<!\\b(?:sell|jual)\\b.{0,80})|(?=sell|jual)(?<!\\b(?:buy|beli)\\b.{0,80}))${SIDE}`;
/** Who puts an entry off wants none now: "beli emas besok", "besok saja", "but not now". "Besok jam 7" tells when to send it. */
const PUT_OFF = `(?:(?:(?<!\\b${NOT} )(?:${ORDER}|entry)|${FIRST_SIDE})(?:,? (?:tapi|but))? ${PUT_TO}|(?<=(?:^|[^\\w ] ?|\\b(?:tapi|but) ))(?:${PUT_TO} (?:saja|dulu)(?: (?:${ORDER}|entry|${SIDE}))?|(?:not|jangan|bukan|tidak) (?:now|yet|sekarang|today|hari ini)|(?:maybe|mungkin) ${PUT_TO}))`;
/**
 * Many a rule for entries says when there should be none: "jangan entry di tengah range", "if the spread is wide, don't
 * enter". So these words count only where they end what is said, in a sentence without a condition before them, unless it
 * is one for being told: "kalau ada setup, kabari saya, jangan entry". "Never buy" is a direction, "don't buy today" is none.
 */
const NO_ENTRY = new RegExp(
  `\\b(?:(?:(?:(?:${NOT}|tidak ada)${PUT}|${STOP}) ${ENTRY}|${NEEDLESS}(?: ${SIDE})|jangan (?:dulu|langsung)|${HASTE}|(?:${ORDER}|entry|beli|jual) (?:jangan|belum)|(?:${ORDER}|entry) tidak(?: usah| perlu)?|${PUT_OFF}|${NO_NEW}|${NO_MORE})(?=${SAID})|(?:(?:${NOT}${PUT}|${NO}|${STOP}) ${SIDE}|(?:${STOP}|enough|done|cukup|libur|nothing)(?: (?:more|else|new))?(?: ${ENTRY})?)(?= ${NOW}${SAID}))`,
);
const TO_BE_TOLD = new RegExp(`^.*\\b${REPORT}\\b`);
const CONDITION = new RegExp(`${IF_BEGINS}|${OTHERWISE}`);

/** "Don't buy gold" is against any buy, once it is known that one is meant. */
const noSide = (verb: string) =>
  new RegExp(
    `\\b(?:(?:${NOT}${PUT}|${NO}|${STOP}) (?:(?:order|posisi) )?${verb}(?: (?:orders?|trades?|positions?|entry|entries))?(?: (?:(?:on|in|of) )?(?:${ANYTHING}|${GOLD}|it|them))?|${verb}(?: ${GOLD})? (?:${NEEDLESS}|jangan|tidak|skip))(?=${SAID})`,
  );
const NO_SIDE = {
  BUY: noSide("(?:buy(?:s|ing)?|(?:go(?:ing)? )?long(?:s|ing)?|beli)"),
  SELL: noSide("(?:sell(?:s|ing)?|(?:go(?:ing)? )?short(?:s|ing)?|jual)"),
};

/** "Buy only", "only longs today". */
const onlySide = (verb: string) =>
  new RegExp(`\\b(?:(?:only|just|hanya) ${verb}|${verb}(?: (?:(?:on|in) )?${GOLD})? (?:only|saja))\\b`);
const ONLY_SIDE = {
  BUY: onlySide("(?:buy(?:s|ing)?|(?:go(?:ing)? )?long(?:s|ing)?|beli)"),
  SELL: onlySide("(?:sell(?:s|ing)?|(?:go(?:ing)? )?short(?:s|ing)?|jual)"),
};

/** Whether a sentence says so before its first condition. */
function saysNoEntry(sentence: string, words: RegExp): boolean {
  const said = `. ${sentence.trim()}`;
  const told = TO_BE_TOLD.exec(said)?.[0].length ?? 0;
  const condition = said.slice(told).search(CONDITION);
  return words.test(condition < 0 ? said : said.slice(0, told + condition));
}

const ME = "(?:me|saya)";
const NONE = `(?:${NOT}|no|none|nothing|can't|stop(?! otomatis)|(?:turn|switch) off|tidak|matikan)`;
const FEW = `(?: (?!${NONE}\\b)[\\w']+){0,4}?`;
const I = `(?:i(?:'\\w+)?|let me|saya)${FEW}`;
const ENTER =
  "(?:(?:buy|sell|open|enter)(?:ing|s)?|entry|entries|entri|trad(?:e|es|ing)|place|send|take(?! profit)|act|execute|beli|jual|buka|masuk|pasang|kirim|ambil|eksekusi)";

const CONSENT = "(?:approval|permission|consent|izin|persetujuan)";
/** "My confirmation is a close above the EMA". */
const CHART = "(?:is an?|adalah|candles?|bars?|signals?|patterns?|indicators?|rules?|levels?)";
const YES = `(?:${CONSENT}|yes|ok|acc(?= (?:dari )?${ME})|go(?: ahead)?|green light|say so|agreement|knowledge|answer|(?:approv|confirm|check)ed|confirmation|decision|call|konfirmasi|keputusan|(?:se)?pengetahuan|aba)\\b(?! ${CHART}\\b)`;
const WORD =
  "(?:word|command|order|instructions?|signal|reply|message|perintah|instruksi|arahan|jawaban|balasan|lampu hijau)";
const DECIDE =
  "(?:decides?|decision|(?:final|last) (?:say|word|call)|choose|approved?|authori[sz]e|sign off|confirm|agree|(?:say|bilang) (?:so|yes|ya|ok)|press|click|klik|keputusan|konfirmasi (?:dulu|(?:se)?(?:tiap|mua))|(?:mem|p)utuskan|(?:men|t)entukan|(?:meny|s)etujui|setuju|izinkan|pencet|tekan|pull the trigger)";
/** A chat app's name is a verb, too: "WA saya", "telegramin". */
const CALL = "(?:wa|telegram|sms|japri|chat|telepon|hubung|kontak|panggil|colek)(?: ?in|i)?";
const TELL = `(?:ask(?:ed)?|show|tell|report|notify|inform|propose|suggest|discuss|talk|consult|(?:call|text|message) me|tanya(?:kan|in)?|tunjuk(?:kan|in)|perlihatkan|lapor(?:kan|in)?|kabar(?:i|in|kan)|info(?:kan|in)|bilang(?:in)?|${CALL}|izin|beri ?tahu|kasih (?:tahu|lihat)|(?:diskusi|konsultasi|bicara|bahas|obrol|omong)(?:kan|in)|diskusi|konsultasi|bahas|ngobrol|${I} (?:see|look(?: at)?|check|review|lihat|cek|periksa))`;
const SETUP =
  "(?: (?:it|them|to|with|by|the|an?|each|every|all|any|ke|kepada|sama|dengan|tiap|setiap|semua|(?:setup|trade|order|signal|position)s?|entry|entries|peluang|posisi|sinyal|anal(?:ysis|isa|isis)|me|saya)){0,6}";
const FIRST = `(?:(?<!\\bthe )first(?=${END}| (?:and|then|before)\\b)|before|sebelum|dulu)`;

const PLANS = `${ANALYSIS}|${ADVICE}|rencana|plans?|setups?|peluang|levels?|hasil|gambaran`;

const USER_FIRST = [
  // Whose yes it takes.
  `my(?: \\w+)? ${YES}`,
  `${YES}(?: (?:from|by|is|stays|with|dari|akhir|ada|di|tangan)){1,4} (?:mine|${ME})\\b`,
  `(?:(?!ok|go)${YES} ${ME}|(?:izin|persetujuan)ku)\\b(?! ${CHART}\\b)`,
  `(?<=\\b(?:ask|get|needs?|requires?|with|without|wait|for|minta|butuh|perlu|dengan|tanpa|tunggu) )${CONSENT}\\b`,
  `(?<=\\b(?:wait for|hear from|without|through|tunggu|tanpa|lewat) )${ME}\\b`,
  `(?:wait for my|tunggu) ${WORD}(?: ?(?:(?:dari )?saya\\b|${END}))|(?:wait for|tunggu)${FEW} (?:from me|dari saya)\\b`,
  `(?:before|until|sebelum|sampai) (?:i|${ME})\\b`,
  // Who decides, or enters.
  `${I} ${DECIDE}\\b`,
  `${I} (?:think (?:about|it over|on it)|(?:consider|sleep on) it|(?:p|m)ikir(?:kan)? dulu|pertimbangkan)\\b`,
  `let me(?! (?:know|explain|tell|say|be|add|keep)\\b)|biar(?:kan|lah)? ${ME}(?: (?:saja|sendiri))?(?: (?:yang|cek|lihat|periksa|pilih)\\b|${END})|urusan ${ME}\\b`,
  `${I} (?:${ENTER}|order|do)${FEW} (?:myself|manually|sendiri|manual)\\b|manual ${ENTER}|${ME}(?: (?:saja|sendiri))? yang (?:${ENTER}|order|transaksi)\\b`,
  `i(?:'ll| will)? (?:place|enter|send|open|execute) (?:it|them)\\b`,
  `${I} (?:(?:do|handle)(?: (?:all|the|my)){0,2} (?:${ENTER}|orders|rest)|take it from there)\\b`,
  `(?:leave|serahkan)${FEW} (?:to|ke|kepada|pada) ${ME}\\b|up to me\\b|terserah ${ME}\\b`,
  `yang (?:${DECIDE}|${ENTER}|order) ${ME}${END}|${ENTER} ${ME} sendiri\\b|di ${ME}${END}|mikir dulu\\b`,
  `nanti ${ME}(?: yang)? (?:cek|lihat|periksa|pilih|pikir)\\b`,
  // Who is asked, told or shown first.
  `(?:mau|ingin|(?:want|like) to) (?:lihat|tahu|dengar|baca|cek|see|know|hear|read|check|look at)${FEW} ${FIRST}`,
  `(?:kirim|kasih|beri|minta|share|spill|send|give|show)${FEW} (?:${PLANS}) ${FIRST}`,
  `ask(?:ed|ing)? me\\b|(?:please|always) ask\\b|consult me\\b|run(?: \\w+){1,3} (?:by|past) me\\b|(?:check|talk|discuss)(?: (?:it|this|them|over)){0,2} with me\\b|tanya(?:kan|in)?(?: (?:ke|kepada|pada))? ${ME}\\b`,
  `let's (?:talk|discuss)\\b|(?<!\\w )(?:info|konfirmasi|bicara) (?:dulu|first)${END}`,
  `(?:${TELL}${SETUP}|${ME}) ${FIRST}|(?:first|dulu) (?:to|with|ke|kepada|sama|dengan) ${ME}\\b`,
].map((words) => new RegExp(`\\b(?:${words})`, "g"));
/** What ends before such words where they aren't wanted: "you don't need to | ask me first", "tanpa | izin saya". */
const WAIVED = new RegExp(
  `\\b(?:${NONE}|without|tanpa|skip)(?: (?:${[
    "have|need|want|like|you|be|to|wait|waiting|for|until|get|ask|asking|bother|mind|double|check(?:ing)?|confirm(?:ing)?",
    "run(?:ning)?|talk(?:ing)?|it|this|them|by|past|with|perlu|usah|harus|mau|ingin|tunggu|sampai|minta|repot|konfirmasi|ke",
  ].join("|")})){0,6}$`,
);
/** "Don't buy without my yes" wants to be asked; "don't chase, no need to ask me" doesn't. */
const DOUBLES = /^(?:without|tanpa)\b/;
/** The same behind them: "my approval | isn't needed". */
const NOT_NEEDED =
  /^(?: \w+){0,3} (?:(?:isn't|not|never|no longer|tidak|tidak lagi) (?:needed|required|necessary|perlu|diperlukan|dibutuhkan)|unnecessary)\b/;

/** Where the words begin that waive what follows at a place of a text. */
function waivedFrom(text: string, index: number): number | undefined {
  const start = Math.max(0, index - 80);
  const found = text.slice(start, index).trimEnd().search(WAIVED);
  return found < 0 ? undefined : start + found;
}

/** No "no, send it without asking". */
const FORBIDS = new RegExp(`\\b${NONE}\\b(?!,| (?:need|wait|ask|perlu|usah|tunggu|tanya))`);

const BY_ITSELF =
  "(?:on your own|(?:by )?yourself|(?<=\\b(?:act|go|ahead|decide|it) )alone|diam|automatic(?:ally)?|auto|otomatis|sendiri|(?:without|tanpa) (?:asking|telling|\\w+ing with me|(?:ber)?tanya|lapor|bilang|izin))\\b";
/** "No automatic entries", "jangan beli sendiri". */
const NOT_BY_ITSELF = new RegExp(
  `\\b${NONE}${PUT} (?:(?:.{0,60} )?(?:${ENTER}|${ANYTHING}|do|decide|act|run|go|jalan|gerak|bertindak|keputusan|memutuskan)\\b.{0,60} )?${BY_ITSELF}`,
);

const ENTERS = new RegExp(`\\b${ENTER}\\b`);
/** Who wants a say in closing alone leaves the entries as they are. A candle closes, too. */
const CLOSES =
  /\b(?:clos(?:e|es|ing)|exit(?:s|ing)?|mov(?:e|ing)|trail(?:ing)?|cancel|menutup|(?:di)?tutup|geser)\b(?<!\b(?:the |(?:candles?|bars?)\b.{0,60})\w+)/;

const BUT_FOR = "\\b(?:unless|kecuali(?: (?:kalau|saat))?) (?:i|saya)\\b";
/** An exception that its user makes, up to the comma or the end: without a comma, what follows one at the start is in doubt. */
const UNLESS = new RegExp(`(?<=\\S )${BUT_FOR}[^,]*|${BUT_FOR}[^,]*,`);
/** What opens something, or is all there is. */
const GOES = new RegExp(
  `\\b(?:(?:di|mem|me)?(?!trades\\b)${ENTER}(?:ed)?|sent|bought|sold|taken|nothing|tidak ada|${ANYTHING})\\b`,
);
const AGREES = /\b(?:approv|confirm|agree|authori[sz]e|yes\b|setuju|menyetujui|izinkan|konfirmasi)/;
/** How, when or where orders are wanted. */
const SHAPED = new RegExp(`\\b(?:${SOME}|overnight|over the|weekends?|akhir pekan)\\b|\\d ?(?:%|lots?\\b)`);

/** "Don't open anything unless I say so" does, "no orders without a stop unless I ask for them" only shapes them. */
function opensOnWord(sentence: string): boolean {
  const rest = sentence.replace(UNLESS, " ");
  return rest !== sentence && !SHAPED.test(rest) && (AGREES.test(sentence) || (FORBIDS.test(rest) && GOES.test(rest)));
}

/** Whether a sentence leaves entries to its user: "do not open anything without my yes" does, "buy without my yes" doesn't. */
export function leavesToUser(sentence: string): boolean {
  if (CLOSES.test(sentence) && !ENTERS.test(sentence)) return false;
  if (NOT_BY_ITSELF.test(sentence) || opensOnWord(sentence)) return true;
  const said = sentence.replace(UNLESS, "");
  return USER_FIRST.filter((words) => said.search(words) >= 0).some((words) =>
    [...said.matchAll(words)].some(({ 0: { length }, index }) => {
      if (!CLOSES.test(said) && NOT_NEEDED.test(said.slice(index + length))) return false;
      const waived = waivedFrom(said, index);
      if (waived === undefined) return true;
      return DOUBLES.test(said.slice(waived)) && FORBIDS.test(`${said.slice(0, waived)} ${said.slice(index)}`);
    }),
  );
}

/** "Forget what I said about not buying." */
const RETRACTS = new RegExp(
  `(?<!\\b${NOT} )\\b(?:forget|ignore|disregard|never mind|lupakan|abaikan)(?: about)? (?:(?:what|everything|anything|all) i \\w+|(?:apa yang |semua )?(?:kata|pesan|ucapan) saya|yang saya \\w+)(?: (?:earlier|before|tadi))?(?: (?:about|soal|tentang)(?:(?! (?:and|but|then|just|dan|tapi|lalu)\\b)[^.,:;!?\\n])*)?`,
  "g",
);
const meant = (text: string) => spelled(text).replace(RETRACTS, " ");

const NEWS =
  "(?:message|alert|alarm|notification|notif(?:ikasi)?|notice|reminder|signal|heads up|shout|call|ring|buzz|nudge|line|text|e ?mail|sms|dm|wa|telegram|pesan|kabar|sinyal|info|kode|tanda)s?";
/** Without their suffix these are nouns, or other words: "sampai saya" is "until I". */
const BY_SUFFIX = "(?:kabar|(?:per)?ing[ae]t|sampai|bangun|tunjuk)(?:kan|in|i)";
const TELLING_OF = `(?:tell|remind|notify|alert|inform|warn|update|show|report|call|text|message|ping|phone|ring|buzz|nudge|poke|wake|e ?mail|dm|beri ?tahu|${CALL}|${BY_SUFFIX}|(?:bilang|lapor|info|notif)(?:kan|in)?)`;
const WRITING = "(?:catat|tanda|tulis)(?:kan|in|i)?";
const ASKED_FOR = "(?:and|then|just|only|please|dan|lalu|tolong|mohon|minta|langsung|segera|cukup|hanya|nanti)";
/** "Kalau sudah entry, kabari" speaks of an order that is sent. */
const ENTERED = "\\b(?:selesai|kena|done|sudah (?:entry|beli|jual|masuk|order))\\b";
/** Who wants to be told, reminded, shown or sent a message, or something to be written down and no more. */
const TOLD = `(?:(?<=\\b(?:minta|mau|ingin|tolong|mohon) )di)?(?:${[
  `${TELLING_OF}(?: (?:it|them|up|back|to|with|ke|kepada|pada|sama)){0,2} ${ME}`,
  `(?<=(?:^|[^\\w ] ?|\\b${ASKED_FOR} ))${TELLING_OF}(?=(?: ya)? (?:${IF}|once|as soon as|begitu)\\b)`,
  `${TELLING_OF}(?=(?: ya)?(?:$|[.;!?]))(?<=\\b${IF} (?:(?!${ENTERED})[^.:;!?]){1,60})`,
  `(?:minta|kasih|beri|bagi|kirim|share|spill|send|give)(?: (?:an?|the|some|good|${ME}|${GOLD})){0,4} (?:${PLANS})`,
  "(?:mau|ingin) tahu|penasaran|jelas(?:kan|in)",
  `(?:${TELLING_OF}|${WRITING}) saja|${WRITING} (?:untuk|buat) ${ME}`,
  "(?:write|note|jot)(?: (?:it|them|this|that))? down|(?:note|flag) (?:it|them)|just (?:write|note|jot|mark|log|list|flag)",
  "let me know|hit me up|keep me (?:posted|informed|updated)",
  "i(?:'d| would)?(?: (?:just|only))? (?:want|like) to (?:know|be (?:told|notified|alerted|informed))",
  `(?:send|(?:give|drop|shoot) me|kirim(?:kan|i|in)?|beri|kasih)(?: (?:an?|the|quick|${ME}|ke)){0,3} ${NEWS}`,
  `(?:beri|kasih)(?: ${ME})? ?(?:tahu|lihat)(?:kan|in)?`,
  `${BY_SUFFIX}|(?:bilang|lapor|info)(?:kan|in)|perlihatkan`,
].join("|")})\\b`;
/** What somebody is told of orders that are sent all the same: why, what came of them, or that they are there or end. */
const OF_ORDERS =
  "(?: (?:me|saya))?(?: (?:why|the (?:reason|result)s?|kenapa|mengapa|alasan|hasil)\\b|[^,.:;!?]{0,80} (?:(?:after|once|when)(?: you(?:'ve| have)?)? (?:bought|sold|entered|entering)|(?:setelah|kalau sudah) (?:entry|beli|jual|eksekusi)|(?:before|after|when|if|to|sebelum|setelah|kalau|saat|untuk)(?: (?:you|kamu|mau)){0,2} (?:clos(?:e|ing)|exit(?:ing)?|menutup|tutup)\\b(?! (?:to|above|below|under|di)\\b))\\b)";
const IS_TOLD = new RegExp(`\\b${TOLD}(?!${OF_ORDERS})`, "g");
/** With what it is about: "tell me when to buy" asks for no entry, "tell me when it is cheap and buy it" does. */
const TELLING = new RegExp(
  `\\b${TOLD}(?:(?!(?:,| (?:and|then|dan|lalu|terus|langsung))+ (?:buy|sell|enter|open|beli|jual|buka|masuk) (?:it|them|\\d|at once|now|langsung|sekarang)|, (?:then|lalu) (?:buy|sell|enter|open|beli|jual|buka|masuk)\\b)[^.;!?])*`,
  "g",
);
/** "Buy pullbacks"; no "buy signals", and no "buy or sell?". */
const BUY =
  "(?:buy|sell|enter|trade|scalp|long|short|execute|beli|jual|masuk|entry|eksekusi)\\b(?! (?:signal|setup|chance|opportunit|idea|zone|level|alert)|[^,.:;!]*(?:\\?| (?:tidak|belum|bukan)(?: (?:sekarang|hari ini|besok))?(?=$|[.;!])))";
const OPEN_ONE =
  "(?:open|place|send|take|set|put|buka|pasang|kirim|ambil)(?: [\\w.]+){0,3}? (?:orders?|positions?|trades?|entry|entries|buys?|sells?|longs?|shorts?|posisi)\\b";
const AT_TIMES =
  "(?:(?:se)?tiap|every|each|besok|tomorrow)(?: (?:hari|pagi|siang|sore|malam|minggu|jam|pukul|senin|selasa|rabu|kamis|jumat|day|morning|evening|night|week|hour|\\w+day|at|\\d[\\d.:]*(?:am|pm)?))*";
/** Where somebody begins to ask for something: "buy pullbacks", "when it falls, sell", "di bawah 1990 beli". */
const ASKS_ENTRY = new RegExp(
  `(?:^|[,.:;!?]|\\b(?:and|then|dan|lalu|terus|(?<!\\b(?:jangan|tidak|belum|mau|usah|perlu) )langsung|you to|if (?:so|yes)|kalau iya|${AT_TIMES}|\\d+))(?: (?:and|then|just|please|always|only|you|can|may|go|dan|lalu|langsung|tolong|boleh|hanya)){0,4} ?\\b(?:${BUY}|${OPEN_ONE})|\\b${IF} [^,.:;!?]{1,40}(?<!\\b(?:peluang|setup|sinyal|signal|buat|untuk|to|layak|bisa|boleh|mau|waktu|harus|yang|a|good|sudah|ada)) (?:beli|jual|buy|sell|entry|eksekusi)(?=,| (?:dan|lalu|terus|and)\\b)`,
);

const CAN_YOU =
  "(?:(?:can|could|will|would(?= you (?:please|open|place|\\w+ .*for me)\\b)) you|please|possible to|able to|how about|tolong|(?:gimana|bagaimana) kalau)";
const BISA = `(?<!\\b(?:saya|sudah|${GOLD}) )(?:bisa|boleh|mau)(?:kah)?`;
/** "Can you set up a grid?" is no question, "can you check whether I should buy?" is one. */
const REQUEST = new RegExp(
  `\\b(?:${CAN_YOU}|${BISA}(?= (?:kamu|anda|tolong|bantu|minta|buat|bikin|cari|cek|anal|atur|tambah))) (?!.*\\b(?:should i|whether|apakah|sebaiknya)\\b)`,
);
/** An order in the form of a question: "can you buy gold?", "bisa beli emas?". "Can I buy gold?" asks whether to. */
const REQUESTS_ENTRY = new RegExp(
  `\\b(?:${CAN_YOU}|${BISA}(?=.*(?:\\d|\\b(?:kamu|anda|tolong|bantu)\\b)))(?: (?:you|please|just|go|do|make|help|me|an?|tolong|bantu|saya|kamu|anda|kita|langsung)){0,4} (?:${OPEN_ONE}|(?:an? )?(?:buy|sell|trad|enter|execut|short|long|order|open|plac|beli|jual|masuk|entry|eksekusi|buka|pasang)(?:e|ing|kan|in)?\\b)`,
);
/** "Buy 0.01 lots, ok?"; no "buy now?". */
const ORDER_WITH_MARK =
  /^(?!.*\b(?:or|atau)\b)(?:(?:i (?:want|'d like) to|saya (?:mau|ingin)) )?(?:buy|sell|open|place|beli|jual|buka|pasang)\b.*(?:\d|\b(?:ok|please|possible|bisa|boleh|can you)\?$)/;

/** A question also where its mark is left out. "Why did you buy?" finds fault. */
const QUESTION =
  /^(?!.*\b(?:why|kenapa|mengapa)\b)(?:.*\?$|(?:.{0,20}, ?)?(?:should (?:i|we)|is (?:it|this|now|gold)|(?:what|which \w+) (?:do|would|should) (?:you|i|we)\b|how(?:'s| is)|apakah?|haruskah|gimana|bagaimana|kapan|berapa(?! ?pun\b)|mana|menurut ?(?:mu|kamu|anda)|(?:saya )?(?:mau|ingin|numpang) tanya|ada (?:peluang|setup|sinyal))\b|.*\b(?:(?:mending|bagus|enak|baik|cocok|better) (?:beli|jual|buy|sell) (?:atau|or)\b|(?:bagus|layak|cocok|ok|aman|naik|turun|murah|mahal) tidak (?:buat|untuk|kalau)\b)|.*\b(?:(?<!\b(?:kalau|if) )(?:tidak|belum|bukan)(?: (?:sekarang|hari ini|besok))?|atau jangan|or not|gimana|bagaimana|berapa)$)/;
const AGREED = /^(?:yes|ya|iya|ok|sure|go ahead|do it|lanjut|lakukan|gas)\b/;

/** Who asks whether to trade, or how things stand, and for no entry beside it, wants an answer and no more. */
function onlyAsks(text: string): boolean {
  const sentences = text.split(/(?<=[.;!?]) /).map((one) => one.trim());
  const last = sentences.findLastIndex((one) => QUESTION.test(one.replace(/[.;!]+$/, "")) && !REQUEST.test(one));
  if (last < 0 || sentences.slice(last + 1).some((one) => AGREED.test(one))) return false;
  return !sentences.some(
    (one) => REQUESTS_ENTRY.test(one) || (one.endsWith("?") ? ORDER_WITH_MARK : ASKS_ENTRY).test(one),
  );
}

/** Who asks to be told of something, and for no entry beside it, wants to hear of it and no more. */
function onlyToBeTold(text: string): boolean {
  const told = [...text.matchAll(IS_TOLD)].some(({ index }) => waivedFrom(text, index) === undefined);
  return told && !ASKS_ENTRY.test(text.replace(TELLING, ""));
}

const ENDS =
  /\b(?:clos(?:e|ing)|exit|flatten|liquidate|reduce|cancel|delete|remove|protect|trail(?:ing)?|break ?even|(?:di|me(?:n|m)?)?(?:tutup|batalkan|lindungi|hapus|kurangi)|(?:move|set|add|geser|pindahkan|pasang)(?: [\w']+){0,3} (?:stop|sl|tp|targets?))\b/;

/** Who writes no more than "analisa emas" wants to know how things stand. */
const ONLY_LOOKS = new RegExp(
  `^(?:(?:tolong|coba|please|can you|bisa) )*(?:${ANALYSIS}|cek|check|${WATCH})(?: at)?(?: ${GOLD})?(?: (?:saja|please|sebentar|bentar|${NOW}))*[.!]?$`,
);

const BOTH = "(?:buy|sell)s?\\W+(?:(?:and|or|dan|atau|maupun) )?(?:buy|sell)s?\\b";
/** "Close every open position (buy and sell)" asks for none. */
const WHICH_ONES = new RegExp(
  `(?<=\\(|\\bposi\\w+\\W+)${BOTH}|\\b${BOTH}(?= posi)|(?<=\\b(?:every|each|all|any) )open\\b`,
  "g",
);

/** Whether work only closes, cancels or protects, as far as its words tell. */
export function onlyEnds(work: string): boolean {
  const said = linesOf(spelled(work)).join(". ").replace(WHICH_ONES, " ");
  return ENDS.test(said.replaceAll("-", " ")) && !ASKS_ENTRY.test(said);
}

/** What is forbidden, up to the next such words. */
const FORBIDDEN = new RegExp(
  `\\b(?:${NOT}|no|without|tanpa)\\b(?:(?!\\b(?:${NOT}|no|without|tanpa)\\b)[^,.:;!?\\n])*`,
  "g",
);

/** As they were written. */
const SENTENCES = /(?<=[.;!?])\s|\n/;

const plain = (text: string) => text.replace(/[\s"*_-]+/g, " ").trim();
const linesOf = (text: string) => text.split("\n").map(plain);
const sentencesOf = (text: string) => linesOf(text).flatMap((line) => line.split(/[.;!?](?= |$)/));

/** Behind a size it is their yes that is meant, not the chart's: "di atas 20 dolar konfirmasi dulu". */
const CONFIRMS_FIRST = /\b(?:ask|check|confirm|tanya|izin|konfirmasi) (?:first|dulu)\b/;

/** From which sizes on a sentence leaves entries to its user: "ask me above 20 dollars". */
export const leftAbove = (sentence: string): AskedAbove | undefined =>
  askedAbove(sentence, (said) => leavesToUser(said) || CONFIRMS_FIRST.test(said));

/**
 * A text without what it forbids of other instruments or the other side than it asks for: "buy gold, don't trade silver".
 * One that asks for neither side leaves buys, as "buy" also stands for any order.
 */
function withoutOthers(said: string): string {
  const asked = linesOf(said.replace(FORBIDDEN, " ")).join(". ");
  const { instruments, sides } = aimOf(ASKS_ENTRY.test(asked) ? asked : "");
  const aim = { instruments, sides: sides.length > 0 ? sides : (["BUY"] as const) };
  return said.replace(FORBIDDEN, (words) => (concerns(words, aim) ? words : " "));
}

/**
 * Whether a request says that no order is wanted, or none without its user's yes, in Indonesian or English. Where that is in
 * doubt it does: an order that waits for its user's press costs less than one that they didn't want. Who wants to be asked
 * from a size on does want the smaller ones; `askedSize` tells that size.
 */
export function wantsNoOrder(request: string): boolean {
  const said = meant(request);
  const own = withoutOthers(said);
  const whole = linesOf(said).join(". ");
  return (
    [...new Set([plain(own), ...linesOf(own)])].some((text) => NO_ORDER.some((words) => words.test(text))) ||
    onlyToBeTold(whole) ||
    onlyAsks(whole) ||
    ONLY_LOOKS.test(whole) ||
    sentencesOf(own).some((sentence) => saysNoEntry(sentence, NO_ENTRY)) ||
    sentencesOf(said).some((sentence) => leavesToUser(sentence) && !leftAbove(inFigures(sentence))?.sizes.length)
  );
}

const MOST_QUOTED = 200;

/** The first sentence that holds orders by itself, as it was written, or the whole where only all of it does. */
function quoted(text: string, holds: (sentence: string) => boolean): string {
  const alone = text.split(SENTENCES).find(holds);
  return oneLine(alone ?? text, MOST_QUOTED).replace(/[\s.,;]+$/, "");
}

/** The words by which a request wants no order, for whoever is told so; nothing where it wants one. */
export const noOrderWords = (request: string): string | undefined =>
  wantsNoOrder(request) ? quoted(request, (one) => wantsNoOrder(`buy\n${one}`)) : undefined;

/** Whether a text that is about an order of this side forbids that side. */
export function forbidsSide(side: keyof typeof NO_SIDE, text: string): boolean {
  const said = meant(text);
  const isOther = ONLY_SIDE[side === "BUY" ? "SELL" : "BUY"].test(said) && !aimOf(said).sides.includes(side);
  return isOther || sentencesOf(said).some((sentence) => saysNoEntry(sentence, NO_SIDE[side]));
}

/** "Yes, gold" answers what was asked back, and asks for nothing by itself. */
const MAX_ANSWER = 4;
const isAnswer = (text: string) => plain(text).split(" ").length <= MAX_ANSWER;
/** Who is to be told of what comes has not been answered yet. */
const LATER = /\b(?:if|when(?:ever)?|once|as soon as|kalau|jika|bila|saat|begitu)\b/i;

/** "Yes, and let me know when it's done" says nothing against the order that was asked for. "OK, tell me how gold is" begins anew. */
const GOES_ON = /^(?:\d|(?:yes|ya|iya|sure|go ahead|do it|lanjut|lakukan|gas)\b)/;

/** Whether somebody asks something, or to be told of it, and for no entry beside that. "Today?" only answers. */
function wantsAnswer(said: readonly string[]): boolean {
  if (!plain(said[0]).includes(" ")) return false;
  const whole = linesOf(spelled(said.join("\n"))).join(". ");
  return onlyAsks(whole) || (!GOES_ON.test(whole) && onlyToBeTold(whole));
}

function asksEntry(text: string): boolean {
  const said = linesOf(spelled(text)).join(". ");
  return ASKS_ENTRY.test(said) || REQUESTS_ENTRY.test(said);
}

/** Where somebody has last asked for something, however short that was. */
const newestAsk = (said: readonly string[]) => said.findLastIndex((text) => !isAnswer(text) || asksEntry(text));

/** "No need to ask", "nggak usah nanya lagi". */
const NO_QUESTION = new RegExp(
  `\\b(?:${NONE}|without|tanpa)(?: (?:need|have|to|usah|perlu))* (?:ask(?:ing)?|tanya|bertanya|konfirmasi|confirm(?:ing)?)\\b`,
);
const AT_ONCE = /\blangsung\b|\bjust (?:do|send|go)\b/;
const ONLY_THAT = new RegExp(`${NO_QUESTION.source}(?: (?:me|saya))?(?: (?:lagi|again|anymore))?\\W*$`);

/** Whether somebody wants an order sent and says that it needs no yes of theirs, or takes back what they had said. */
function letsGo(text: string): boolean {
  const said = spelled(text);
  const isWaived = (one: string) =>
    !CLOSES.test(one) &&
    !leavesToUser(one) &&
    (NO_QUESTION.test(one) || USER_FIRST.some((words) => one.search(words) >= 0));
  const sends = [ENTERS, AT_ONCE, ONLY_THAT].some((words) => words.test(said));
  return sends && !wantsNoOrder(text) && (said.search(RETRACTS) >= 0 || sentencesOf(said).some(isWaived));
}

/** What they had written before that, without what it outweighs. A size that stands beside that stays. */
function outweighed(said: readonly string[]): readonly string[] {
  const from = newestAsk(said);
  if (from < 0 || !letsGo(said[from])) return said;
  return said.map((text, at) =>
    at < from
      ? text
          .split(/(?<=[.,;!?])\s|\n/)
          .filter((one) => !wantsNoOrder(`buy\n${said[from]}\n${one}`))
          .join(" ")
      : text,
  );
}

/**
 * What somebody has written in a talk, without the orders that they had asked for before they last only asked something: those
 * are done by then, or hang on the answer. `said`: the newest last.
 */
export function withoutDone(all: readonly string[]): readonly string[] {
  const said = outweighed(all);
  const last = said.findLastIndex((text) => !isAnswer(text));
  const asks = said.findIndex((_, at) => at >= last && wantsAnswer(said.slice(at)));
  return said.filter((text, at) => text && (at >= asks || wantsNoOrder(text)));
}

/**
 * The same without what they had only asked to be told there and then: "show me my positions" holds no order that they ask for
 * afterwards.
 */
export function stillWanted(said: readonly string[]): string[] {
  const left = withoutDone(said);
  const newest = left.findLastIndex((text) => !isAnswer(text));
  return left.filter(
    (text, at) => at >= newest || LATER.test(text) || !wantsNoOrder(text) || wantsNoOrder(`buy\n${text}`),
  );
}

/** By the time that scheduled work begins, it is the day that "buy gold tomorrow" has named. */
const DUE = new RegExp(`\\b${PUT_TO}\\b(?! (?:saja|dulu|saya))`, "g");

/**
 * Whether scheduled work wants no new order. `words`: what its user had written when an AI put it in its own: that one's "if it
 * rises, buy" doesn't outweigh their "just tell me", or "don't buy".
 */
export function workWantsNoOrder(work: string, words = ""): boolean {
  if (wantsNoOrder(`${spelled(words).replace(DUE, "")}\n${work}`)) return true;
  const own = withoutOthers(meant(stillWanted(words.split("\n")).join("\n")));
  const { sides } = aimOf(spelled(work).replace(FORBIDDEN, " "));
  return onlyToBeTold(linesOf(own).join(". ")) || sides.some((side) => forbidsSide(side, own));
}

/** Words for which new orders wait for their user: those that the user wrote, or the work's own. */
export interface Held {
  said: string;
  by: "user" | "text";
}

export interface HeldTask extends Held {
  task: number;
}

/** The words for which scheduled work opens nothing without its user, as `workWantsNoOrder` reads them. */
export function heldBy(work: string, words = ""): Held | undefined {
  const own = noOrderWords(work);
  if (own !== undefined) return { said: own, by: "text" };
  if (!workWantsNoOrder(work, words)) return undefined;
  return { said: quoted(words, (one) => workWantsNoOrder(work, `buy\n${one}`)), by: "user" };
}

const IT = "(?:it|this|that|the order|ini|itu)\\b";
/** What makes a wish to be asked one for more than the order beside it: "ask me before every trade", "don't buy without my yes". */
const OF_MORE = new RegExp(
  `\\b(?:(?:(?:ever|any|what)\\w*|each|all|more|again|else|others?|another|next|later|future|until|today|tonight|tomorrow|days?|weeks?|orders|positions|entries|trad(?:es?|ing)|tiap|setiap|semua|apapun|lain|lagi|berikut|nanti|sampai|hari|minggu|besok|transaksi)\\b|${NONE}(?: [\\w']+){0,3} ${ENTER} (?!${IT})|(?:before|sebelum)(?: (?:you|kamu|anda))? (?!you|kamu|anda|i\\b|saya|send|(?:di)?kirim|(?:\\w+ )?${IT})\\w)`,
);
const STANDING =
  /\b(?:always|never|from (?:now|here)|no(?:thing)? (?:more|else|other|further)|selalu|pernah|mulai sekarang|seterus)\b/;

/** Whether a sentence that came with an order holds for others, too. In doubt it does. */
function holdsBeyond(sentence: string): boolean {
  const said = plain(spelled(sentence));
  // "Saya mau lihat dulu" is no "lihat dulu saja".
  const rest = USER_FIRST.reduce((left, words) => left.replace(words, " "), said);
  return (
    STANDING.test(said) ||
    speaksOfDemo(sentence) ||
    NO_ORDER.some((words) => words.test(rest)) ||
    [NO_ENTRY, ...Object.values(NO_SIDE)].some((words) => saysNoEntry(rest, words)) ||
    leftAbove(inFigures(said)) !== undefined ||
    (leavesToUser(said) && OF_MORE.test(said))
  );
}

/**
 * What somebody has written up to an order that they have by now, without what was about that one alone: "sell gold, but let me
 * see it first". The last text may only answer what was asked back. `said`: the newest last.
 */
export function withoutSent(said: readonly string[]): string[] {
  const asked = newestAsk(said);
  return said.map((text, at) =>
    at === said.length - 1 || (at === asked && asksEntry(text))
      ? text.split(SENTENCES).filter(holdsBeyond).join("\n")
      : text,
  );
}
