import type { LostRules } from "../../core/risk/lost-rules.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Shell } from "../shell.ts";
import { tellAndLead } from "./cut-grid.ts";

const names = (symbols: readonly string[]): string => [...new Set(symbols)].join(", ");

function question({ stops, grids }: LostRules, whose: string | undefined): MessageBox {
  const detail = [
    t(
      "Ini terjadi bila MT5 dipasang ulang, dipindah ke komputer lain, login ke akun lain saat ZUV tertutup, atau terputus saat aturannya dikirim.",
    ),
    stops.length > 0 &&
      t(
        "Break-even atau trailing stop untuk {n} posisi ({symbols}) tidak berjalan lagi: SL-nya tetap di tempat terakhir. Pasang lagi bila masih perlu.",
        { n: stops.length, symbols: names(stops) },
      ),
    grids.length > 0 &&
      t("Grid {symbols} tidak ditutup lagi saat target totalnya tercapai. Di panel Grid Anda bisa memasang TP.", {
        symbols: names(grids),
      }),
  ];
  return {
    kind: "warning",
    message: t("EA melupakan aturan otomatis") + (whose ? ` (${whose})` : ""),
    detail: detail.filter(Boolean).join("\n\n"),
    buttons: [t("Lihat posisi"), t("Mengerti")],
  };
}

/** Its first button leads to the positions. */
export function tellLostRules(shell: Shell, lost: LostRules): Promise<void> {
  const { account } = lost;
  const ask = () => question(lost, shell.services.runtime!.book.noteName(account));
  return tellAndLead(shell, account, ask, "ringkasan:posisi");
}
