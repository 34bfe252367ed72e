import { type ChartSettings, chartSettings } from "../../base/chart-settings.ts";
import { readable, store } from "../../base/state/store.ts";
import type { QuickMode } from "../../slip/quick-settings.ts";
import type { TradeLineMode } from "../trade-lines/group-lines.ts";

/** What the dialog edits beside the settings; each is kept by its own owner. */
interface OwnedFields {
  tradeMode: TradeLineMode;
  quickMode: QuickMode;
  beastLimit: number;
  beastAgeSec: number;
  lot: string;
}

export type ChartSettingsForm = ChartSettings & OwnedFields;

/** There while the dialog is open. */
export const settingsDraft = store<ChartSettingsForm | null>(null);

/** What the charts are drawn with: an edit in the dialog shows at once, and is gone when it is cancelled. */
export const shownSettings = readable<ChartSettings>(
  () => settingsDraft.get() ?? chartSettings.get(),
  (listener) => {
    const stops = [settingsDraft.subscribe(listener), chartSettings.subscribe(listener)];
    return () => {
      for (const stop of stops) stop();
    };
  },
);
