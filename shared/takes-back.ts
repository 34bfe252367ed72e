import { aimOf } from "./aims.ts";
import { spelled } from "./spelled.ts";

const NOT = "(?:jangan|don't|(?:do|must|should) not|never|tidak (?:usah|perlu|boleh)|no need to)";
/** What ends something, in each of its everyday forms: "dimatikan", "matiin", "ngebatalin", "skip aja", "di-cancel". */
const STEMS =
  "(?:(?:non ?aktif|mati|(?:b(?:er)?)?henti|brenti|akhir|sudah|udah|off)(?:kan|in|i|an)|(?:batal|hapus|copot|cabut|buang|bubar|jeda|tunda|cancel|skip|pause|delete|disable)(?:kan|in|i|an|l?e?d)?)";
const ENDS_IT = `(?:di[ -]?|me(?:m|n|ng|nge)?|nge?|ke)?${STEMS}`;
/** "Turn it off", "switch off the morning one". */
const OFF = "(?:turn|switch|shut)(?:ed|ing)?(?: [\\w']+){0,4} off|shut(?: \\w+)? down|call(?:ed)? (?:\\w+ )?off";

/**
 * "Don't forget" and "don't cancel it" want it to go on, "why didn't you" and "should I hold it?" ask, and a line on the chart can
 * be removed without a thought of orders.
 */
const GOES_ON = new RegExp(
  `\\b(?:${[
    `${NOT} (?:sampai )?(?:lupa|ragu|khawatir|forget|worry|hesitate|miss|stop|berhenti|lewat(?:kan)?|${ENDS_IT}|${OFF})\\b`,
    "(?:why|kenapa|mengapa)\\b[^,.;!?]*|(?:should i|haruskah|(?:apakah )?sebaiknya)\\b.*\\?$",
    `(?:${ENDS_IT}|remove|turn|switch|shut|kill)(?: (?!(?:tugas|jadwal|tasks?|schedules?)\\b)[\\w']+){0,4}? (?:alerts?|alarms?|lines?|drawings?|indicators?|charts?|notes?|sounds?|notifications?|computer|laptop|pc|screen|garis|gambar|indikator|catatan|zona|suara|bunyi|notif\\w*|komputer|layar)\\b(?: off\\b)?`,
  ].join("|")})`,
  "g",
);

/** Whatever says no to something, calls it off, or leaves things as they are. No "stop loss", and no "keep me posted". */
const TAKES_BACK = new RegExp(
  `\\b(?:${[
    NOT,
    "not (?:now|today|tonight|tomorrow|any|yet|to|buy|sell|clos|trad|want|need|that|this|gold)\\w*|(?:won't|wouldn't|shouldn't|didn't|doesn't) (?:want|need|buy|sell|close|trade)|no (?:more|longer|thanks?|new|buy|sell|trad|orders?|entr)\\w*",
    "tidak (?:jadi|mau|ingin|akan|lagi|setuju|minat|beli|jual|tutup|order|entry|di ?(?:beli|jual|tutup|buka|kirim|pasang|lanjut|apa)\\w*)|(?:belum|bukan) (?:mau|siap|sekarang|saat|waktu|itu|yang)|enggan|ogah|urung",
    "(?:^|[,.;!?] ?)(?:no|nope|tidak|jangan)(?=$|[.;!?])",
    `${ENDS_IT}|${OFF}`,
    "cancel\\w*|abort\\w*|undo|revoke|scrap|deactivate|kill(?! ?zones?)|get rid|remove|drop (?:it|that|this|the)|lupakan|forget|never ?mind|changed? my mind|(?:ber|ng)?ubah pikiran",
    "(?<!\\b(?:buy|sell|an?|the|my|limit|trailing|with|dengan|pasang|set|geser|move|pakai) )stop(?! ?(?:loss|limit|orders?|out|at|di|ke|to|\\d))|berhenti|libur|enough|cukup (?:sekian|sudah|dulu|itu|sampai (?:di )?(?:sini|situ|hari))|sampai (?:di )?sini (?:saja|dulu)|hands off|stay out",
    "(?:di ?|mem)?biar(?:kan|in|lah)|biar (?:saja|jalan|dulu|tetap)|(?:di)?(?:tahan|simpan|pertahankan)|(?:tunggu|nanti|jangan) (?:dulu|saja)|wait(?! for)|hold|postpone|leave|keep(?! (?:me|us|an eye|up)\\b)|let (?:it|them|\\w+ \\w+|\\w+) (?:run|ride|be|open)",
  ].join("|")})\\b`,
);

const ENTERS =
  /\b(?:open(?:ing)?|enter(?:ing)?|entr(?:y|ies)|entri|trad(?:e|es|ing)|orders?|(?:di|mem)?buka|masuk|transaksi|eksekusi)\b/;
const CLOSES = /\b(?:clos(?:e|es|ed|ing)|exit|cut ?loss|(?:di ?|men)?tutup)\b/;
/** Whoever holds gold and says "don't sell it", or "leave it", speaks of its close, too. */
const KEEPS = /\b(?:sell(?:ing)?|leave|keep|hold|let|biar\w*|(?:di ?|men)?jual|(?:di)?(?:tahan|simpan|pertahankan))\b/;

export interface TakenBack {
  said: string;
  /** Whether it may be about orders that open something, and about what ends or changes them. Both where it doesn't tell. */
  entries: boolean;
  ends: boolean;
  /** Whether it names orders or an instrument at all: "no, never mind" is about what was talked of last. */
  isNamed: boolean;
}

/** The sentences of a text that take something back, in Indonesian or English. In doubt one does. */
export const takenBack = (text: string): TakenBack[] =>
  text
    .split(/(?<=[.;!?])\s|\n/)
    .map((sentence) => spelled(sentence).trim())
    .filter((said) => TAKES_BACK.test(said.replace(GOES_ON, " ")))
    .map((said) => {
      const { instruments, sides } = aimOf(said);
      const enters = sides.length > 0 || ENTERS.test(said);
      const closes = CLOSES.test(said);
      const ends = closes || !enters || KEEPS.test(said);
      return { said, entries: enters || !closes, ends, isNamed: enters || instruments.length > 0 };
    });

/** Whether work speaks of opening something anywhere but in what it forbids. */
export function mayEnter(work: string): boolean {
  const said = spelled(work).replace(/\b(?:jangan|don't|not|never|no|without|tanpa)\b[^,.:;!?\n]*/g, " ");
  return aimOf(said).sides.length > 0 || ENTERS.test(said);
}

export const mayClose = (work: string): boolean => CLOSES.test(spelled(work));
