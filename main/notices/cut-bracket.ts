/*
 * Warns that the sending of an entry with several targets was cut off, and says what became of
 * each target. `tellCutBracket` gives `tellAndLead` a question that calls `look` anew each time it
 * is built, so the box shows the states as they are then. `question` turns that result into the
 * box, with one line for each target from `targetText`.
 */
import type { CutBracket } from "../../core/risk/cut-brackets.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import type { Shell } from "../shell.ts";
import { tellAndLead } from "./cut-grid.ts";
import { figure } from "./notifier.ts";

function targetText({ tp: price, state }: CutBracket["targets"][number]): string {
  const tp = figure(price, 8);
  if (state === "open") return t("Target {tp}: posisinya terbuka.", { tp });
  if (state === "waiting") return t("Target {tp}: ordernya menunggu.", { tp });
  if (state === "ended") return t("Target {tp}: sudah ditutup atau dibatalkan.", { tp });
  // Whatever is neither open, waiting nor ended ends up here, so a new state would be told as not
  // sent until it has its own line above.
  return t("Target {tp}: tidak terkirim, dan ZUV tidak mengirimnya lagi.", { tp });
}

function question({ symbol, targets, rule, why }: CutBracket, whose: string | undefined): MessageBox {
  // One target that is open or waiting is enough for the two buttons. With a single button,
  // `tellAndLead` takes the answer as read and opens no screen.
  const isLeft = targets.some(({ state }) => state === "open" || state === "waiting");
  const detail = [
    t("ZUV tertutup saat mengirim entry ini."),
    targets.map(targetText).join("\n"),
    rule === "set" && t("Aturan break-even yang diminta belum sempat terpasang. ZUV baru saja memasangnya."),
    rule === "missing" && t("Aturan break-even yang diminta tidak terpasang: SL tidak pindah sendiri ke harga entry."),
    ...why.map(toUser),
  ];
  return {
    kind: "warning",
    message: t("Pengiriman entry {symbol} terputus", { symbol: symbol + (whose ? ` (${whose})` : "") }),
    detail: detail.filter(Boolean).join("\n\n"),
    buttons: isLeft ? [t("Lihat posisi"), t("Nanti")] : [t("Mengerti")],
  };
}

/** Its first button leads to what is left of the entry. */
export function tellCutBracket(shell: Shell, { account }: CutBracket, look: () => Promise<CutBracket>): Promise<void> {
  // Just the account comes from the bracket passed in; the rest is what `look` returns.
  const ask = async () => question(await look(), shell.services.runtime!.book.noteName(account));
  return tellAndLead(shell, account, ask, "ringkasan:posisi");
}
