/*
 * Offers a picture of the chart to save or to copy. Both items call captureChartPicture and differ
 * only in the word they pass; the menu doesn't wait for the result.
 */
import { t } from "../../../shared/i18n/t.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Menu } from "../../base/widgets/menu.tsx";
import { useMarketCandles } from "../context.tsx";
import { captureChartPicture } from "../pictures.ts";

export function PictureMenu() {
  // With no candles there is nothing to picture, so the button is disabled until the first arrive.
  const empty = useMarketCandles().liveCandles.length === 0;
  return (
    <Menu
      label={t("Tangkapan chart")}
      items={[
        { icon: "down", label: t("Simpan gambar…"), run: () => void captureChartPicture("save") },
        { icon: "copy", label: t("Salin gambar"), run: () => void captureChartPicture("copy") },
      ]}
      button={(control) => (
        <IconButton label={t("Tangkapan chart")} disabled={empty} {...control}>
          <Icon name="camera" size={18} />
        </IconButton>
      )}
      ai={aiAllow("export")}
    />
  );
}
