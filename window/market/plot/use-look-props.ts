/*
 * Merges the settings, the state shared between charts and a few values of the active chart into
 * one set of plot props. Later entries win: a name found in both settings and sync takes its value
 * from sync.
 */
import { useContext, useMemo } from "react";
import { ActiveRoom, withReducedLegend } from "../charts/cell.ts";
import { useSyncProps } from "../charts/use-sync-props.ts";
import { useMarket } from "../context.tsx";
import { reportRange } from "../handles/chart-view.ts";
import { shownSettings } from "../settings/draft.ts";
import { useSettingsProps } from "../settings/use-settings-props.ts";
import { lockedTime } from "../state.ts";
import { chartKindOf } from "../symbol-prefs.ts";
import type { PlotProps } from "./plot-props.ts";

/** How the active chart looks, and what it shares with the charts beside it. */
export function useLookProps(): PlotProps {
  const { symbol, plan } = useMarket();
  const { look, ...settings } = useSettingsProps(chartKindOf(symbol).use(), plan);
  const narrow = useContext(ActiveRoom) === "narrow";
  const sync = useSyncProps("active");
  // The time in lockedTime goes before the shared one, which steps in just for null or undefined,
  // so a locked 0 still counts.
  return {
    ...settings,
    ...sync,
    lockTime: lockedTime.use() ?? sync.lockTime,
    look: useMemo(() => (narrow ? withReducedLegend(look, true) : look), [look, narrow]),
    askLine: shownSettings.usePart(({ askLine }) => askLine),
    rangeLead: true,
    onRange: reportRange,
  };
}
