/*
 * Holds the list of panes that the side panel and its rail offer, each with its id, icon and
 * component. Both walk this list, so a new pane needs an entry here and an id that the state's
 * type allows.
 */
import type { ComponentType } from "react";
import type { IconName } from "../../base/widgets/icons.tsx";
import { AlertsPane } from "../alerts/controls.tsx";
import { DrawingsPane, useDrawingCount } from "../drawings/pane.tsx";
import { GridPane } from "../grids/pane.tsx";
import { useGridCount } from "../grids/use-grids.ts";
import { PositionsPane, usePositionCount } from "../positions/positions.tsx";
import type { PanelTabId } from "../state.ts";
import { AnalysisPane } from "./analysis-pane.tsx";
import { DataPane } from "./data-pane.tsx";
import { NewsPane } from "./news-pane.tsx";
import { WatchlistPane } from "./watchlist-pane.tsx";

/**
 * Ids must be unique, since tabs are looked up, keyed and stored by them.
 */
export interface PanelTab {
  id: PanelTabId;
  icon: IconName;
  /** Its button stands on the right rail, not in the panel's row. */
  onRail?: true;
  /**
   * A component, not a ready element, so a pane's hooks run only while it is the open one.
   */
  Pane: ComponentType;
  /** A hook: the figure beside its name. */
  useCount?(): number;
}

/** In the order in which they are offered. */
export const PANEL_TABS: readonly PanelTab[] = [
  { id: "posisi", icon: "positions", Pane: PositionsPane, useCount: usePositionCount },
  { id: "analisis", icon: "r-analyst", Pane: AnalysisPane },
  { id: "berita", icon: "kalender", Pane: NewsPane },
  { id: "data", icon: "analytic", Pane: DataPane },
  { id: "watchlist", icon: "star", Pane: WatchlistPane },
  { id: "gambar", icon: "edit", onRail: true, Pane: DrawingsPane, useCount: useDrawingCount },
  { id: "alert", icon: "alert", onRail: true, Pane: AlertsPane },
  { id: "grid", icon: "grid", onRail: true, Pane: GridPane, useCount: useGridCount },
];
