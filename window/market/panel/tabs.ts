import type { ComponentType } from "react";
import type { Phrase } from "../../../shared/i18n/t.ts";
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

export interface PanelTab {
  id: PanelTabId;
  name: Phrase | "Data" | "Grid" | "Alert" | "Watchlist";
  icon: IconName;
  /** Its button stands on the right rail, not in the panel's row. */
  onRail?: true;
  Pane: ComponentType;
  /** A hook: the figure beside its name. */
  useCount?(): number;
}

/** In the order in which they are offered. */
export const PANEL_TABS: readonly PanelTab[] = [
  { id: "posisi", name: "Posisi", icon: "positions", Pane: PositionsPane, useCount: usePositionCount },
  { id: "analisis", name: "Analisis", icon: "r-analyst", Pane: AnalysisPane },
  { id: "berita", name: "Berita", icon: "kalender", Pane: NewsPane },
  { id: "data", name: "Data", icon: "analytic", Pane: DataPane },
  { id: "watchlist", name: "Watchlist", icon: "star", Pane: WatchlistPane },
  { id: "gambar", name: "Gambar", icon: "edit", onRail: true, Pane: DrawingsPane, useCount: useDrawingCount },
  { id: "alert", name: "Alert", icon: "alert", onRail: true, Pane: AlertsPane },
  { id: "grid", name: "Grid", icon: "grid", onRail: true, Pane: GridPane, useCount: useGridCount },
];
