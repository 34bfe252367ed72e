/*
 * Draws the fields for a study's timeframe and inputs, and hands each change to `onPatch`. Nothing
 * is kept here: the values are read from the study through `cleanInputs`, and go through it again
 * with the changed one before they are sent. A script's study gets no choice of timeframe, and a
 * note in place of the fields when it has no inputs. The offset of the sessions can be edited only
 * while their time zone is "manual"; otherwise a disabled field shows the broker's.
 */
import { cleanInputs } from "../../../core/studies/inputs.ts";
import { t } from "../../../shared/i18n/t.ts";
import { utcOffsetLabel } from "../../base/format.ts";
import { Field } from "../../base/widgets/field.tsx";
import { NumberInput } from "../../base/widgets/number-input.tsx";
import { studyEnv } from "../../candles/study-env.ts";
import { STUDY_TIMEFRAMES } from "../compute.ts";
import { isScriptStudy } from "../definitions.ts";
import type { TabProps } from "./tab-props.ts";

function OwnTimeframe({ study, tf, onPatch }: TabProps & { tf: string }) {
  // A study set to the chart's own timeframe needs no hint, as its candles are those of the chart.
  const own = study.tf === tf ? undefined : study.tf;
  const hint =
    own &&
    t("Dihitung dari candle {tf} yang sudah tutup, lalu ditaruh di candle chart ini tanpa melihat ke depan.", {
      tf: own,
    });
  // The chart's own timeframe is offered only if the study has it already: on other charts it still makes a difference.
  const offered = STUDY_TIMEFRAMES.filter((id) => id !== tf || id === study.tf);
  // A select holds texts only, so "" stands for following the chart and is sent as null.
  return (
    <Field label="Timeframe" hint={hint}>
      {(control) => (
        <select {...control} value={study.tf ?? ""} onChange={({ target }) => onPatch({ tf: target.value || null })}>
          <option value="">{t("Ikut chart ({tf})", { tf })}</option>
          {offered.map((id) => (
            <option key={id}>{id}</option>
          ))}
        </select>
      )}
    </Field>
  );
}

/** The offset of the sessions, while it is the broker's and not the user's. */
function BrokerOffset({ label }: { label: string }) {
  // Undefined means not read yet, and the field then shows 0. A broker at offset 0 has been read,
  // hence the test against undefined and not for a falsy value.
  const hours = studyEnv.use().serverOffsetHours;
  const hint =
    hours === undefined
      ? t("belum terbaca, dipakai UTC")
      : t("dibaca dari broker: {zone}", { zone: utcOffsetLabel(hours) });
  return (
    <Field label={label} hint={hint}>
      {(control) => <input {...control} disabled value={hours ?? 0} />}
    </Field>
  );
}

export function InputsTab(props: TabProps & { tf: string }) {
  const { study, def, onPatch } = props;
  const script = isScriptStudy(study.type);
  const values = cleanInputs(def, study.inputs);
  // The patch carries all the inputs and not just the changed one. Selects send texts and number
  // fields send numbers, so both are accepted.
  const set = (key: string, value: number | string) =>
    onPatch({ inputs: cleanInputs(def, { ...values, [key]: value }) });

  // An input with `choices` becomes a select, any other a number field. Its step is 1 unless the
  // definition names one, as those of scripts do with 0.1.
  return (
    <div className="study-inputs">
      {!script && <OwnTimeframe {...props} />}
      {script && def.inputs.length === 0 && <p className="muted">{t("Indikator ini tidak punya input.")}</p>}
      {def.inputs.map(({ key, label, choices, step = 1 }) =>
        def.id === "sessions" && key === "off" && values.tz !== "manual" ? (
          <BrokerOffset key={key} label={label} />
        ) : (
          <Field key={key} label={label}>
            {(control) =>
              choices ? (
                <select {...control} value={values[key]} onChange={({ target }) => set(key, target.value)}>
                  {choices.map(({ value, label }) => (
                    <option key={value} value={value}>
                      {label}
                    </option>
                  ))}
                </select>
              ) : (
                <NumberInput
                  {...control}
                  step={step}
                  value={Number(values[key])}
                  onValue={(value) => set(key, value)}
                />
              )
            }
          </Field>
        ),
      )}
    </div>
  );
}
