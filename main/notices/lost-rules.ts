import { type LostRules, stillLost } from "../../core/risk/lost-rules.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { Shell } from "../shell.ts";
import { tellWhile, whichGrid } from "./cut-grid.ts";
import { figure } from "./notifier.ts";

const names = (stops: LostRules["stops"]): string => [...new Set(stops.map(({ symbol }) => symbol))].join(", ");

function question(
  { stops, grids, passed }: LostRules,
  whose: string | undefined,
  currency: string,
  mode: ExecutionMode,
): MessageBox {
  const hasForgotten = stops.length + grids.length > 0;
  const detail = [
    ...passed.map(({ symbol, profit, target }) =>
      t(
        "Untung grid {symbol} melewati target totalnya ({target} {currency}) saat EA tidak memantaunya. Untungnya terakhir {profit} {currency}. ZUV tidak menutupnya sendiri: Anda bisa menutupnya di panel Grid. Begitu untungnya turun di bawah target, targetnya dipasang lagi.",
        { symbol, profit: figure(profit), target: figure(target), currency },
      ),
    ),
    hasForgotten &&
      t(
        "Ini terjadi bila MT5 dipasang ulang, dipindah ke komputer lain, login ke akun lain saat ZUV tertutup, atau terputus saat aturannya dikirim.",
      ),
    stops.length > 0 &&
      t(
        "Break-even atau trailing stop untuk {n} posisi ({symbols}) tidak berjalan lagi: SL-nya tetap di tempat terakhir. Pasang lagi bila masih perlu.",
        { n: stops.length, symbols: names(stops) },
      ),
    grids.length > 0 &&
      t("Tidak ditutup lagi saat target totalnya tercapai: {grids}. Di panel Grid Anda bisa memasang TP.", {
        grids: grids.map(whichGrid).join(", "),
      }),
    hasForgotten &&
      mode === "DRY_RUN" &&
      t("ZUV sedang dalam mode simulasi dan tidak mengirimnya: pasang sendiri di MT5, atau aktifkan LIVE dulu."),
  ];
  return {
    kind: "warning",
    message:
      (hasForgotten ? t("EA melupakan aturan otomatis") : t("Grid sudah melewati target totalnya")) +
      (whose ? ` (${whose})` : ""),
    detail: detail.filter(Boolean).join("\n\n"),
    buttons: [hasForgotten ? t("Lihat posisi") : t("Buka panel Grid"), t("Mengerti")],
  };
}

/** Its first button leads to the positions, or to the grids if it is about these alone. */
export async function tellLostRules(shell: Shell, lost: LostRules): Promise<void> {
  const { account } = lost;
  let left = lost;
  const hasForgotten = () => left.stops.length + left.grids.length > 0;
  const isDue = async () => {
    left = await stillLost(shell.services.runtime!, lost);
    return hasForgotten() || left.passed.length > 0;
  };
  const ask = () => {
    const { book, mode } = shell.services.runtime!;
    return question(left, book.noteName(account), book.get(account)?.last?.currency ?? "", mode);
  };
  return tellWhile(shell, account, ask, () => (hasForgotten() ? "ringkasan:posisi" : "pasar:grid"), isDue);
}
