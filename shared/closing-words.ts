const CLOSE = "(?:clos(?:e|es|ing)|exit(?:s|ing)?|(?:di)?tutup|menutup|keluar(?:kan)?)";
const THEM =
  "(?: (?:its?|them|that|this|out|any|anything|all|the|my|an?|open|of|trades?|orders?|positions?|gold|posisi(?:nya|ku)?|order(?:nya)?|trade(?:nya)?|entry(?:nya)?|semua(?:nya)?|apa ?pun|yang|ini|itu|emas|saya|terbuka|\\w*usd\\w*))*";
const NEVER =
  "(?:(?:do not|don't|dont|never|must not|mustn't|should not|shouldn't|may not|can't|cannot|(?:no|don't) need to|jangan(?:lah)?|jgn|(?:tidak|tak|nggak|gak|ga) (?:usah|perlu|boleh))(?: (?:ever|you|pernah|sampai|kamu))*)";
const TO_LEVEL =
  "(?:before|until|till|sebelum|sampai)(?: (?:the|it|my|hits?|reach(?:es)?|kena|mencapai|menyentuh|ke))* (?:tp\\d?|sl|targets?|take profit|stop)";
/** Ends what is said, or leaves it as wide as it is: "don't close in loss" and "jangan tutup hari Jumat" are left to who reads them. */
const SAID = `(?=$|[^\\w' ]| (?:(?:by )?yourself|on your own|sendiri|automatically|otomatis|early|earlier|lebih awal|duluan|dulu|yet|please|ya|at all|without|tanpa|unless i|until i|before i|kecuali saya|sampai saya|sebelum saya|${TO_LEVEL}|and|dan|nanti|biar|because|since|karena|i|i'll|saya)\\b)`;
const I = "(?:i(?:'ll|'d)?|let me|saya|aku|gue)";
const MYSELF = "(?:myself|manually|by hand|sendiri|manual)";

const KEEPS = new RegExp(
  `\\b(?:${[
    `${NEVER} ${CLOSE}${THEM}${SAID}`,
    `no (?:early |automatic )?(?:closing|exits)${THEM}${SAID}`,
    `${I}(?: (?:will|shall|want to|prefer to|would like to|like to|always|only|yang|akan|mau|ingin|selalu))* ${CLOSE}${THEM} ${MYSELF}\\b`,
    `(?:only i|let me|(?:saya|aku|gue)(?: sendiri)? yang)(?: (?:will|may|can|akan|boleh|mau))* ${CLOSE}\\b`,
    `(?:leave|serahkan) (?:the )?(?:${CLOSE}|penutupan(?:nya)?)${THEM} (?:to me|(?:ke|kepada|pada) (?:saya|aku))\\b`,
  ].join("|")})`,
);
/** What a candle does, and what holds under a condition alone. */
const OTHERWISE = /\b(?:candles?|bars?|price|harga|if|when|while|kalau|jika|bila|saat|selama)\b/;

/** Whether somebody plainly says that their positions aren't to be closed for them, in Indonesian or English. */
export const keepsClosing = (text: string): boolean =>
  text
    .toLowerCase()
    .replaceAll("’", "'")
    .split(/[.;!?](?=\s|$)|\n/)
    .map((sentence) => sentence.replace(/[\s"*_-]+/g, " ").trim())
    .some((sentence) => {
      const found = KEEPS.exec(sentence);
      return found !== null && !OTHERWISE.test(sentence.slice(0, found.index));
    });
