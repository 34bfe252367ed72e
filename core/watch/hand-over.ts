import { wantsNoOrder } from "../../shared/no-order.ts";
import { because, userWords } from "../../shared/refusals/refusals.ts";
import { MAX_TEAM_REQUEST, type TeamCase } from "../../shared/team.ts";
import { orderName, type Watch, type WatchFinding, wordsTo } from "../../shared/watch.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import { going } from "../call/call.ts";
import { flat } from "../desks/flat.ts";
import { sentences } from "../report/page/format.ts";
import { ct, figure } from "../text/ct.ts";
import { type Books, changedMeanwhile, endFinding, isOverdue, limitReached } from "./job.ts";

/** Opens a case of the team for a finding; `why` is for the user. */
export type TeamHandOver = (asked: {
  account: string;
  symbol: string;
  request: string;
  mode?: TeamCase["mode"];
  ask_first?: string;
}) => Promise<{ ok: true; case_id: number; simulated: boolean } | { ok: false; why: string }>;

/** What its user has told the watch stands below the first line, where `writtenOf` looks for it. */
function handRequest(watch: Watch, finding: WatchFinding): string {
  const { name, config } = watch;
  const { symbol, entry, sl, tp, reason } = finding;
  const levels = [entry && ct("entry {v}", { v: entry }), `SL ${figure(sl)}`, tp && `TP ${figure(tp)}`]
    .filter(Boolean)
    .join(", ");
  const found = ct(
    'Pantau "{name}" menemukan {order} {symbol} ({tf}): {levels}. Periksa ulang dan eksekusi bila layak. Alasan:',
    { name, order: orderName(finding), symbol, tf: config.timeframe, levels },
  );
  const first = flat(sentences(found, reason.replace(/\.?$/, ".")), MAX_TEAM_REQUEST);
  return [first, ct("Kata-kata pemilik akun untuk pantauan ini:"), ...wordsTo(watch)].join("\n");
}

function whyUnwanted(books: Books, finding: WatchFinding, { guard }: TradingAccount): string | undefined {
  const watch = books.watches.get(finding.watch_id);
  if (!watch) return ct("Pantauan ini sudah dihapus.");
  if (!watch.enabled) return ct("Pantauan ini mati, jadi peluangnya tidak diserahkan.");
  if (watch.config.entry !== "team") return ct('Pilihan "Saat peluang ditemukan" di pantauan ini sudah diubah.');
  if (books.watches.isOutdated(finding)) return changedMeanwhile();
  if (isOverdue(books, finding)) return ct("Masa berlaku peluang ini sudah habis.");
  if (books.watches.findings.declinedLike(finding, books.now()).length > 0) {
    return ct(
      "Dalam 24 jam terakhir Anda menolak peluang serupa dari pantauan ini. Buka sendiri di Tim bila kini cocok.",
    );
  }
  const n = limitReached(books, watch, guard.mode);
  return n
    ? ct("Batas {n} peluang sehari untuk pantauan ini sudah tercapai. Hari baru mulai pukul 00.00 WIB.", { n })
    : undefined;
}

/**
 * Gives a new finding to the team, and answers the case that it has become. Whatever the team says, the watch sends nothing
 * for it. `account` is connected.
 */
export async function hand(
  books: Books,
  finding: WatchFinding,
  account?: TradingAccount,
  handOver?: TeamHandOver,
): Promise<number | undefined> {
  const { id, watch_id, symbol } = finding;
  const keep = (why: string): undefined =>
    void endFinding(books, finding, "new", {
      status: "not_handed",
      text: ct("Tidak diserahkan ke Tim: {why}", { why }),
    });
  const watch = books.watches.get(watch_id);
  if (!watch) return keep(ct("Pantauan ini sudah dihapus."));
  if (!account) return keep(ct("Akun pantauan ini tidak terhubung ke MT5."));
  if (!handOver) return keep(ct("Tim Trading AI tidak tersedia di sini."));
  const unwanted = whyUnwanted(books, finding, account);
  if (unwanted) return keep(unwanted);

  // The case may have to wait for MT5, and its user may decide otherwise meanwhile.
  const revoked = () => {
    const why = whyUnwanted(books, finding, account);
    return why === undefined ? undefined : because("finding_refused", { why });
  };
  const request = handRequest(watch, finding);
  // Cut short, their words could lack the very wish that speaks against an order.
  if (request.length > MAX_TEAM_REQUEST) {
    return keep(
      ct('Kata-kata Anda untuk pantauan ini terlalu panjang untuk tim. Persingkat "Yang dicari" atau koreksinya.'),
    );
  }
  // A correction may want no order where what is looked for speaks of entries.
  const mode = wordsTo(watch).some(wantsNoOrder) ? "advisor" : undefined;
  const asked = { account: account.key, symbol, request, mode, ask_first: finding.ask_first } as const;
  const answer = await going({ revoked }, () => handOver(asked)).catch(
    (error) => ({ ok: false, why: userWords(error) }) as const,
  );
  if (!answer.ok) return keep(flat(answer.why, 300));
  const note = ct(
    answer.simulated
      ? "Diserahkan ke Tim sebagai peluang #{id} (simulasi, tanpa order sungguhan)."
      : "Diserahkan ke Tim sebagai peluang #{id}.",
    { id: answer.case_id },
  );
  if (books.watches.findings.claimFinding(id, "new", "handed", { note, teamCase: answer.case_id })) {
    books.tell("handed", { watch_id, finding: id }, note);
  }
  return answer.case_id;
}
