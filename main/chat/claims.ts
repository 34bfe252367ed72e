import { spelled } from "../../shared/spelled.ts";
import { takenBack } from "../../shared/takes-back.ts";

/** What only looks or tells changes nothing: "I've checked your gold". */
const LOOKED =
  "(?:look|check|review|read|analy[sz]|explain|list|mention|notic|compar|calculat|estimat|consider|includ|summari[sz]|search|answer|describ|show|assum|us|tri|ask|not|ne|inde|recommend|suggest|want|expect|receiv|learn|talk|discuss|refer|fail|outlin|highlight|provid)ed\\b";
const DID = `(?!${LOOKED})(?:\\w{2,}ed|sent|set|put|cut|shut|bought|sold|made|taken|undone|begun|started)\\b`;
const LIHAT =
  "(?:lihat|cek|periksa|baca|jelas|analis|hitung|banding|sebut|rangkum|ringkas|sampai|cari|tulis|jawab|bahas|coba|tanya|pahami|mengerti|tampil|tunjuk|bilang|pelajari|pertimbang|duga|perkira|temu|dapat|beri|urai|papar|informasi|kabar|ketahu|terima|miliki|amat)";
const PASANG = `(?!(?:di)?${LIHAT})(?:\\w{2,}(?:kan|i|in)|kirim|pasang|buka|pindah|geser|ubah|atur|tutup|batal|hapus|beli|jual|jeda|stop|buat|catat|simpan)\\b(?! (?:dulu|nanti)\\b)`;
const MEMASANG =
  "(?!me(?:lihat|ng?e?cek|meriksa|mbaca|njelas|nganalis|nghitung|mbanding|nyebut|rangkum|ringkas|nyampai|ncari|nulis|njawab|mbahas|ncoba|nanya|mahami|ngerti|nampil|nunjuk|mpelajari|mpertimbang|nduga|mperkira|miliki|masuki|ncapai|lewati|nyentuh|mberi|nemu|ndapat|nguraikan|maparkan|nginformasi|ngetahui|nerima|ngamati|mantau|nunggu)\\w*)me\\w{4,}";
const ORDER =
  "(?<!\\bno )\\b(?:stops?|sl|tp|take profits?|targets?|orders?|positions?|posisi|trading|alerts?|alarms?|tasks?|schedules?|watch(?:es)?|tugas|jadwal|pantauan|pengingat)\\b[^.!?\\n]{0,40}";
const SUDAH = "(?:sudah|telah|berhasil)";
/** "Once I've sent it" and "after the order has been placed" tell of what may come. It looks back only where the words are. */
const now = (words: string) =>
  `(?=${words})(?<!\\b(?:once|after|when|until|if|before|setelah|kalau|saat|sebelum)\\b[^.!?\\n]*)`;

/** The answer's own doing: "I've closed your gold", "Done, your stop is at 1992 now". "Done. Here is the table" is none. */
const OWN_DEED = new RegExp(
  [
    now(`\\bi(?:'ve| have)(?: (?:just|now|also|already|successfully))* ${DID}`),
    now(`\\bi(?: (?:just|now|also))? (?!set\\b)${DID}`),
    `\\b${SUDAH} saya ${PASANG}`,
    now(`\\bsaya ${SUDAH} (?:berhasil )?${MEMASANG}`),
    `^(?:(?:ok|sure|great|baik)\\W+)?(?:all )?(?:done|set|selesai|beres|sudah|berhasil)(?:\\W*$|[,.:;!]+ (?!here|berikut|ini )[^\\n]{0,30}${ORDER})`,
  ].join("|"),
);
/** Whoever has looked may tell so what others have done. */
const DEED = new RegExp(
  now(
    `${ORDER}\\b(?:${[
      `(?:has|have) (?:now |just )?been (?:successfully )?${DID}`,
      `(?:is|are) now (?:at|on|off|in place|active|${DID})`,
      `${SUDAH} (?:berhasil )?(?:di ?${PASANG}|ter(?:pasang|kirim|jadwal|simpan|atur|hapus|batal|buat|setel)\\w*)`,
      "sekarang (?:di|menjadi)\\b",
    ].join("|")})`,
  ),
);

/**
 * Whether an answer says that something was done at the broker. In doubt it does: whoever asks knows that its turn has changed
 * nothing, and what they then tell is true in any case.
 */
export function claimsDeed(answer: string, hasLooked: boolean): boolean {
  const said = spelled(answer.replace(/[*_`]/g, "")).trim();
  return OWN_DEED.test(said) || (!hasLooked && DEED.test(said));
}

/** Who wants to hear something, greets or thanks counts on no deed. */
const ONLY_TALKS = new RegExp(
  "^(?:(?:tolong|coba|please|can you|bisa|ok|oke|and|dan|terus|lalu|jadi|so|hm+)\\W+)*(?:" +
    "what|how|who|why|when|which|where|explain|tell|show|list|check|look|analy[sz]e|read|thanks?|thank you|hello|hi|" +
    "apa|apakah|berapa|gimana|bagaimana|kapan|siapa|kenapa|mengapa|jelaskan|lihat|cek|tampilkan|sebutkan|cerita(?:kan)?|" +
    "anali[sz](?:a|is)|baca(?:kan)?|terima ?kasih|makasih|halo|hai|selamat)\\b|\\b(?:berapa|gimana|bagaimana|apa|kapan|kenapa)\\W*$",
);
const REQUEST = /^\W*(?:(?:ok|oke|and|dan|so|jadi)\W+)*(?:(?:can|could|will|would) you|please|tolong|bisa|boleh)\b/;

/** Whether its user wants something done, in any sentence: "how is my gold? close it". */
export const wantsDeed = (asked: string): boolean =>
  asked
    .split(/(?<=[.;!?])\s+|\n/)
    .map((sentence) => spelled(sentence).trim())
    .some((one) => one !== "" && !ONLY_TALKS.test(one) && (!one.endsWith("?") || REQUEST.test(one)));

const OF_ORDERS =
  /\b(?:orders?|positions?|stops?|sl|tp|targets?|limits?|buys?|sells?|clos(?:e|ing)|cancel\w*|posisi|beli|jual|(?:di)?tutup|(?:di)?batal\w*)\b/;

/** Whether what its user wants done may be about orders or positions. */
export const wantsOrders = (asked: string): boolean => OF_ORDERS.test(spelled(asked));

const LONGEST_YES = 800;
const COURTESY = /\b(?:anything|something) else\b[^?]*\?\W*$|\bada (?:lagi|yang lain)\b[^?]*\?\W*$/i;

/** "Okay" to "make it half": whoever reads no more than that takes it for done. What asks back is none. */
export const isBareYes = (answer: string): boolean =>
  answer.length <= LONGEST_YES && !/\?\W*$/.test(answer.replace(COURTESY, ""));

/** "I've cancelled it", "it is off now"; no "I've scheduled it, and it can be cancelled at any time". */
const ENDED = new RegExp(
  "\\b(?:i|i've|i have|been|is|are|sudah|telah|berhasil)(?: (?:just|now|also|already|successfully|saya|berhasil))* " +
    "(?:(?:cancell?|delet|remov|stopp|paus|disabl|deactivat|end|skipp)ed\\b|(?:(?:turned|switched|called)(?: \\w+){0,4} )?off\\b|" +
    "(?:di ?|me\\w{0,2})?(?:batal|hapus|mati|henti|jeda|non ?aktif|cabut)(?:kan|in)?\\b)",
);

/** What an answer clearly says to have ended of what was arranged: "the morning task is off now, I've cancelled it". */
export const claimedEnds = (answer: string): string =>
  answer
    .split(/(?<=[.;!?])\s|\n/)
    .filter((sentence) => claimsDeed(sentence, false) && ENDED.test(spelled(sentence)))
    .filter((sentence) => takenBack(sentence).some(({ isNamed, isWork }) => isWork || !isNamed))
    .join("\n");
