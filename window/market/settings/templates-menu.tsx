/*
 * Shows a button with a popover in which templates are picked, deleted and saved. The list comes
 * from the store in templates.ts, which saving and deleting change directly, while picking only
 * hands the settings to the caller and closes the popover. The form warns of a full list
 * beforehand, but saveTemplate checks again and has the last word.
 */
import { type FormEvent, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { CHART_SETTINGS_DEFAULTS, type ChartSettings } from "../../base/chart-settings.ts";
import { AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { LimitedInput } from "../../base/widgets/limited-text.tsx";
import { Popover } from "../../base/widgets/popover.tsx";
import {
  chartTemplates,
  deleteTemplate,
  MAX_TEMPLATES,
  noRoomFor,
  saveTemplate,
  TEMPLATE_NAME_LENGTH,
} from "./templates.ts";

interface TemplatesMenuProps {
  /** What a new template is made of. */
  settings: ChartSettings;
  /**
   * Gets the settings of a template or, from the button that restores them, the defaults.
   */
  onPick(settings: ChartSettings): void;
}

/** Templates are saved and deleted at once, whatever becomes of the dialog. */
export function TemplatesMenu({ settings, onPick }: TemplatesMenuProps) {
  const [open, setOpen] = useState(false);
  const [typed, setTyped] = useState("");
  const templates = chartTemplates.use();
  // Trimmed as in saveTemplate, so the button says that it overwrites just when a template of that
  // name would be replaced.
  const name = typed.trim();
  // An empty name is left out, or a full list would warn before anything is typed. With 20
  // templates a new name gives true and a known one false, as overwriting needs no room.
  const full = name !== "" && noRoomFor(templates, name);

  const pick = (picked: ChartSettings) => {
    onPick(picked);
    setOpen(false);
  };
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page again.
    event.preventDefault();
    // A refused name stays in the field, where it can be corrected.
    if (saveTemplate(typed, settings)) setTyped("");
  };

  // No AI may use templates: they also hold settings that only the user may change.
  return (
    <div className="chart-templates-anchor" {...AI_DENY}>
      <Button aria-haspopup="dialog" aria-expanded={open} onClick={() => setOpen(!open)}>
        Template
        <Icon name="caret" size={16} />
      </Button>
      {open && (
        <Popover label="Template" placement="top-start" className="chart-templates" onClose={() => setOpen(false)}>
          <Button kind="quiet" data-autofocus onClick={() => pick(CHART_SETTINGS_DEFAULTS)}>
            {t("Kembalikan bawaan")}
          </Button>
          <ul>
            {Object.entries(templates).map(([name, template]) => (
              <li key={name}>
                <Button kind="quiet" onClick={() => pick(template)}>
                  {name}
                </Button>
                <IconButton small label={t("Hapus template {name}", { name })} onClick={() => deleteTemplate(name)}>
                  <Icon name="t-no" size={14} />
                </IconButton>
              </li>
            ))}
          </ul>
          <form onSubmit={save}>
            <LimitedInput
              aria-label={t("Nama template baru")}
              placeholder={t("Simpan sebagai…")}
              most={TEMPLATE_NAME_LENGTH}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
            <Button type="submit" disabled={!name || full}>
              {Object.hasOwn(templates, name) ? t("Timpa") : t("Simpan")}
            </Button>
            {full && (
              <p role="alert" className="warn">
                {t("Paling banyak {n} template. Hapus satu dulu.", { n: MAX_TEMPLATES })}
              </p>
            )}
          </form>
        </Popover>
      )}
    </div>
  );
}
