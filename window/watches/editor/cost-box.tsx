import type { WatchBoardWatch } from "../../../shared/desks.ts";
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { compactNumber, costText } from "../texts.ts";

interface CostBoxProps {
  /** Of the watch's latest rounds with the chosen model. */
  average: WatchBoardWatch["avg"][string] | undefined;
  /** In a week. */
  rounds: number;
}

export function CostBox({ average, rounds }: CostBoxProps) {
  return (
    <div className="watch-cost">
      {average ? (
        <>
          <p>
            <b>{t("{cost} seminggu", { cost: costText(rounds * average.cost_usd) })}</b>{" "}
            {t("{n} putaran seminggu, sekitar {tok} token.", {
              n: formatNumber(rounds, 0),
              tok: compactNumber(rounds * average.tokens),
            })}
          </p>
          <p className="muted">
            {t(
              "Dari {r} putaran terakhir pantauan ini dengan model ini: rata-rata {tok} token dan {cost} per putaran. Putaran yang menemukan peluang lebih mahal.",
              { r: average.rounds, tok: compactNumber(average.tokens), cost: costText(average.cost_usd) },
            )}
          </p>
        </>
      ) : (
        <>
          <b>{t("Biaya belum terukur")}</b>
          <p className="muted">
            {t(
              "Pantauan ini belum pernah berjalan dengan model ini. Perkiraan muncul setelah beberapa putaran pertamanya.",
            )}
          </p>
        </>
      )}
      <p className="watch-small">
        {t("Angka setara harga API dari Claude Code. Yang terpakai kuota langganan Claude Anda; ini bukan tagihan.")}
      </p>
    </div>
  );
}
