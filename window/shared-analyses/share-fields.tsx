/*
 * Draws the inputs with which a user shares an analysis of the chart. The component keeps no
 * state: each value comes from fields, and an edit goes out through change as a part holding only
 * what was altered. Texts go out as typed, so reading them as prices and judging them happens
 * elsewhere; the verdicts come back as levelProblem and rr.
 */
import type { ChangeEvent } from "react";
import { AUTHOR_NAME_EXAMPLE } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { formatNumber } from "../base/format.ts";
import { priceText, typedPrice } from "../base/typed-price.ts";
import { Field } from "../base/widgets/field.tsx";
import { LimitedArea, LimitedInput } from "../base/widgets/limited-text.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { pairKey, type SharedChart, type ShareFields } from "./share-form.ts";
import { directionLabel } from "./texts.ts";

/**
 * The counter under the note shows the raw length, spaces at the ends included, while
 * readShareForm trims the note and doesn't check its length. The limit is kept here alone.
 */
const NOTE_LENGTH = 1000;
const DIRECTIONS = ["BUY", "SELL", "NONE"] as const;
/**
 * The first of each pair must be a key of ShareFields, since it is handed to typed and indexes
 * fields. Without "as const" it would widen to string and no longer fit there.
 */
const LEVELS = [
  ["entry", "Entry"],
  ["sl", "Stop loss"],
  ["tp", "Take profit"],
] as const;

interface ShareInputsProps {
  fields: ShareFields;
  change(fields: Partial<ShareFields>): void;
  chart: SharedChart;
  /**
   * The name is no part of the request that readShareForm builds.
   */
  nameNeeded: boolean;
  /**
   * Shown in a status paragraph that stays mounted even when this is undefined, so that screen
   * readers announce a text that appears in it.
   */
  levelProblem: string | undefined;
  rr: number | undefined;
}

export function ShareInputs({ fields, change, chart, nameNeeded, levelProblem, rr }: ShareInputsProps) {
  // The same digits serve to read the typed levels and to write the current price into entry.
  // Without a price the button for that isn't drawn.
  const { price, digits } = chart;
  // Disabling the fieldset disables the three inputs and the entry button within it at once.
  const undirected = fields.direction === "NONE";
  // Spread after control, so that its value and onChange win over any of the same name there. The
  // value stays a string, which lets a half-typed figure such as "1." stand while its user goes on
  // typing.
  const typed = (name: keyof ShareFields) => ({
    value: fields[name],
    autoComplete: "off",
    // The computed key makes one handler serve every text field: typing in the stop loss sends {
    // sl: "1.09" } and nothing else, so the receiver has to merge it.
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => change({ [name]: target.value }),
  });
  return (
    <>
      {nameNeeded && (
        <Field
          label={t("Nama penulis")}
          hint={t("Tampil di setiap analisa Anda. Nomor akun MT5 tidak pernah ditampilkan.")}
        >
          {(control) => <LimitedInput {...control} {...typed("name")} most={24} placeholder={t(AUTHOR_NAME_EXAMPLE)} />}
        </Field>
      )}
      <Field label={t("Judul")} hint={t("Judul 3–80 karakter.")}>
        {(control) => (
          <LimitedInput
            {...control}
            {...typed("title")}
            most={80}
            placeholder={t("mis. Pullback ke demand H1, lanjut naik")}
            data-autofocus
          />
        )}
      </Field>
      <dl className="share-market">
        <dt>{t("Pair")}</dt>
        <dd>{pairKey(chart.symbol)}</dd>
        <dt>{t("Time frame")}</dt>
        <dd>{chart.timeframe}</dd>
        <dt>{t("Arah")}</dt>
        <dd>
          <SegmentedChoice
            label={t("Arah")}
            value={fields.direction}
            options={DIRECTIONS.map((value) => ({ value, label: directionLabel(value) }))}
            onChange={(direction) => change({ direction })}
          />
        </dd>
      </dl>
      <fieldset className="share-levels" disabled={undirected}>
        <legend>{t("Level (opsional)")}</legend>
        {LEVELS.map(([name, label]) => (
          <Field key={name} label={label}>
            {(control) => (
              <input
                {...control}
                {...typed(name)}
                inputMode="decimal"
                aria-invalid={typedPrice(fields[name], digits) === undefined}
              />
            )}
          </Field>
        ))}
        <p>
          {price !== undefined && (
            <button type="button" className="link" onClick={() => change({ entry: priceText(price, digits) })}>
              {t("Entry = harga sekarang {p}", { p: formatNumber(price, digits) })}
            </button>
          )}
          {rr !== undefined && <b>{t("Risk : reward 1 : {rr}", { rr: formatNumber(rr) })}</b>}
        </p>
      </fieldset>
      <p className="analysis-status warn" role="status">
        {levelProblem}
      </p>
      <p className="field-note">
        {undirected
          ? t("Tanpa arah: tanpa level, tidak dinilai.")
          : t(
              "Setelah dibagikan, level dikunci. Aplikasi pembaca menghitung sendiri dari harga MT5 apakah entry tersentuh, lalu TP atau SL yang kena lebih dulu.",
            )}
      </p>
      <Field label={t("Penjelasan (opsional)")} hint={`${fields.note.length} / ${formatNumber(NOTE_LENGTH, 0)}`}>
        {(control) => <LimitedArea {...control} {...typed("note")} rows={4} most={NOTE_LENGTH} />}
      </Field>
      <div className="share-visibility">
        <span>{t("Siapa yang bisa melihat")}</span>
        <SegmentedChoice
          label={t("Siapa yang bisa melihat")}
          value={fields.visibility}
          options={[
            { value: "PUBLIC", label: t("Semua pengguna ZUV") },
            { value: "LINK", label: t("Hanya yang punya link") },
          ]}
          onChange={(visibility) => change({ visibility })}
        />
      </div>
    </>
  );
}
