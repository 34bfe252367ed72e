import { aimOf } from "../../shared/aims.ts";
import { spelled } from "../../shared/spelled.ts";

const TELL =
  "(?:tell|show|notify|inform|alert|message|remind|warn|report|explain|write|answer|reply|speak|call|kabari|beri ?tahu|kasih tahu|tunjukkan|tampilkan|jelaskan|lapor(?:kan)?|tulis(?:kan)?|jawab|balas|panggil)";
const OF_MESSAGES = new RegExp(
  `^(?:(?:only|just|always|please|hanya|cukup|selalu|tolong) )*${TELL}\\b|\\b(?:answers?|repl(?:y|ies)|reports?|messages?|noti(?:fications?|ces?)|emojis?|english|indonesian?|language|jargon|sentences?|simple words|my name|jawaban|laporan|pesan|notifikasi|bahasa|kalimat|nama saya)\\b`,
);
/** "Only report" and "notify me first" say what is to be done with orders, and so does all that names some. */
const OF_ORDERS = new RegExp(
  `\\b(?:(?:only|just|hanya|cukup) ${TELL}(?: me| saya)?(?=$|[.,;!])|(?:${TELL}s?|laporan|notifikasi)(?: me| saya)? (?:only|saja)\\b|first|before|until|dulu|sebelum|sampai|without|tanpa|trad(?:e|es|ing)|orders?|transaksi|open(?:ing)?|buka|enter(?:ing)?|entr(?:y|ies)|entri|masuk|lots?|setups?|signals?|sinyal|peluang|stop|wait|pause|hold|tunggu|tahan|berhenti|libur)\\b`,
);
/** "Answer briefly, | never risk more than 10 dollars" */
const CLAUSES = /(?<=[.;!?])\s+|\n|(?:,| and| but| dan| tapi)+ (?!(?:in|with|dalam|dengan) )(?=\S+ \S+ \S+)/;

function isOfMessages(clause: string): boolean {
  const said = spelled(clause).trim();
  const { instruments, sides } = aimOf(said);
  return OF_MESSAGES.test(said) && !OF_ORDERS.test(said) && instruments.length + sides.length === 0;
}

/** What somebody wishes, without how AIs are to write to them, and of what. */
export function withoutMessages(wish: string): string {
  const clauses = wish.split(CLAUSES);
  const others = clauses.filter((clause) => !isOfMessages(clause));
  return others.length < clauses.length ? others.join("\n") : wish;
}
