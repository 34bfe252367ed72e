/** The one spelling that the tables of words know, and the others that people type. */
const SPELLINGS = new Map(
  Object.entries({
    tidak: "tak tdk ga gak gk nggak ngga enggak engga ndak kagak",
    "tidak usah": "gausah",
    "tidak mau": "gamau",
    "tidak jadi": "gajadi gajd gakjadi gkjadi nggakjadi",
    jadi: "jd",
    "tidak boleh": "gaboleh",
    "tidak perlu": "gaperlu",
    jangan: "jgn jngn jangn",
    belum: "blm blum belom",
    saja: "aja doang",
    hanya: "cuma cuman",
    dulu: "dl dlu dahulu",
    nanti: "ntar entar tar nti ntr",
    ingin: "pengen pengin pingin kepengen kepingin",
    entry: "op",
    tanya: "nanya nanyain",
    saya: "aku gue gua gwe gw ane aq sy",
    kalau: "kalo klo jika bila apabila",
    sudah: "udah udh sdh",
    saat: "pas ketika",
    setelah: "sesudah",
    untuk: "utk",
    dari: "dr dri",
    sampai: "sampe",
    dengan: "dgn",
    yang: "yg",
    stop: "setop",
    tunggu: "nunggu menunggu tungguin",
    lihat: "liat",
    tahu: "tau",
    kabari: "kabarin kabarkan infoin infokan",
    kasih: "kasi",
    sampaikan: "sampein sampaiin",
    telepon: "telp telpon telfon tlp tlpn",
    wa: "whatsapp whatsap",
    telegram: "tele",
    izin: "ijin seizin seijin",
    risiko: "resiko",
    pakai: "pake memakai gunakan menggunakan",
    uang: "duit",
    sungguhan: "beneran betulan",
    besar: "gede kegedean kebesaran",
    sedikit: "dikit",
    ok: "oke okay okey",
    "don't": "dont",
    "can't": "cant cannot",
    "don't need": "needn't neednt",
    until: "till til",
  }).flatMap(([word, others]) => others.split(" ").map((other) => [other, word] as const)),
);

/** What people add to verbs: "cariin", "belikan". */
const BARE_VERBS =
  "cari|beli|jual|buka|pasang|tutup|kirim|ambil|eksekusi|order|entry|cek|lihat|liat|pantau|analisa|pikir";
const VERBS = new RegExp(`\\b(${BARE_VERBS})(?:in|kan)\\b`, "g");

/** A text in small letters and one spelling: "jgn besar2 ordernya dong" is "jangan besar order". */
export const spelled = (text: string): string =>
  text
    .toLowerCase()
    .replaceAll("’", "'")
    .replace(/\bapa(?:[- ](?:apa|pun)|2)\b/g, "apapun")
    .replace(/\b([a-z]{3,20})(?:[- ]\1(?:an|in)?|2)\b/g, "$1")
    .replace(/\b(?!(?:ha|ta|na|pu|berta)nya\b)([a-z]{2,20})-?nya\b/g, "$1")
    .replace(VERBS, "$1")
    .replace(/\b[pm]utusin\b/g, "putuskan")
    .replace(/\b[tn]entuin\b/g, "tentukan")
    .replace(/\b(?![a-z]*(?:la|pa|ba|si|bang)ku\b)([a-z]{4,20})ku\b/g, "$1 saya")
    .replace(/[a-z][a-z'\d]*/g, (word) => SPELLINGS.get(word) ?? word)
    .replace(/(?<!\bbilang) (?:ya|yah|dong|deh|sih|nih|kok|loh)\b/g, "");
