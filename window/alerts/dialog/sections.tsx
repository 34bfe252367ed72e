/*
 * Draws the groups of fields from which the alert dialog is made up: conditions, trigger, expiry
 * and message. The sections are controlled: each reads what it shows from `form` and reports an
 * edit as a patch through `change`, so nothing changes on screen until the owner passes a new form
 * down. What a section shows besides its fields, such as a hint, the date input or the preview, is
 * worked out from that same form on each render. The one thing held outside the form is a
 * reference to the message field, needed to place its caret.
 */
import { type ReactNode, useRef } from "react";
import { flushSync } from "react-dom";
import { getLang, t } from "../../../shared/i18n/t.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Field } from "../../base/widgets/field.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { LimitedArea, LimitedInput } from "../../base/widgets/limited-text.tsx";
import { MomentInput } from "../../base/widgets/moment-input.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import { isMoveOp, MAX_EXTRA_CONDITIONS } from "../records.ts";
import { ALERT_EXPIRY_CHOICES, MESSAGE_VALUES, worded } from "../words.ts";
import { AlertConditionRow } from "./condition-row.tsx";
import type { AlertChoices } from "./draft.ts";
import { type AlertForm, previewSummary, withPlaceholder } from "./form.ts";
import { changeMainRow, EXTRA_ROW, followedLine, PRICE } from "./row-form.ts";

/** These bound what is typed: a longer text that an AI has set stays as it is. */
const NAME_LENGTH = 60;
const MESSAGE_LENGTH = 400;

export interface SectionProps {
  form: AlertForm;
  choices: AlertChoices;
  /**
   * A patch names only the fields that change, and a list in it replaces the whole list. Removing
   * the second of three extra conditions therefore sends `extras` with the two that are left.
   */
  change(patch: Partial<AlertForm>): void;
}

/**
 * The legend has to stay a direct child of the fieldset, or it no longer names the group for a
 * screen reader.
 */
export const Section = ({ legend, children }: { legend: string; children: ReactNode }) => (
  <fieldset className="al-section">
    <legend>{legend}</legend>
    <div>{children}</div>
  </fieldset>
);

/**
 * A change to the main row goes through `changeMainRow`, which also gets the choices, while an
 * extra row just takes the patch over its old fields. Extra rows are known by their position
 * alone, so both changing and removing one go by index. The button to add one goes away once
 * `MAX_EXTRA_CONDITIONS` is reached.
 */
export function Conditions({ form: { main, extras }, choices, change }: SectionProps) {
  // Main and extra rows are looked at together for the hints, so each hint appears once, however
  // many rows call for it.
  const rows = [main, ...extras];
  const { tf } = choices;
  return (
    <Section legend={t("Kondisi")}>
      <AlertConditionRow
        row={main}
        choices={choices}
        set={(patch) => change({ main: changeMainRow(main, patch, choices) })}
      />
      {extras.map((row, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a row has no state but its fields, and no name but its place
        <div key={at} className="al-extra">
          <span>{t("dan")}</span>
          <AlertConditionRow
            extra
            row={row}
            choices={choices}
            set={(patch) => change({ extras: extras.map((one, i) => (i === at ? { ...one, ...patch } : one)) })}
          />
          <IconButton
            label={t("Hapus syarat ini")}
            onClick={() => change({ extras: extras.filter((_, i) => i !== at) })}
          >
            <Icon name="t-no" size={16} />
          </IconButton>
        </div>
      ))}
      {extras.length < MAX_EXTRA_CONDITIONS && (
        <Button small kind="quiet" className="al-add" onClick={() => change({ extras: [...extras, EXTRA_ROW] })}>
          <Icon name="plus" size={14} />
          {t("Tambah syarat")}
        </Button>
      )}
      {rows.some((row) => followedLine(row, choices)) && (
        <p className="al-hint">
          {t(
            "Garis dibandingkan dengan harga penutupan candle {tf} yang sudah tutup, paling banyak sekali per candle. Kalau garisnya digeser, alert ikut pindah.",
            { tf },
          )}{" "}
          {t("Garis tren dihitung terus ke kanan, juga setelah ujungnya di chart.")}
        </p>
      )}
      {rows.some(({ src, op }) => src !== PRICE || op === "event" || isMoveOp(op)) && (
        <p className="al-hint">
          {t(
            "Indikator dibaca dari candle {tf} yang sudah tutup, dan gerakan dihitung dari penutupan candle {tf}. Hanya aktif saat aplikasi berjalan.",
            { tf },
          )}
        </p>
      )}
    </Section>
  );
}

export function Trigger({ form: { trigger }, change }: SectionProps) {
  return (
    <Section legend={t("Pemicu")}>
      <div className="al-line">
        <SegmentedChoice
          label={t("Pemicu")}
          value={trigger}
          options={[
            { value: "once", label: t("Sekali") },
            { value: "every", label: t("Setiap kali") },
          ]}
          onChange={(trigger) => change({ trigger })}
        />
        <p className="al-hint">
          {trigger === "once"
            ? t("Berbunyi satu kali, lalu berhenti.")
            : t("Berbunyi tiap kali kondisi terpenuhi, paling sering sekali per menit.")}
        </p>
      </div>
    </Section>
  );
}

/**
 * Choosing another expiry patches `expiry` alone: a date typed before stays in the form and is
 * shown again when "date" is chosen again. The `max` keeps the year to four digits, where a
 * browser's date input would otherwise take more.
 */
export function Expiry({ form: { expiry, date }, change }: SectionProps) {
  return (
    <Section legend={t("Masa berlaku")}>
      <div className="al-line">
        <Select
          label={t("Masa berlaku")}
          value={expiry}
          options={worded(ALERT_EXPIRY_CHOICES)}
          onChange={(expiry) => change({ expiry })}
        />
        {expiry === "date" && (
          <MomentInput
            type="date"
            max="9999-12-31"
            aria-label={t("Tanggal berakhir")}
            value={date}
            onChange={(event) => change({ date: event.target.value })}
          />
        )}
      </div>
    </Section>
  );
}

export function Message({ form, choices, change }: SectionProps) {
  const { name, message } = form;
  const summary = previewSummary(form, choices);
  // Needed for what the form doesn't hold: where the caret stands, and putting it elsewhere.
  const area = useRef<HTMLTextAreaElement>(null);

  // An empty message shows the summary only as a hint, so inserting turns that summary into real
  // text first and adds at its end. The field's own caret would be 0 then, which is before the
  // summary. With a text of its own, the message gets the placeholder at the start of the
  // selection.
  function insert(placeholder: string): void {
    const field = area.current;
    if (!field) return;
    const { text, caret } = withPlaceholder(
      message || summary,
      message ? field.selectionStart : summary.length,
      placeholder,
    );
    // The field must hold the new text before its caret can be placed.
    flushSync(() => change({ message: text }));
    // The press on the button has taken the focus away; giving it back lets the user type on right
    // behind the placeholder.
    field.focus();
    // Start and end are the same, so nothing is selected that the next key would overwrite.
    field.setSelectionRange(caret, caret);
  }

  return (
    <Section legend={t("Pesan")}>
      <Field label={t("Nama alert")}>
        {(control) => (
          <LimitedInput
            {...control}
            most={NAME_LENGTH}
            placeholder={summary}
            value={name}
            onChange={(event) => change({ name: event.target.value })}
          />
        )}
      </Field>
      <Field label={t("Isi pesan")}>
        {(control) => (
          <LimitedArea
            {...control}
            ref={area}
            rows={2}
            most={MESSAGE_LENGTH}
            placeholder={summary}
            value={message}
            onChange={(event) => change({ message: event.target.value })}
          />
        )}
      </Field>
      <fieldset className="al-placeholders" aria-label={t("Sisipkan placeholder")}>
        {MESSAGE_VALUES.map(({ label, ...words }) => {
          // The outer pairs of braces are literal and the inner one belongs to the template: a
          // word "price" gives {{price}}. The word depends on the language, and the result also
          // serves as the key.
          const ph = `{{${words[getLang()]}}}`;
          return (
            <Tip key={ph} text={t("Sisipkan {ph}: {label}", { ph, label: label().toLowerCase() })}>
              <Button small onClick={() => insert(ph)}>
                {ph}
              </Button>
            </Tip>
          );
        })}
      </fieldset>
    </Section>
  );
}
