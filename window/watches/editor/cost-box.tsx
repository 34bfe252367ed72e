/*
 * Shows what a watch would use in a week, by multiplying the measured average of one round by the
 * planned number of rounds. Without an average it says that the cost is not measured yet; with an
 * average but no price it shows tokens only. It keeps no state, so a change of model or schedule
 * in the editor shows at once through its props.
 */
import type { WatchBoardWatch } from "../../../shared/desks.ts";
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { paidText } from "../../base/paid-text.ts";
import { compactNumber, costText } from "../texts.ts";

interface CostBoxProps {
  /** Of the watch's latest rounds with the chosen model. */
  average: WatchBoardWatch["avg"][string] | undefined;
  /** In a week. */
  rounds: number;
}

/**
 * With 180 rounds a week and an average of 0.02 dollars and 5,000 tokens, it shows 3.60 dollars
 * and 900,000 tokens.
 */
export function CostBox({ average, rounds }: CostBoxProps) {
  // Of another service's price only its user can tell.
  const priced = average !== undefined && average.cost_usd > 0;
  // The cost hangs on `priced`, but the tokens and the closing note need only an average, so a
  // cost of 0 leaves out the money and never reads as free.
  return (
    <div className="watch-cost">
      {average ? (
        <>
          <p>
            {priced && <b>{t("{cost} seminggu", { cost: costText(rounds * average.cost_usd) })} </b>}
            {t("{n} putaran seminggu, sekitar {tok} token.", {
              n: formatNumber(rounds, 0),
              tok: compactNumber(rounds * average.tokens),
            })}
          </p>
          <p className="muted">
            {priced
              ? t(
                  "Dari {r} putaran terakhir pantauan ini dengan model ini: rata-rata {tok} token dan {cost} per putaran. Putaran yang menemukan peluang lebih mahal.",
                  { r: average.rounds, tok: compactNumber(average.tokens), cost: costText(average.cost_usd) },
                )
              : t("Dari {r} putaran terakhir pantauan ini dengan model ini: rata-rata {tok} token per putaran.", {
                  r: average.rounds,
                  tok: compactNumber(average.tokens),
                })}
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
      {average && (
        <p className="watch-small">
          {average.service
            ? paidText(average.service)
            : t(
                "Angka setara harga API dari Claude Code. Yang terpakai kuota langganan Claude Anda; ini bukan tagihan.",
              )}
        </p>
      )}
    </div>
  );
}
