/*
 * Draws one row of the chart settings and decides how far an AI may go with it. `FieldRow` picks
 * the control by the field's `t`, and the control reports a change as a partial form under the
 * field's `k`; the value itself stays with the host. `GUARDED` marks the row for editing and,
 * through `markOfSaving`, the button that saves.
 */
import { type ComponentProps, useId } from "react";
import { t, tText } from "../../../shared/i18n/t.ts";
import { defaultCandleColour } from "../../base/chart-colors.ts";
import { AI_DENY, type AiMark, aiConfirm } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { NumberInput } from "../../base/widgets/number-input.tsx";
import type { ChartSettingsForm } from "./draft.ts";
import type { SettingsField } from "./sections.ts";

/**
 * A colour input can't show an empty value, so an unset line colour appears as this grey. It
 * reaches the form only if the user picks it.
 */
const UNSET_COLOR = "#808080";

/** Whoever changes these may leave an alert unseen or unheard. */
const ALERTS = aiConfirm("alert");

/** The settings that are about more than the chart's look. */
const GUARDED: Partial<Record<SettingsField["k"], AiMark>> = {
  aiView: AI_DENY,
  quickMode: AI_DENY,
  beastLimit: AI_DENY,
  beastAgeSec: AI_DENY,
  lot: aiConfirm("order"),
  alertLines: ALERTS,
  alertActiveOnly: ALERTS,
  alertVolume: ALERTS,
  toastSeconds: ALERTS,
  newsNotify: ALERTS,
};

/** Saving an edit is marked like making it, so that no AI saves what the user has only tried out. */
export function markOfSaving(form: ChartSettingsForm, saved: ChartSettingsForm): AiMark | undefined {
  const before = new Map(Object.entries(saved));
  // An edit that is put back to its saved value no longer counts.
  const edited = Object.entries(form).flatMap(([key, value]) => (value === before.get(key) ? [] : [key]));
  // The set below compares marks by identity, which is why the alert fields share one `ALERTS`:
  // editing `alertVolume` and `toastSeconds` leaves one mark, and that is returned. With `lot`
  // edited too there are two, so the answer is `AI_DENY`. With no guarded edit the list is empty
  // and the result is undefined.
  const marks = Object.entries(GUARDED).flatMap(([key, mark]) => (edited.includes(key) ? [mark] : []));
  // One permission doesn't stand for another.
  return new Set(marks).size > 1 ? AI_DENY : marks[0];
}

/**
 * `Kind` narrows `field` to the variants with that `t`, so each control sees just the keys and
 * options that fit it.
 */
interface RowProps<Kind = SettingsField["t"]> {
  field: Extract<SettingsField, { t: Kind }>;
  form: ChartSettingsForm;
  patch(change: Partial<ChartSettingsForm>): void;
}

/** `control` ties it to the row's label and hint. */
type ControlProps<Kind> = RowProps<Kind> & { control: { id: string; "aria-describedby"?: string } };

/** One setting: its label, its control, and its hint below. */
export function FieldRow({ field, ...rest }: RowProps) {
  const id = useId();
  // Without a hint no paragraph is drawn, so there must be no reference to its id.
  const control = { id, "aria-describedby": field.hint && `${id}-hint` };
  // `CandleColors` gets `rest` instead, because the id already belongs to the checkbox in the
  // label and must not occur twice.
  const given = { ...rest, control };
  return (
    <div className="chart-setting" data-set={field.k} {...GUARDED[field.k]}>
      <label htmlFor={id}>
        {(field.t === "check" || field.t === "candle") && (
          <input
            {...control}
            type="checkbox"
            checked={rest.form[field.k]}
            onChange={({ target }) => rest.patch({ [field.k]: target.checked })}
          />
        )}
        {tText(field.label)}
      </label>
      <div className="chart-setting-control">
        {field.t === "select" && <Choice field={field} {...given} />}
        {field.t === "num" && <Amount field={field} {...given} />}
        {field.t === "text" && <Decimal field={field} {...given} />}
        {field.t === "color" && <LineColor field={field} {...given} />}
        {field.t === "candle" && <CandleColors field={field} {...rest} />}
      </div>
      {field.hint && <p id={`${id}-hint`}>{t(field.hint)}</p>}
    </div>
  );
}

function Choice({ field: { k, options }, form, patch, control }: ControlProps<"select">) {
  // Null and undefined become an empty string here and null does in the options too, so a null
  // option can show as the chosen one.
  const shown = String(form[k] ?? "");
  // A select yields only strings. Looking the option up by its position gives back the original
  // value, be it a number or null, so the options must be drawn in the order of the array.
  return (
    <select {...control} value={shown} onChange={({ target }) => patch({ [k]: options[target.selectedIndex][0] })}>
      {options.map(([value, label]) => (
        <option key={String(value)} value={String(value ?? "")}>
          {typeof label === "string" ? tText(label) : label()}
        </option>
      ))}
    </select>
  );
}

function Amount({ field: { k, min, max, step, unit }, form, patch, control }: ControlProps<"num">) {
  return (
    <>
      <NumberInput {...{ ...control, min, max, step }} int value={form[k]} onValue={(value) => patch({ [k]: value })} />
      <span className="chart-setting-unit">{tText(unit)}</span>
    </>
  );
}

/**
 * The form keeps the text just as typed, so a half-written "0." survives on the way to "0.1".
 * Nothing is parsed or checked here.
 */
function Decimal({ field: { k, placeholder }, form, patch, control }: ControlProps<"text">) {
  return (
    <input
      {...control}
      type="text"
      inputMode="decimal"
      autoComplete="off"
      placeholder={t(placeholder)}
      value={form[k]}
      onChange={({ target }) => patch({ [k]: target.value })}
    />
  );
}

interface SwatchProps extends ComponentProps<"input"> {
  /**
   * Empty while none is chosen.
   */
  color: string;
  /** Shown while there is no colour. */
  otherwise: string;
  onPick(color: string): void;
}

/**
 * `rest` is spread first, so a caller can't replace the type, value or change handler.
 */
function Swatch({ color, otherwise, onPick, ...rest }: SwatchProps) {
  return (
    <input
      {...rest}
      type="color"
      className={color ? undefined : "unset"}
      value={color || otherwise}
      onChange={({ target }) => onPick(target.value)}
    />
  );
}

const ToDefault = ({ onClick }: { onClick(): void }) => (
  <Button kind="quiet" small onClick={onClick}>
    {t("Bawaan")}
  </Button>
);

/**
 * An empty string stands for the default. While it is empty the default is named in words; once a
 * colour is set, a button takes that place and clears it again.
 */
function LineColor({ field: { k, def }, form, patch, control }: ControlProps<"color">) {
  return (
    <>
      {form[k] ? (
        <ToDefault onClick={() => patch({ [k]: "" })} />
      ) : (
        <span>{t("Bawaan ({name})", { name: t(def) })}</span>
      )}
      <Swatch {...control} color={form[k]} otherwise={UNSET_COLOR} onPick={(color) => patch({ [k]: color })} />
    </>
  );
}

function CandleColors({ field: { k, up, down, label }, form, patch }: RowProps<"candle">) {
  // The row's label belongs to its checkbox, so each swatch needs a title of its own.
  const name = tText(label);
  const sides = [
    [up, t("{name} candle naik", { name })],
    [down, t("{name} candle turun", { name })],
  ] as const;
  // One button clears both sides and appears as soon as either is set. Unticking the row disables
  // the swatches but leaves their colours in the form. The default colours follow the form's
  // palette, so a palette just picked shows here before it is saved.
  return (
    <>
      {(form[up] || form[down]) && <ToDefault onClick={() => patch({ [up]: "", [down]: "" })} />}
      {sides.map(([side, title]) => (
        <Swatch
          key={side}
          title={title}
          aria-label={title}
          disabled={!form[k]}
          color={form[side]}
          otherwise={defaultCandleColour(form.palette, side === up)}
          onPick={(color) => patch({ [side]: color })}
        />
      ))}
    </>
  );
}
