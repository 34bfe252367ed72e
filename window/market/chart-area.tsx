/*
 * Lays out the body of the market window, with the chart section in the middle and the tools
 * around it. The toolbox and the terminal each have a place on the left, at the bottom and on the
 * right, told apart by the side they are given.
 */
import { t } from "../../shared/i18n/t.ts";
import { ChartGrid } from "./charts/chart-grid.tsx";
import { DrawingRail } from "./drawings/controls.tsx";
import { NotesRow } from "./notes-row.tsx";
import { passCovered } from "./panel/covered.ts";
import { type FrameRail, MarketRail, SidePanel } from "./panel/side-panel.tsx";
import { MarketPlot } from "./plot/market-plot.tsx";
import { ToolboxPlace } from "./positions/positions.tsx";
import { RangeBar } from "./range-bar.tsx";
import { TerminalPlace } from "./terminal.tsx";
import { OrderNotes } from "./trading/order-notes.tsx";

/**
 * RightRail is a component, not an element, and is only handed on to the rail. Focus events bubble
 * in React, so the single handler on the outer element hears them from everything inside.
 */
export function ChartArea({ RightRail }: { RightRail: FrameRail }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears where the keyboard goes
    <div className="mk-body" onFocus={passCovered}>
      <ToolboxPlace side="left" />
      <TerminalPlace side="left" />
      <DrawingRail />
      <section className="mk-chart" aria-label={t("Grafik")}>
        <div className="mk-view">
          <div className="mk-notices">
            <OrderNotes />
            <NotesRow />
          </div>
          <ChartGrid>
            <MarketPlot />
          </ChartGrid>
        </div>
        <RangeBar />
        <ToolboxPlace side="bottom" />
        <TerminalPlace side="bottom" />
      </section>
      <ToolboxPlace side="right" />
      <TerminalPlace side="right" />
      <SidePanel />
      <MarketRail RightRail={RightRail} />
    </div>
  );
}
