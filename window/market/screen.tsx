import { type ComponentType, type ReactNode, useEffect } from "react";
import { t } from "../../shared/i18n/t.ts";
import { countRender } from "../base/count-render.ts";
import { EaMissingState, KeptMark, useAway } from "../connection/wait.tsx";
import { AlertDialogHost } from "./alerts/dialog-host.tsx";
import { ChartArea } from "./chart-area.tsx";
import { MarketProvider, useMarketCandles } from "./context.tsx";
import { DrawingsProvider } from "./drawings/context.tsx";
import { Errands } from "./errands.ts";
import { Handles } from "./handles/handles.ts";
import { MarketKeys } from "./keys.ts";
import { OpenMenu } from "./menus/open-menu.tsx";
import { MarketSeasonality } from "./panel/seasonality.tsx";
import type { FrameRail } from "./panel/side-panel.tsx";
import { resetScreenStores } from "./screen-store.ts";
import { ChartSettingsHost } from "./settings/host.tsx";
import { ShareHost } from "./share-host.tsx";
import { StudiesProvider } from "./studies/context.tsx";
import { StudyDialogs } from "./studies/dialogs.tsx";
import { TerminalPlace, TerminalSwitch } from "./terminal.tsx";
import { Toolbar } from "./toolbar/toolbar.tsx";
import { OrderNotes } from "./trading/order-notes.tsx";
import { TradingHost } from "./trading/trading-host.tsx";
import "./screen.css";

function WhileConnected({ children }: { children: ReactNode }) {
  const away = useAway(useMarketCandles().liveCandles.length > 0);
  if (away !== "missing") {
    return (
      <>
        {away === "kept" && <KeptMark />}
        {children}
      </>
    );
  }
  return (
    // The terminal stays while the connection is gone: an AI may be at work in it.
    <div className="mk-body">
      <TerminalPlace side="left" />
      <div className="mk-chart">
        <div className="screen">
          <OrderNotes />
          <EaMissingState what={t("Data pasar")} />
        </div>
        <TerminalPlace side="bottom" />
      </div>
      <TerminalPlace side="right" />
    </div>
  );
}

interface MarketScreenProps {
  RightRail: FrameRail;
  /** Routines play on this screen and know it, so it is given their menu. */
  RoutineMenu: ComponentType;
}

/** It only composes: every part reads what it shows from the context and the stores, so nothing here is drawn twice. */
export function MarketScreen({ RightRail, RoutineMenu }: MarketScreenProps) {
  countRender("market");
  useEffect(() => resetScreenStores, []);
  return (
    <MarketProvider>
      <DrawingsProvider>
        <StudiesProvider>
          <Errands />
          <Handles />
          <TerminalSwitch />
          <WhileConnected>
            <div className="market">
              <Toolbar RoutineMenu={RoutineMenu} />
              <ChartArea RightRail={RightRail} />
            </div>
            <OpenMenu />
            <MarketSeasonality />
            <MarketKeys />
          </WhileConnected>
          {/* A terminal is often gone for a moment, and what is being written in these must outlast it. */}
          <StudyDialogs />
          <AlertDialogHost />
          <ChartSettingsHost />
          <TradingHost />
          <ShareHost />
        </StudiesProvider>
      </DrawingsProvider>
    </MarketProvider>
  );
}
