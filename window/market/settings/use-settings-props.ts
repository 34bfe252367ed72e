import type { TimeframeInfo } from "../../base/chart/timeframes.ts";
import { snapping } from "../pictures.ts";
import { chosenSymbol } from "../state.ts";
import { tradeModeOf } from "../symbol-prefs.ts";
import type { TradeLineMode } from "../trade-lines/group-lines.ts";
import { useChartClock } from "./chart-clock.ts";
import { settingsDraft, shownSettings } from "./draft.ts";
import { useChartLook } from "./look.ts";

/** What the settings give every chart. */
export function useSettingsProps(kind: string, plan: TimeframeInfo) {
  const sessionBreaks = shownSettings.usePart(({ breaks }) => breaks);
  return { look: useChartLook(kind, plan.unit), sessionBreaks, ...useChartClock() };
}

/** How the active chart's symbol shows trades, or would by the open dialog; hidden from a picture that is shared. */
export function useShownTradeMode(): TradeLineMode {
  const kept = tradeModeOf(chosenSymbol.use()).use();
  const drafted = settingsDraft.usePart((draft) => draft?.tradeMode);
  return snapping.use() ? "hidden" : (drafted ?? kept);
}
