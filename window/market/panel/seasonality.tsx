/*
 * Offers a button and a dialog for the yearly pattern of the chosen symbol. They are joined only
 * by one store, so they can be rendered in different places.
 */
import { t } from "../../../shared/i18n/t.ts";
import { SeasonalityDialog } from "../../analysis/seasonality-dialog.tsx";
import { AI_ALLOW } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { screenStore } from "../screen-store.ts";
import { chosenSymbol } from "../state.ts";

const seasonOpen = screenStore(false);

export const SeasonalityButton = () => (
  <div className="mk-season" {...AI_ALLOW}>
    <Button aria-haspopup="dialog" onClick={() => seasonOpen.set(true)}>
      {t("Pola musiman")}
    </Button>
    <p className="mk-hint">{t("Gerak tiap tahun sejak Januari dan persen per bulan.")}</p>
  </div>
);

export function MarketSeasonality() {
  const symbol = chosenSymbol.use();
  // The dialog is mounted only while the store is true, so each opening starts it afresh.
  return seasonOpen.use() && <SeasonalityDialog symbol={symbol} onClose={() => seasonOpen.set(false)} />;
}
