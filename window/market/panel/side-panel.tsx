/*
 * Draws the side panel with its row of tabs, and the buttons on the right rail that open further
 * panes. Both work from one list of tabs and one stored tab id, so a single pane is open at a
 * time, wherever its button stands. A tab's count comes from a hook which the tab itself brings
 * along. In the chart-only view neither panel nor rail is shown.
 */
import type { ComponentType, ReactNode } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { ErrorBoundary } from "../../base/error-boundary.tsx";
import { AI_ALLOW } from "../../base/widgets/ai-marks.ts";
import { Icon } from "../../base/widgets/icons.tsx";
import { RailButton } from "../../base/widgets/rail-button.tsx";
import { Tabs } from "../../base/widgets/tabs.tsx";
import { chartOnly, panelOpen, panelTab, panelTabName, showPanelTab } from "../state.ts";
import { PANEL_TABS, type PanelTab } from "./tabs.ts";
import "./side-panel.css";
import "./panes.css";

/** Whoever operates the window from outside finds the tabs by these. */
const IDS = { tab: "mk-tab", panel: "mk-pane" };

/**
 * Stands in for tabs without a count, so that the components can call a hook unconditionally.
 */
const useNoCount = () => 0;
/**
 * A count of 3 gives "name: 3"; 0 leaves the bare name.
 */
const withCount = (name: string, count: number) => (count > 0 ? `${name}: ${count}` : name);

/** A stored tab that isn't offered gives way to the analysis. */
function useOpenTab(): PanelTab {
  const id = panelTab.use();
  return PANEL_TABS.find((tab) => tab.id === id) ?? PANEL_TABS.find((tab) => tab.id === "analisis") ?? PANEL_TABS[0];
}

/**
 * The count is a hook handed in as a prop, so a tab must keep the same one from render to render.
 */
function TabName({ id, icon, useCount = useNoCount }: PanelTab) {
  const name = panelTabName(id);
  const count = useCount();
  return (
    <span className="mk-tab-name" title={withCount(name, count)}>
      <Icon name={icon} size={15} />
      <span data-words={name}>{name}</span>
      {count > 0 && <span className="mk-count">{count}</span>}
    </span>
  );
}

export function SidePanel() {
  const { id, onRail, Pane } = useOpenTab();
  const hidden = chartOnly.use();
  // Both stores are read before the return: a hook placed right of || would be skipped while the
  // panel is closed, and the order of hooks would change.
  if (!panelOpen.use() || hidden) return null;
  // Rail tabs are left out of the row. When one of them is open, no tab in the row matches the
  // value, so a heading names the pane instead. The boundary is keyed by the tab's id, so an error
  // in one pane is gone when another opens.
  const tabs = PANEL_TABS.filter((tab) => !tab.onRail).map((tab) => ({ id: tab.id, label: <TabName {...tab} /> }));
  return (
    <aside className="mk-panel" aria-label={t("Panel analisis")} data-ai-region="side-panel">
      <Tabs label={t("Isi panel")} ids={IDS} tabs={tabs} value={id} onChange={panelTab.set} ai={AI_ALLOW}>
        {onRail && <h3>{panelTabName(id)}</h3>}
        <ErrorBoundary key={id} scope="screen">
          <Pane />
        </ErrorBoundary>
      </Tabs>
    </aside>
  );
}

function RailTab({ id, icon, useCount = useNoCount }: PanelTab) {
  const count = useCount();
  const current = useOpenTab().id === id;
  // The stored tab outlives a closed panel, so being current isn't enough: the button looks
  // pressed only while the panel is open as well.
  const pressed = panelOpen.use() && current;
  const label = withCount(panelTabName(id), count);
  return (
    <RailButton
      id={`${IDS.tab}-${id}`}
      side="right"
      label={label}
      title={label}
      pressed={pressed}
      onClick={() => showPanelTab(id)}
    >
      <Icon name={icon} />
      {count > 0 && <span className="mk-count">{count}</span>}
    </RailButton>
  );
}

/** The right rail of the window's frame, which this screen shows in its own body and with buttons of its own. */
export type FrameRail = ComponentType<{ route: "pasar"; children: ReactNode }>;

/**
 * The frame's rail comes in as a component, and this fills it with the tabs marked for it; the
 * others yield undefined, which React doesn't render.
 */
export function MarketRail({ RightRail }: { RightRail: FrameRail }) {
  if (chartOnly.use()) return null;
  return (
    <RightRail route="pasar">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form's fields */}
      <div className="rail-group mk-rail-tabs" role="group" aria-label={t("Panel gambar, alert, dan grid")}>
        {PANEL_TABS.map((tab) => tab.onRail && <RailTab key={tab.id} {...tab} />)}
      </div>
    </RightRail>
  );
}
