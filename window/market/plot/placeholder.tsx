/*
 * Finds the reason why the chart has no bars, as an element or text to show in its place.
 */
import type { ReactElement } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useBars } from "./use-bars.ts";
import type { Brick } from "./use-kind-props.ts";

export const noBarsYet = ({ box }: Brick, digits: number): string =>
  t(
    "Harga belum bergerak sejauh ukuran kotak {box}. Perkecil ukuran kotak di menu jenis chart, atau pilih jenis lain.",
    { box: formatNumber(box, digits) },
  );

/** Why there is no chart to show; nothing while there is one. */
export function usePlaceholder(): ReactElement | string | null {
  const { digits } = useMarket();
  const { candles, liveCandles } = useMarketCandles();
  const { bars, brick } = useBars();
  // Bars come first, so a failed poll doesn't hide a chart that can still be drawn. An error then
  // goes before the loading text.
  if (bars.length > 0) return null;
  if (candles.error) return <ErrorText>{candles.error}</ErrorText>;
  if (!brick || liveCandles.length === 0) return t("Memuat candle…");
  // Here candles exist and a brick is set, yet nothing was built from them, so the box size is
  // named as the reason.
  return noBarsYet(brick, digits);
}
