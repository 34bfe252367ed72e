import { spelled } from "../../shared/spelled.ts";

const DID =
  "(?:sent|placed|opened|moved|set|changed|updated|adjusted|closed|cancell?ed|removed|deleted|bought|sold|paused)\\b";
const PASANG =
  "(?:kirim|pasang|buka|pindah|geser|ubah|atur|tutup|batal|hapus|beli|jual|jeda)(?:kan|i)?\\b(?! (?:dulu|nanti)\\b)";
const MEMASANG =
  "me(?:ngirim|masang|mbuka|mindah|nggeser|ngubah|ngatur|nutup|mbatal|nghapus|mbeli|njual|njeda)(?:kan|i)?\\b";
const ORDER =
  "(?<!\\bno )\\b(?:stops?|sl|tp|take profits?|targets?|orders?|positions?|posisi|trading)\\b[^.!?\\n]{0,40}";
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
      `(?:is|are) now (?:at|${DID})`,
      `${SUDAH} (?:berhasil )?di ?${PASANG}`,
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
