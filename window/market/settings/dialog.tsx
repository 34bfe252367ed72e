/*
 * Draws the chart settings dialog without holding any of the values. The host passes in the form,
 * gets each edit back through `onChange`, and decides what OK and cancel do. Tabs, groups and rows
 * are all laid out from `chartSettingsSchema`, while the chosen tab sits in the `settingsTab`
 * store.
 */
import { type KeyboardEvent, useId, useRef } from "react";
import { t, tText } from "../../../shared/i18n/t.ts";
import { aiAllow } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { useBorrowedFocus } from "../../base/widgets/focus.ts";
import { Icon } from "../../base/widgets/icons.tsx";
import { useLayer } from "../../base/widgets/layers.ts";
import { Tabs } from "../../base/widgets/tabs.tsx";
import type { ChartSettingsForm } from "./draft.ts";
import { FieldRow, markOfSaving } from "./field-row.tsx";
import { settingsTab } from "./open.ts";
import { chartSettingsSchema } from "./sections.ts";
import { TemplatesMenu } from "./templates-menu.tsx";
import "../../base/widgets/dialog.css";
import "./dialog.css";

interface ChartSettingsDialogProps {
  value: ChartSettingsForm;
  /**
   * Compared with `value` to find what the OK button would change.
   */
  saved: ChartSettingsForm;
  /**
   * Takes only the keys that change; a picked template comes in the same way as a single edit.
   */
  onChange(change: Partial<ChartSettingsForm>): void;
  onOk(): void;
  onCancel(): void;
}

/** No shortcut of the chart answers what is pressed in here; Escape belongs to the layers. */
const keepKeys = (event: KeyboardEvent) => event.key !== "Escape" && event.stopPropagation();

/** Lies over the chart and doesn't dim it: the chart shows each edit at once. */
export function ChartSettingsDialog({ value, saved, onChange, onOk, onCancel }: ChartSettingsDialogProps) {
  const titleId = useId();
  const sheet = useRef<HTMLDivElement>(null);
  // The layer is given `onCancel`, so dismissing it drops the edits just as the cancel button
  // does.
  useLayer("beside", sheet, onCancel);
  // The selector relies on the roles that `Tabs` puts on its buttons.
  useBorrowedFocus(sheet, "[role=tab][aria-selected=true]");
  const tabId = settingsTab.use();
  // An id that the schema doesn't have falls back to the first tab. Below, `tab.id` is used and
  // not `tabId`, so that the marked tab and the groups shown agree.
  const tab = chartSettingsSchema.find(({ id }) => id === tabId) ?? chartSettingsSchema[0];

  // The groups are keyed by tab, so a switch builds their controls anew and no inner state passes
  // from one tab to another. The mark on OK covers edits made on every tab, not just the one in
  // view.
  return (
    <div
      ref={sheet}
      className="chart-settings"
      role="dialog"
      aria-labelledby={titleId}
      tabIndex={-1}
      onKeyDown={keepKeys}
      {...aiAllow("chart")}
    >
      <header>
        <h2 id={titleId}>{t("Setelan chart")}</h2>
        <IconButton label={t("Tutup tanpa menyimpan")} onClick={onCancel}>
          <Icon name="t-no" size={18} />
        </IconButton>
      </header>
      <Tabs
        vertical
        label={t("Bagian setelan")}
        tabs={chartSettingsSchema.map(({ id, label }) => ({ id, label: tText(label) }))}
        value={tab.id}
        onChange={settingsTab.set}
      >
        <div key={tab.id} className="chart-settings-groups">
          {tab.groups.map(({ title, fields, note }) => (
            <fieldset key={title}>
              <legend>{tText(title)}</legend>
              {fields.map((field) => (
                <FieldRow key={field.k} field={field} form={value} patch={onChange} />
              ))}
              {note && <p>{t(note)}</p>}
            </fieldset>
          ))}
        </div>
      </Tabs>
      <footer className="dialog-actions">
        <TemplatesMenu settings={value} onPick={onChange} />
        <Button onClick={onCancel}>{t("Batal")}</Button>
        <Button kind="main" onClick={onOk} {...markOfSaving(value, saved)}>
          Ok
        </Button>
      </footer>
    </div>
  );
}
