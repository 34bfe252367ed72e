import { t } from "../../../../shared/i18n/t.ts";
import { formatNumber } from "../../format.ts";
import type { CandleChartProps } from "../props.ts";
import type { ChartView, Scene } from "../view/chart-view.ts";
import { PLOT_TOP } from "../view/layout.ts";
import { roundTo } from "../view/numbers.ts";
import { keepFromPlot } from "../view/pointer.ts";

const HALF = 9;

function heightOf({ cross, layout }: Scene): number | null {
  const y = cross?.y ?? null;
  return y !== null && y >= PLOT_TOP + HALF && y <= layout.plotBottom - HALF ? y : null;
}

/** Rides on the crosshair, at the plot's right end. */
export function PlusButton({
  view: { scene },
  onPlus,
}: { view: ChartView } & Required<Pick<CandleChartProps, "onPlus">>) {
  const y = scene.usePart(heightOf);
  const plotW = scene.usePart((now) => now.layout.plotW);
  const price = scene.usePart(({ scale }) => (y === null ? 0 : roundTo(scale.priceOfY(y), scale.digits)));
  if (y === null) return null;
  const shown = formatNumber(price, scene.get().scale.digits);
  return (
    // biome-ignore lint/a11y/useSemanticElements: SVG has no button; it is there only while a pointer is
    <g
      className="chart-plus"
      transform={`translate(${plotW - 20} ${Math.round(y) - HALF})`}
      role="button"
      tabIndex={-1}
      aria-label={t("Menu di harga {price}: alert, order, garis horizontal", { price: shown })}
      onPointerDown={keepFromPlot}
      onPointerMove={keepFromPlot}
      // Taking the focus from the chart would hide the crosshair, and this button with it, before the click.
      onMouseDown={(event) => event.preventDefault()}
      onClick={({ clientX, clientY }) => onPlus({ price, clientX, clientY })}
    >
      <title>{t("Alert, order atau garis horizontal di harga ini")}</title>
      <rect width={18} height={18} rx={4} />
      <path d="M5 9h8M9 5v8" />
    </g>
  );
}
