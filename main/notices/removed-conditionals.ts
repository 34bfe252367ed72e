/*
 * Builds the warning for conditional orders removed from the EA, one line per order, and passes it
 * on with the route to automation. As the question is a callback, the account's note name is read
 * only when the helper asks for the text.
 */
import type { RemovedConditionals } from "../../core/automation/records.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import { number } from "../../shared/refusals/wording.ts";
import type { Shell } from "../shell.ts";
import { tellAndLead } from "./cut-grid.ts";

function question({ orders }: RemovedConditionals, whose: string | undefined): MessageBox {
  // Each line is one whole sentence with placeholders, so a translation can move the id, symbol
  // and level around freely.
  const listed = orders.map(({ id, symbol, level }) =>
    t("Order bersyarat #{id}: {symbol} di level {level}", { id, symbol, level: number(level) }),
  );
  return {
    kind: "warning",
    message: t("Order bersyarat dihapus dari EA") + (whose ? ` (${whose})` : ""),
    detail: [
      listed.join("\n"),
      t(
        "EA di MT5 masih menjaganya, tetapi data ZUV tidak mengenalnya. Ini terjadi bila salinan lama folder data dikembalikan, atau datanya mulai kosong.",
      ),
      t("Order ini tidak akan terkirim. Pasang lagi bila masih diinginkan."),
    ].join("\n\n"),
    buttons: [t("Buka Otomasi"), t("Mengerti")],
  };
}

/** Its first button leads to what waits now. */
export function tellRemovedConditionals(shell: Shell, removed: RemovedConditionals): Promise<void> {
  const { account } = removed;
  // Needs a running runtime, since the assertion would throw on undefined here.
  const ask = () => question(removed, shell.services.runtime!.book.noteName(account));
  return tellAndLead(shell, account, ask, "otomasi");
}
