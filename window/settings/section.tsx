import { type ReactNode, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { AiMark } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { useBorrowedFocus } from "../base/widgets/focus.ts";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import "../base/widgets/toggle.css";
import "./section.css";

interface SettingsSectionProps {
  title?: ReactNode;
  /** The state that the heading tells. */
  tag?: ReactNode;
  tone?: "on" | "warn" | "live";
  id?: string;
  /** What the search finds it by, beside what it shows. */
  keywords?: string;
  /** What an AI may do in it, where its category doesn't say it or allows more. */
  ai?: AiMark;
  children: ReactNode;
}

/** One block of a settings category. The search shows or hides it as a whole. */
export function SettingsSection({ title, tag, tone, id, keywords, ai, children }: SettingsSectionProps) {
  return (
    <section id={id} className="settings-section" data-keywords={keywords} {...ai}>
      {title && (
        <h3>
          {title}
          {tag && (
            <span className="settings-tag" data-tone={tone}>
              {tag}
            </span>
          )}
        </h3>
      )}
      {children}
    </section>
  );
}

interface SettingRowProps {
  name: ReactNode;
  help?: ReactNode;
  /** Greyed: it has no effect now. */
  dim?: boolean;
  /** The control. */
  children: ReactNode;
}

export function SettingRow({ name, help, dim, children }: SettingRowProps) {
  return (
    <div className="setting-row" data-dim={dim || undefined}>
      <div>
        <b>{name}</b>
        {help && <p className="settings-hint">{help}</p>}
      </div>
      <div className="setting-row-control">{children}</div>
    </div>
  );
}

interface SettingsAnswersProps {
  yes: string;
  /** Of the yes. */
  className?: string;
  disabled?: boolean;
  onYes(): void;
  onCancel(): void;
}

export function SettingsAnswers({ yes, className, disabled, onYes, onCancel }: SettingsAnswersProps) {
  return (
    <div className="settings-actions" {...SINGLE_PRESS}>
      <Button data-autofocus onClick={onCancel}>
        {t("Batal")}
      </Button>
      <Button kind="main" className={className} disabled={disabled} onClick={onYes}>
        {yes}
      </Button>
    </div>
  );
}

/** A question under the control that raised it. The keyboard goes to its no, and back to that control at the end. */
export function SettingsQuestion({ children, ...answers }: SettingsAnswersProps & { children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  useBorrowedFocus(box, "[data-autofocus]");
  return (
    <div ref={box} role="alert" className="settings-question">
      <p>{children}</p>
      <SettingsAnswers {...answers} />
    </div>
  );
}

interface SettingSwitchProps {
  on: boolean;
  /** Read out as its name. */
  label: string;
  onChange(on: boolean): void;
  disabled?: boolean;
  /** The field of the lock's configuration that it sets. */
  data?: string;
}

/** A switch whose name stands elsewhere in its row. */
export function SettingSwitch({ on, label, onChange, disabled, data }: SettingSwitchProps) {
  return (
    <span className="toggle">
      <input
        type="checkbox"
        role="switch"
        checked={on}
        aria-checked={on}
        aria-label={label}
        disabled={disabled}
        data-pin-cfg={data}
        onChange={(event) => onChange(event.target.checked)}
      />
    </span>
  );
}
