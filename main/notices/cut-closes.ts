/*
 * Tells the user which positions were still open when the closing of several was cut off.
 * `stillOpen` is asked both for whether the notice is due and for its list, so what has been
 * closed while it waited drops out, and with nothing left open no box comes.
 */
import { type CutCloses, stillOpen } from "../../core/risk/cut-closes.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Shell } from "../shell.ts";
import { tellAndLead } from "./cut-grid.ts";
import { figure } from "./notifier.ts";

/**
 * Of 12 open positions the box lists ten and then "…", while its title still counts 12.
 */
const LISTED = 10;

export function tellCutCloses(shell: Shell, closes: CutCloses): Promise<void> {
  const { account } = closes;
  // Read at each use, not kept from the start: the notice may wait for long.
  const rt = () => shell.services.runtime!;
  const question = async (): Promise<MessageBox> => {
    const open = await stillOpen(rt(), closes);
    const name = rt().book.noteName(account);
    const listed = open.map(({ ticket, symbol, type, volume }) => `${type} ${figure(volume, 8)} ${symbol} #${ticket}`);
    return {
      kind: "warning",
      message: t("{n} posisi belum ditutup", { n: open.length }) + (name ? ` (${name})` : ""),
      detail: [
        [...listed.slice(0, LISTED), ...(open.length > LISTED ? ["…"] : [])].join("\n"),
        t("Jendela ZUV tertutup atau dimuat ulang sebelum semuanya ditutup, dan ZUV tidak menutupnya sendiri."),
      ].join("\n\n"),
      buttons: [t("Lihat posisi"), t("Nanti")],
    };
  };
  const isDue = async () => (await stillOpen(rt(), closes)).length > 0;
  return tellAndLead(shell, account, question, "ringkasan:posisi", isDue);
}
