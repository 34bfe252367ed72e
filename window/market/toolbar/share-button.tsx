/*
 * Shows the button that shares the chart through shareChartCapture, without waiting for it to end.
 * It is disabled while there are no candles, and carries AI_DENY where the picture menu has an
 * allowance.
 */
import { t } from "../../../shared/i18n/t.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { useMarketCandles } from "../context.tsx";
import { shareChartCapture } from "../pictures.ts";

export function ShareButton() {
  const empty = useMarketCandles().liveCandles.length === 0;
  return (
    <IconButton
      label={t("Bagikan")}
      tip={t("Bagikan analisa chart ini: gambar, link, dan halaman Analisa")}
      disabled={empty}
      onClick={() => void shareChartCapture()}
      {...AI_DENY}
    >
      <Icon name="share" size={18} />
    </IconButton>
  );
}
