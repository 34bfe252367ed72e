/*
 * Lays up to three notices over the plot, and a button in each that takes the view back: to the
 * price when it is off a hand-set scale, to the newest candle, or to the automatic price scale.
 * Whether one shows is selected from the scene; a click goes to the camera, whose change comes
 * back through the scene and takes the button away.
 */
import { t } from "../../../../shared/i18n/t.ts";
import { aiAllow } from "../../widgets/ai-marks.ts";
import { Button } from "../../widgets/button.tsx";
import { Icon } from "../../widgets/icons.tsx";
import { Tip } from "../../widgets/tip.tsx";
import type { ChartView, Scene } from "./chart-view.ts";
import { AXIS_W, TIME_AXIS_H } from "./layout.ts";

/**
 * True when the candles in view and the scale don't overlap at all. With a scale of 100 to 110,
 * candles at 111 to 115 are lost, but those at 109 to 115 are not. Without candles in view nothing
 * counts as lost.
 */
const priceLost = ({ manual, extremes, scale }: Scene) =>
  manual && extremes !== null && (extremes.hi < scale.lo || extremes.lo > scale.hi);

/** The ways back from wherever the user has taken the view. */
export function ViewControls({ view }: { view: ChartView }) {
  const { scene, camera } = view;
  const { plotW, plotBottom, bottom } = scene.usePart((now) => now.layout);
  // `win.last` is an index, so with 500 bars the newest is in view only once it reaches 499.
  const inThePast = scene.usePart(({ win, bars }) => win.last < bars.n - 1);
  const manual = scene.usePart((now) => now.manual);
  const lost = scene.usePart(priceLost);
  // Focus moves to the chart because the clicked button may be gone as soon as its condition ends.
  const back = (way: () => void) => () => {
    way();
    view.focus();
  };
  return (
    <div className="chart-controls" style={{ width: plotW, height: plotBottom }} {...aiAllow("chart")}>
      {lost && (
        <p className="chart-lost" role="status">
          {t("Harga saat ini di luar skala yang sedang dipakai.")}
          <Button small onClick={back(camera.autoPrice)}>
            {t("Tampilkan harga")}
          </Button>
        </p>
      )}
      {inThePast && (
        <div className="chart-to-latest">
          <Tip text={t("Kembali ke candle terbaru (Home)")} side="top">
            <Button small onClick={back(camera.reset)}>
              {t("Ke terbaru")}
              <Icon name="to-latest" size={14} />
            </Button>
          </Tip>
        </div>
      )}
      {manual && (
        <div className="chart-auto" style={{ top: bottom, width: AXIS_W, height: TIME_AXIS_H }}>
          <Tip text={t("Skala harga kembali mengikuti candle (dobel klik sumbu harga)")} side="top">
            <Button small onClick={back(camera.autoPrice)}>
              Auto
            </Button>
          </Tip>
        </div>
      )}
    </div>
  );
}
