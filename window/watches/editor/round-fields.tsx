/*
 * Renders how often a watch checks and which AI model it uses, with both values kept in the form.
 * The interval buttons and the number input write the same field, so each shows what the other
 * set. The model select gets its options and state from modelChoice, and a text input joins it
 * when the name is typed by hand. The hint tells where the list came from.
 */
import { t } from "../../../shared/i18n/t.ts";
import { Field } from "../../base/widgets/field.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import type { FormProps } from "./form.ts";
import { Group } from "./group.tsx";
import { modelChoice, type useModelList } from "./models.ts";

/**
 * Strings, because form.every holds the raw text of the input: typing 15 there selects the button
 * 15, and typing 7 matches none of them.
 */
const INTERVALS = ["5", "10", "15", "30", "60"].map((value) => ({ value, label: value }));
/** The choice to type a name; no model has this value. */
const TYPED = "";

export function EveryField({ form, change }: FormProps) {
  return (
    <Group label={t("Periksa tiap (menit)")}>
      <div className="watch-row">
        <SegmentedChoice
          label={t("Periksa tiap (menit)")}
          value={form.every}
          options={INTERVALS}
          onChange={(every) => change({ every })}
        />
        <input
          className="watch-number"
          aria-label={t("Menit lain")}
          inputMode="numeric"
          value={form.every}
          onChange={(event) => change({ every: event.target.value })}
        />
      </div>
    </Group>
  );
}

type ModelList = ReturnType<typeof useModelList>;

export function ModelField({ form, change, ...models }: FormProps & ModelList) {
  const { options, typed, model } = modelChoice(form, models.list);
  // Neither patch touches typedModel, and the first leaves model alone too, so switching between a
  // listed and a typed model loses neither.
  const choose = (value: string) =>
    change(value === TYPED ? { typesModel: true } : { typesModel: false, model: value });
  return (
    <Field label={t("Model AI")} hint={<ModelNote {...models} />}>
      {(control) => (
        <>
          <select {...control} value={typed ? TYPED : model} onChange={(event) => choose(event.target.value)}>
            {options.map(({ value, name }) => (
              <option key={value} value={value}>
                {name}
              </option>
            ))}
            <option value={TYPED}>{t("Ketik sendiri")}</option>
          </select>
          {typed && (
            <input
              aria-label={t("Nama model")}
              placeholder="claude-…"
              spellCheck={false}
              value={form.typedModel}
              onChange={(event) => change({ typedModel: event.target.value })}
            />
          )}
        </>
      )}
    </Field>
  );
}

export function ModelNote({ list, askAgain }: ModelList) {
  // No list means that an ask is under way, since useModelList clears it before each one.
  if (!list) return t("Menanyakan model ke Claude Code…");
  if (list.live) return t("Model dari Claude Code di komputer ini, yang termurah lebih dulu.");
  // Reached when live is false, as in the list that useModelList falls back on after a failed ask
  // or an empty answer.
  return (
    <>
      {t("Claude Code tidak bisa ditanya, jadi ini pilihan umumnya.")}{" "}
      <button type="button" className="link" onClick={askAgain}>
        {t("Coba lagi")}
      </button>
    </>
  );
}
