/*
 * Draws the form for one indicator step of a routine: a choice of study and, below it, one field
 * for each input of that study. The step belongs to the caller, so a change builds a new step and
 * hands it to onChange instead of keeping anything here. The catalogue joins the offered studies
 * with those found for the chart scripts. A step whose type isn't in it keeps that type as an
 * extra option and shows its inputs as plain text.
 */
import { cleanInputs } from "../../core/studies/inputs.ts";
import { t } from "../../shared/i18n/t.ts";
import type { StepOf } from "../../shared/routines.ts";
import { NumberInput } from "../base/widgets/number-input.tsx";
import { Select } from "../base/widgets/select.tsx";
import { findStudy, offeredStudies, type StudyDefinition } from "../studies/definitions.ts";
import { scriptType } from "../studies/scripts/script-study.ts";
import { useChartScripts } from "../studies/scripts/use-chart-scripts.ts";
import { inputsText } from "./steps.ts";

interface IndicatorFieldsProps {
  step: StepOf<"indicator">;
  onChange(step: StepOf<"indicator">): void;
}

function Inputs({ study, step, onChange }: IndicatorFieldsProps & { study: StudyDefinition }) {
  // The step's own inputs win; cleanInputs on the bare study fills in those that the step lacks.
  const inputs = { ...cleanInputs(study), ...step.inputs };
  // Writes the merged set, so the first edit also stores the inputs that were only filled in
  // above.
  const set = (key: string, value: string | number) => onChange({ ...step, inputs: { ...inputs, [key]: value } });
  return study.inputs.map(({ key, label, type, choices, step: by }) => (
    // biome-ignore lint/a11y/noLabelWithoutControl: either branch is one
    <label
      key={key}
      className="routine-input"
      onBlur={({ currentTarget }) => {
        // A number may be out of bounds on its way to the one that is meant; not once the field is left.
        const field = currentTarget.querySelector<HTMLInputElement>('input:not([aria-invalid="true"])');
        // Text typed as 1,5 is read as 1.5. Without an input that counts as valid, field is null
        // and so is clean.
        const clean = field && cleanInputs(study, { [key]: field.value.replace(",", ".") })[key];
        // Leaving a field whose value is unchanged must not report an edit.
        if (clean !== null && clean !== inputs[key]) set(key, clean);
      }}
    >
      {label}
      {choices ? (
        <Select label={label} value={String(inputs[key])} options={choices} onChange={(value) => set(key, value)} />
      ) : (
        <NumberInput
          value={Number(inputs[key])}
          step={by ?? 1}
          int={type === "int"}
          onValue={(value) => set(key, value)}
        />
      )}
    </label>
  ));
}

export function IndicatorFields({ step, onChange }: IndicatorFieldsProps) {
  const scripts = useChartScripts(true) ?? [];
  // A script without a study adds nothing, since flatMap flattens the empty list away.
  const catalogue = [...offeredStudies(), ...scripts.flatMap((script) => findStudy(scriptType(script)) ?? [])];
  const studyOf = (type: string) => catalogue.find(({ id }) => id === type);
  const study = studyOf(step.type);
  return (
    <>
      <Select
        label={t("Indikator")}
        value={step.type}
        options={[
          ...(study ? [] : [{ value: step.type, label: step.type }]),
          ...catalogue.map(({ id, name }) => ({ value: id, label: name })),
        ]}
        onChange={(type) => onChange({ do: "indicator", type, inputs: cleanInputs(studyOf(type) ?? { inputs: [] }) })}
      />
      {study ? (
        <Inputs study={study} step={step} onChange={onChange} />
      ) : (
        <span className="muted">{inputsText(step.inputs) || t("Parameter bawaan")}</span>
      )}
      {step.computed_on && <span className="muted">{step.computed_on}</span>}
    </>
  );
}
