/*
 * Lays out the toolbar of the market screen in groups, from symbol and timeframe to trading. The
 * tools get no props from Toolbar: each reads its own stores or context, so a change renders the
 * tools that use it and not the whole row. The ref from useFit lets that hook measure the row and
 * mark on it what has to be left out.
 */
import type { ComponentType } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { TimeframePicker } from "../../base/chart/timeframe-picker/timeframe-picker.tsx";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { SymbolPicker } from "../../symbols/picker.tsx";
import { AlertButton } from "../alerts/controls.tsx";
import { LayoutButton } from "../charts/layout-menu.tsx";
import { chooseSymbol } from "../charts/multi-chart.ts";
import { useMarket } from "../context.tsx";
import { DrawStructure } from "../drawings/controls.tsx";
import { GridButton } from "../grids/button.tsx";
import { ChartSettingsButton } from "../settings/host.tsx";
import { chartOnly, chosenTimeframe, panelOpen, setTimeframe } from "../state.ts";
import { StudiesButton } from "../studies/studies-button.tsx";
import { TerminalToggle } from "../terminal.tsx";
import { QuickOrderGroup } from "../trading/quick-order-group.tsx";
import { ChartOnlyToggle } from "./chart-only.tsx";
import { KindMenu } from "./kind-menu.tsx";
import { PictureMenu } from "./picture-menu.tsx";
import { ShareButton } from "./share-button.tsx";
import { TradeModeMenu } from "./trade-mode-menu.tsx";
import { UndoButtons } from "./undo-buttons.tsx";
import { useFit } from "./use-fit.ts";
import "./toolbar.css";

/**
 * Takes the symbol from the market's context, but a new choice goes through the multi-chart code's
 * chooseSymbol.
 */
function SymbolChoice() {
  const { symbol, brokerSymbol } = useMarket();
  return <SymbolPicker value={symbol} {...{ brokerSymbol }} onChange={chooseSymbol} quickButtons={false} watchlist />;
}
/**
 * A component of its own, so that a new timeframe renders the picker and not all of the toolbar.
 */
const TimeframeChoice = () => <TimeframePicker value={chosenTimeframe.use()} onChange={setTimeframe} />;

/**
 * The button is disabled while only the chart is shown, yet it goes on telling the value of
 * panelOpen. The toggle for that mode doesn't touch this store, so the panel's own state is kept
 * for when the mode ends.
 */
function PanelToggle() {
  const open = panelOpen.use();
  return (
    <IconButton
      label={open ? t("Lipat panel analisis") : t("Buka panel analisis")}
      aria-expanded={open}
      disabled={chartOnly.use()}
      onClick={() => panelOpen.set(!open)}
    >
      <Icon name="side-panel" size={18} />
    </IconButton>
  );
}

/** One row where it can be: a word of the chart's tools has the class "mk-word", and leaves when the row is short. */
export function Toolbar({ RoutineMenu }: { RoutineMenu: ComponentType }) {
  // useFit observes the row's direct children once, at mounting. The groups should therefore be
  // there from the first render; a tool may come and go inside one, as TerminalToggle does, since
  // that changes the size of its group. RoutineMenu has to be the same component at each render,
  // or React would mount it anew and lose its state.
  return (
    <div ref={useFit()} className="mk-toolbar" data-ai-region="chart-toolbar" {...aiAllow("chart")}>
      <div className="mk-tools">
        <SymbolChoice />
        <TimeframeChoice />
      </div>
      <div className="mk-tools" data-tools="chart">
        <KindMenu />
        <StudiesButton />
        <DrawStructure />
        <RoutineMenu />
      </div>
      <div className="mk-tools" data-tools="edit">
        <AlertButton />
        <ChartSettingsButton />
        <UndoButtons />
      </div>
      <div className="mk-tools" data-tools="view">
        <LayoutButton />
        <PictureMenu />
        <ShareButton />
        <ChartOnlyToggle />
        <TerminalToggle />
        <PanelToggle />
      </div>
      <div className="mk-tools" data-tools="trade">
        <QuickOrderGroup />
        <GridButton />
        <TradeModeMenu />
      </div>
    </div>
  );
}
