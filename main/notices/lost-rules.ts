/*
 * Tells the user that automatic rules no longer run in the connected terminal, or that a grid went
 * past its total target unwatched. `tellLostRules` keeps what is still lost in `left`; its `isDue`
 * refreshes that, and the box and the route are both made from it. `question` sorts the rules into
 * forgotten ones and ones that stand in another MT5, which get different advice. It goes through
 * `tellWhile`, so an open box gives way when its content changes.
 */
import { type LostRules, stillLost } from "../../core/risk/lost-rules.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { Shell } from "../shell.ts";
import { tellWhile, whichGrid } from "./cut-grid.ts";
import { figure } from "./notifier.ts";

/**
 * Only an explicit `true` counts, so a rule without the mark is taken as forgotten.
 */
const isElsewhere = ({ elsewhere }: LostRules["stops" | "grids"][number]): boolean => elsewhere === true;

/**
 * Each symbol is named once, though the count beside it is of positions: two on EURUSD and one on
 * XAUUSD read as 3 positions (EURUSD, XAUUSD).
 */
const names = (stops: LostRules["stops"]): string => [...new Set(stops.map(({ symbol }) => symbol))].join(", ");

function question(
  { stops, grids, passed }: LostRules,
  whose: string | undefined,
  currency: string,
  mode: ExecutionMode,
): MessageBox {
  const isMissing = stops.length + grids.length > 0;
  const [keptStops, lostStops] = [stops.filter(isElsewhere), stops.filter((one) => !isElsewhere(one))];
  const [keptGrids, lostGrids] = [grids.filter(isElsewhere), grids.filter((one) => !isElsewhere(one))];
  // One forgotten rule is enough for the title about forgetting, even beside rules that stand
  // elsewhere. If all the missing ones are elsewhere, the milder title is used, and with none
  // missing the box is about passed targets alone.
  const hasForgotten = lostStops.length + lostGrids.length > 0;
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
    lostStops.length > 0 &&
      t(
        "Break-even atau trailing stop untuk {n} posisi ({symbols}) tidak berjalan lagi: SL tidak dipasang atau digeser lagi, dan posisi tanpa SL tetap tanpa SL. Pasang lagi bila masih perlu.",
        { n: lostStops.length, symbols: names(lostStops) },
      ),
    lostGrids.length > 0 &&
      t("Tidak ditutup lagi saat target totalnya tercapai: {grids}. Di panel Grid Anda bisa memasang TP.", {
        grids: lostGrids.map(whichGrid).join(", "),
      }),
    keptStops.length > 0 &&
      t(
        "Break-even atau trailing stop untuk {n} posisi ({symbols}) ada di MT5 yang terhubung sebelumnya. Selama MT5 itu berjalan, SL-nya tetap digeser, juga bila aturan di sini lebih longgar. Bila MT5 itu tidak berjalan lagi, SL tidak dipasang atau digeser lagi: pasang lagi di sini bila masih perlu.",
        { n: keptStops.length, symbols: names(keptStops) },
      ),
    keptGrids.length > 0 &&
      t(
        "Target total {grids} ada di MT5 yang terhubung sebelumnya. Selama MT5 itu berjalan, gridnya tetap ditutup di target itu, juga bila Anda memasang TP di sini. Bila MT5 itu tidak berjalan lagi, Anda bisa memasang TP di panel Grid.",
        { grids: keptGrids.map(whichGrid).join(", ") },
      ),
    isMissing &&
      mode === "DRY_RUN" &&
      t("ZUV sedang dalam mode simulasi dan tidak mengirimnya: pasang sendiri di MT5, atau aktifkan LIVE dulu."),
  ];
  return {
    kind: "warning",
    message:
      (hasForgotten
        ? t("EA melupakan aturan otomatis")
        : isMissing
          ? t("Aturan otomatis Anda tidak ada di MT5 ini")
          : t("Grid sudah melewati target totalnya")) + (whose ? ` (${whose})` : ""),
    detail: detail.filter(Boolean).join("\n\n"),
    buttons: [isMissing ? t("Lihat posisi") : t("Buka panel Grid"), t("Mengerti")],
  };
}

/** Its first button leads to the positions, or to the grids if it is about these alone. */
export async function tellLostRules(shell: Shell, lost: LostRules): Promise<void> {
  const { account } = lost;
  // Shared by the three functions below. `tellAndLead` waits for `isDue` before it builds a box,
  // so `ask` finds it fresh; a question built first would tell the state of the look before.
  let left = lost;
  const isMissing = () => left.stops.length + left.grids.length > 0;
  const isDue = async () => {
    // Checked against the whole of `lost`, not against what the last look left over.
    left = await stillLost(shell.services.runtime!, lost);
    return isMissing() || left.passed.length > 0;
  };
  const ask = () => {
    const { book, mode } = shell.services.runtime!;
    return question(left, book.noteName(account), book.get(account)?.last?.currency ?? "", mode);
  };
  // A function, because the last missing rule may be set again while the notice waits: the button
  // then leads to the grids, in line with its own text.
  return tellWhile(shell, account, ask, () => (isMissing() ? "ringkasan:posisi" : "pasar:grid"), isDue);
}
