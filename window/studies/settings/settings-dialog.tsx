/*
 * Shows one study's settings in a dialog with four tabs. Input, style and visibility are panels
 * that get the same props and report through the same `onPatch`; the alert tab shows a node that
 * the caller has already made. The only state here is the open tab, so closing the dialog has
 * nothing to save.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { Tabs } from "../../base/widgets/tabs.tsx";
import { isScriptStudy } from "../definitions.ts";
import { studyDefaults, studyLabel } from "../instance.ts";
import { InputsTab } from "./inputs-tab.tsx";
import { StyleTab } from "./style-tab.tsx";
import type { TabProps } from "./tab-props.ts";
import { VisibilityTab } from "./visibility-tab.tsx";
import "./settings-dialog.css";

interface SettingsProps extends TabProps {
  /** The chart's timeframe. */
  tf: string;
  /** The panel of the tab "Alert". */
  alerts: ReactNode;
  /** For a script's study. */
  onEditScript?(): void;
  onClose(): void;
}

/**
 * The keys must equal the ids of the tabs, as the open tab's id picks its panel. "alert" is
 * missing because it has no component here.
 */
const PANELS = { input: InputsTab, style: StyleTab, visibility: VisibilityTab };
type TabId = keyof typeof PANELS | "alert";

/** The settings of one study. Every change goes to the chart at once, and can be undone there. */
export function IndicatorSettingsDialog({ alerts, onEditScript, onClose, ...panel }: SettingsProps) {
  const { study, def, onPatch } = panel;
  // Decides only where the dialog opens: a script without inputs would begin on an empty tab.
  // Inputs that turn up later don't move the user.
  const [tab, setTab] = useState<TabId>(isScriptStudy(study.type) && def.inputs.length === 0 ? "style" : "input");
  const tabs = [
    { id: "input", label: "Input" },
    { id: "style", label: t("Gaya") },
    { id: "visibility", label: t("Tampil") },
    { id: "alert", label: "Alert" },
  ] as const;
  const Panel = tab === "alert" ? undefined : PANELS[tab];

  // Going back to the defaults is a patch like any other. It sets `tfs` to null besides, which
  // puts the study on all timeframes again.
  const actions = (
    <>
      {onEditScript && <Button onClick={onEditScript}>{t("Ubah script")}</Button>}
      <Button onClick={() => onPatch({ ...studyDefaults(def), tfs: null })}>{t("Kembali ke bawaan")}</Button>
      <Button kind="main" onClick={onClose}>
        {t("Selesai")}
      </Button>
    </>
  );
  return (
    <Dialog
      title={studyLabel(def, study.inputs)}
      className="study-settings"
      light
      closeButton
      onClose={onClose}
      actions={actions}
      ai={aiAllow("chart")}
    >
      <Tabs<TabId> label={t("Pengaturan")} tabs={tabs} value={tab} onChange={setTab} autoFocus>
        {Panel ? <Panel {...panel} /> : alerts}
      </Tabs>
    </Dialog>
  );
}
