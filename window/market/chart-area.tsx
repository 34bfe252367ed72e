import { t } from "../../shared/i18n/t.ts";
import { MarketRail, SidePanel } from "./panel/side-panel.tsx";
import { MarketPlot } from "./plot/market-plot.tsx";
import { RangeBar } from "./range-bar.tsx";

export function ChartArea() {
  return (
    <div className="mk-body">
      <section className="mk-chart" aria-label={t("Grafik")}>
        <div className="mk-charts">
          <MarketPlot />
        </div>
        <RangeBar />
      </section>
      <SidePanel />
      <MarketRail />
    </div>
  );
}
