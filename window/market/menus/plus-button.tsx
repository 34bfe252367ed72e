import { t } from "../../../shared/i18n/t.ts";
import { onTick } from "../../../shared/on-tick.ts";
import type { PagePoint } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useChart } from "../../base/chart/use-chart.ts";
import type { Scene } from "../../base/chart/view/chart-view.ts";
import { PLOT_TOP } from "../../base/chart/view/layout.ts";
import { keepFromPlot } from "../../base/chart/view/pointer.ts";
import { formatNumber } from "../../base/format.ts";
import "./plus-button.css";

const HALF = 9;

function heightOf({ cross, layout }: Scene): number | null {
  const y = cross?.y ?? null;
  return y !== null && y >= PLOT_TOP + HALF && y <= layout.plotBottom - HALF ? y : null;
}

type OnPlus = (at: PagePoint & { price: number }) => void;

/** Rides on the crosshair, at the plot's right end. */
function PlusButton({ onPlus }: { onPlus: OnPlus }) {
  const { scene } = useChart();
  const y = scene.usePart(heightOf);
  const plotW = scene.usePart((now) => now.layout.plotW);
  const price = scene.usePart(({ scale }) =>
    y === null ? 0 : onTick(scale.priceOfY(y), scale.digits, scale.tickSize),
  );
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

export const plusLayer = (onPlus: OnPlus): ChartLayer => ({ id: "plus", handles: <PlusButton onPlus={onPlus} /> });
