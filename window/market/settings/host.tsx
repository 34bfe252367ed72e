/*
 * Opens the chart settings and holds the edits until they are saved or dropped. `OpenSettings`
 * lays them over the live values, publishes the result in `settingsDraft` for the charts and
 * passes it to the dialog. OK gives changed values to their owners; closing unmounts the
 * component, and edits and draft go with it.
 */
import { useLayoutEffect, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { chartSettings, normalizeChartSettings } from "../../base/chart-settings.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { useQuickOrderMode } from "../../orders/quick-mode.ts";
import { saveQuickOrderSettings } from "../../slip/quick-settings.ts";
import { useMarket } from "../context.tsx";
import { sayBad } from "../messages.ts";
import { tradeModeOf } from "../symbol-prefs.ts";
import { useQuickLot } from "../trading/quick-lot.ts";
import { ChartSettingsDialog } from "./dialog.tsx";
import { type ChartSettingsForm, settingsDraft } from "./draft.ts";
import { openChartSettings, settingsOpen } from "./open.ts";

export function ChartSettingsButton() {
  return (
    <IconButton
      label={t("Setelan chart")}
      aria-haspopup="dialog"
      aria-expanded={settingsOpen.use()}
      onClick={() => openChartSettings()}
    >
      <Icon name="pengaturan" size={18} />
    </IconButton>
  );
}

/**
 * Mounted only while open, so each opening starts without edits.
 */
export const ChartSettingsHost = () => settingsOpen.use() && <OpenSettings />;

const close = () => settingsOpen.set(false);

/**
 * The screen stays usable beside the dialog, so only what was edited in it is kept: a lot typed into the toolbar or a
 * switch in a menu meanwhile is not written over.
 */
function OpenSettings() {
  const { symbol, facts, limits } = useMarket();
  const { lotText, setLotText } = useQuickLot(symbol, facts, limits);
  const { mode, limit, ageSec } = useQuickOrderMode();
  const owned = {
    tradeMode: tradeModeOf(symbol).use(),
    quickMode: mode,
    beastLimit: limit,
    beastAgeSec: ageSec,
    lot: lotText,
  };
  const saved: ChartSettingsForm = { ...chartSettings.use(), ...owned };

  // Holds only the keys that were touched; the others keep following the live values.
  const [edits, setEdits] = useState<Partial<ChartSettingsForm>>({});
  // A lot that was meant for one symbol must never become another's, nor a quick mode another account's.
  const account = useAccountKey();
  const [editedOn, setEditedOn] = useState({ symbol, account });
  // Setting state while rendering makes React render again before anything is painted, so the old
  // lot never shows under the new symbol. A new symbol drops the lot and trade mode but keeps an
  // edited quick mode; a new account drops that as well.
  if (editedOn.symbol !== symbol || editedOn.account !== account) {
    setEditedOn({ symbol, account });
    setEdits(({ lot: _lot, tradeMode: _mode, quickMode, ...others }) =>
      editedOn.account === account && quickMode ? { ...others, quickMode } : others,
    );
  }

  const form = { ...saved, ...edits };
  // Has no dependency list because `form` is a new object on each render.
  useLayoutEffect(() => settingsDraft.set(form));
  // Kept apart from the effect above: a cleanup there would set the draft to null between renders,
  // too.
  useLayoutEffect(() => () => settingsDraft.set(null), []);

  async function apply() {
    if (form.lot !== saved.lot) setLotText(form.lot);
    if (form.tradeMode !== saved.tradeMode) tradeModeOf(symbol).set(form.tradeMode);
    // Must come before `close`: once the draft is gone the charts fall back to these settings, and
    // would show the old ones for a moment.
    chartSettings.set(normalizeChartSettings(form));
    close();
    // The dialog has closed by now, so a refusal of the save is told as a message.
    if (form.quickMode === mode && form.beastLimit === limit && form.beastAgeSec === ageSec) return;
    // If only the limit goes from 5 to 8, `mode` is sent as undefined, but the unchanged age goes
    // along with the limit.
    const refusal = await saveQuickOrderSettings({
      mode: form.quickMode === mode ? undefined : form.quickMode,
      limit: Math.round(form.beastLimit),
      ageSec: Math.round(form.beastAgeSec),
    });
    if (refusal) sayBad(refusal);
  }

  return (
    <ChartSettingsDialog
      value={form}
      saved={saved}
      onChange={(change) => setEdits((before) => ({ ...before, ...change }))}
      onOk={() => void apply()}
      onCancel={close}
    />
  );
}
