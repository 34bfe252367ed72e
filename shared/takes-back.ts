import { aimOf } from "./aims.ts";
import { leavesToUser } from "./no-order.ts";
import { spelled } from "./spelled.ts";

const NOT = "(?:jangan|don't|(?:do|must|should) not|never|tidak (?:usah|perlu|boleh)|no need to)";
/** What ends something, in each of its everyday forms: "dimatikan", "matiin", "ngebatalin", "skip aja", "di-cancel". */
const STEMS =
  "(?:(?:non ?aktif|mati|(?:b(?:er)?)?henti|brenti|akhir|sudah|udah|off)(?:kan|in|i|an)|(?:batal|hapus|copot|cabut|buang|bubar|jeda|tunda|cancel|skip|pause|delete|disable)(?:kan|in|i|an|l?e?d)?)";
const ENDS_IT = `(?:di[ -]?|me(?:m|n|ng|nge)?|nge?|ke)?${STEMS}`;
/** "Turn it off", "switch off the morning one". */
const OFF = "(?:turn|switch|shut)(?:ed|ing)?(?: [\\w']+){0,4} off|shut(?: \\w+)? down|call(?:ed)? (?:\\w+ )?off";

/** What nobody wants who wants it done: to be asked, waited for or late. "Jangan diundur", "ga usah nanya". */
const STAYS =
  "(?:(?:ke)?lupa(?:an|kan)?|forget|ragu|hesitate|khawatir|worry|miss|stop|berhenti|\\w*lewat\\w*|tertinggal|ketinggalan|telat|terlambat|late|(?:ber|me)?n?tanya\\w*|(?:ask|confirm|check with|check in)(?:ing)?|(?:di|me|ng)?konfirmasi\\w*|(?:me)?n?unggu|tunggu|wait(?:ing)?|delay|(?:di)?(?:mundur|undur|geser|ubah|ganti)(?:kan|in|i)?|change|move)";

/** "Don't forget" and "don't cancel it" want it to go on, and "why didn't you" and "should I hold it?" ask. */
const GOES_ON = new RegExp(
  `\\b(?:${[
    `${NOT} (?:(?:sampai|sampe|pernah|ever|kamu|anda|you|be|to) )*(?:${STAYS}|${ENDS_IT}|${OFF})\\b`,
    "(?:why|kenapa|mengapa)\\b[^,.;!?]*|(?:should i|haruskah|(?:apakah )?sebaiknya)\\b.*\\?$",
  ].join("|")})`,
  "g",
);

/** What only wants an answer: "what if I called it off?". "How about cancelling it?" asks for that. */
const ASKS =
  /(?:^|[,;] ?)(?:(?:and|but|so|dan|tapi|jadi) )?(?:(?:if|kalau)\b[^,;?]*, )?(?:what(?:'s)?(?! about)|how(?:'s)?(?! about)|who|when|where|which|(?:is|are|was|were)(?! (?:it possible|there (?:a|any) way))|did|does|do (?:i|we)|has|have|should|(?:apa|apakah|berapa|kapan|siapa|gimana|bagaimana)(?! (?:kalau|bisa|boleh)))\b[^,;?]*\?$/;

/** Whatever says no to something or calls it off. No "stop loss". */
const BACK = `(?:${[
  NOT,
  "not (?:now|today|tonight|tomorrow|any|yet|to|buy|sell|clos|trad|want|need|that|this|gold)\\w*|(?:won't|wouldn't|shouldn't|didn't|doesn't) (?:want|need|buy|sell|close|trade)|no (?:more|longer|thanks?|new|buy|sell|trad|orders?|entr)\\w*",
  "tidak (?:jadi|mau|ingin|akan|lagi|setuju|minat|beli|jual|tutup|order|entry|di ?(?:beli|jual|tutup|buka|kirim|pasang|lanjut|apa)\\w*)|(?:belum|bukan) (?:mau|siap|sekarang|saat|waktu|itu|yang)|enggan|ogah|urung",
  "(?<=^|[,.;!?] ?)(?:no|nope|tidak|jangan)(?=$|[.;!?])",
  `${ENDS_IT}|${OFF}`,
  "cancel\\w*|abort\\w*|undo|revoke|scrap|deactivate|kill(?! ?zones?)|get rid|remove|drop (?:it|that|this|the)|lupakan|forget|never ?mind|changed? my mind|(?:ber|ng)?ubah pikiran",
  "(?<!\\b(?:buy|sell|an?|the|my|limit|trailing|with|dengan|pasang|set|geser|move|pakai) )stop(?! ?(?:loss|limit|orders?|out|at|di|ke|to|\\d))|berhenti|libur (?:saja|dulu)|enough|cukup (?:sekian|sudah|dulu|itu|sampai (?:di )?(?:sini|situ|hari))|sampai (?:di )?sini (?:saja|dulu)|hands off|stay out|leave(?: \\w+){1,3} alone",
  "(?:tunggu|nanti|jangan) (?:dulu|saja)|wait(?! for)|hold o(?:n|ff)|postpone|ask me (?:first|before)|(?:tanya|izin) saya",
].join("|")})\\b`;
const TAKES_BACK = new RegExp(`\\b${BACK}`);
/** Of a few words, and of nothing else: "gak jadi", "never mind", "yang itu batalkan saja". No "jangan panjang-panjang". */
const SHORT = new RegExp(
  `^(?:\\S+ ){0,3}?${BACK}(?:,? (?:saja|dulu|lagi|it|that|this|all|itu|(?:(?:hari|mal[ae]m|minggu) )?ini|semua(?:nya)?|please|thanks|now|today|tonight|sekarang|(?:di)?cek|check|(?:at|jam|pukul) \\d[\\d:.]*|besok|tomorrow|nanti))*\\W*$`,
);

/** "Stop everything" is about orders, too. */
const ALL = /\b(?:semua(?:nya)?|everything|all)\b/;

const ENTERS =
  /\b(?:open(?:ing)?|enter(?:ing)?|entr(?:y|ies)|entri|trad(?:e|es|ing)|orders?|(?:di|mem)?buka|masuk|transaksi|eksekusi)\b/;
const CLOSES = /\b(?:clos(?:e|es|ed|ing)|exit|cut ?loss|(?:di ?|men)?tutup)\b/;
/** What was arranged, by its kind or its time: "yang tiap pagi". */
const WORK =
  /\b(?:tugas|jadwal|tasks?|schedules?|pantauan|watch(?:es)?|automations?|otomasi|senin|selasa|rabu|kamis|jumat|sabtu|(?:mon|tues|wednes|thurs|fri|satur|sun)days?|(?:yang|the|tiap|every)(?: (?:tiap|hari))* (?:jam|pukul|hari|minggu|pagi|siang|sore|malam|besok|day|week|daily|weekly|morning|noon|afternoon|evening|night))\b/;
/** What can be removed or changed without a thought of orders. */
const ELSE =
  /\b(?:alerts?|alarms?|lines?|drawings?|indicators?|charts?|notes?|watchlists?|preferences?|preferensi|sounds?|notifications?|computer|laptop|pc|screen|sl|tp|garis|gambar|indikator|catatan|zona|suara|bunyi|notif\w*|komputer|layar)\b/;

export interface TakenBack {
  said: string;
  /** Whether it may be about orders that open something, and about what ends or changes them. Both where it doesn't tell. */
  entries: boolean;
  ends: boolean;
  /** Whether it names orders or an instrument: "no, never mind" is about what was talked of last. */
  isNamed: boolean;
  /** Whether it names what was arranged. */
  isWork: boolean;
}

/**
 * The sentences of a text that take back orders or what was arranged, in Indonesian or English: they name it, or say nothing else.
 * In doubt one does.
 */
export const takenBack = (text: string): TakenBack[] =>
  text
    .split(/(?<=[.;!?])\s|\n/)
    .map((sentence) => spelled(sentence).trim().replace(ASKS, ""))
    .flatMap((said) => {
      // Whoever wants to be asked first wants nothing to open without them.
      const waits = leavesToUser(said);
      if (!waits && !TAKES_BACK.test(said.replace(GOES_ON, " "))) return [];
      const { instruments, sides } = aimOf(said);
      const enters = sides.length > 0 || ENTERS.test(said);
      const closes = CLOSES.test(said);
      const isElse = ELSE.test(said);
      const isNamed =
        enters || closes || (!isElse && (waits || instruments.length > 0 || (ALL.test(said) && SHORT.test(said))));
      const isWork = WORK.test(said);
      if (!isNamed && !isWork && (isElse || !SHORT.test(said))) return [];
      // Whoever holds gold and says "don't sell it" speaks of its close, too.
      const ends = closes || !enters || sides.includes("SELL");
      return { said, entries: enters || !closes, ends, isNamed, isWork };
    });

/** Whether work speaks of opening something anywhere but in what it forbids. */
export function mayEnter(work: string): boolean {
  const said = spelled(work).replace(/\b(?:jangan|don't|not|never|no|without|tanpa)\b[^,.:;!?\n]*/g, " ");
  return aimOf(said).sides.length > 0 || ENTERS.test(said);
}
